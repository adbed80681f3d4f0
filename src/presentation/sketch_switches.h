#pragma once
#include "engine/render/terrain_renderer.h"

// What changes by itself when its room turns into a sketch, and back.

// Hidden in the sketchbook. Its room shows it again.
// TODO: the low-quality switch beside it.
class SketchbookDisableObject : public Component {
public:
    void UpdateIsSketchbook();
    void ReplaceShaderMaterialsInChildren() const; // lit or plain, as the options say
};

// Gives the terrain on its object a look in pencil.
// TODO: the page's own look and colour, when the terrain has choosers for them.
class TerrainSketchMaterialReplacement : public Component {
public:
    std::vector<Asset<TerrainMaterial>> materials; // in ink, where none is the terrain's own look; in pencil
    bool isSketchVariantInUse = false;

    void RefreshMaterials();

    void Created() override;
    void Update() override { RefreshMaterials(); }
};

// Terrain that a sketch leaves out.
class DisableMeshRendererInSketch : public Component {
public:
    void Update() override;
};
