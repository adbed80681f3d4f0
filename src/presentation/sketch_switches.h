#pragma once
#include "engine/render/terrain_renderer.h"

// What changes by itself with the graphics options, or when its room turns into a sketch and back.

// Hides its children, or switches off one part of its own object, while one of the graphics options is off.
class DisableOnLowGraphicQuality : public Component {
public:
    int qualityElement = 0; // a GameOptions::GraphicQualityElementsNames
    int qualityLevel = 0;   // the option's value when the switch last acted
    Ref<SceneObject> objectToEnableInstead;
    bool onlyDisableAnimator = false, onlyDisableImage = false, onlyDisableSpriteRenderer = false;
    bool allowAnimatorFirstFrame = false;
    FIELDS(qualityElement, qualityLevel, objectToEnableInstead, onlyDisableAnimator, onlyDisableImage,
           onlyDisableSpriteRenderer, allowAnimatorFirstFrame)

    void CheckShouldBeActive(); // applies the option
    void ChangeQuality(int intValue);

    void Start() override;
    void Update() override;

private:
    int EffectiveValue() const;
    void CorrectElement();
    bool IsBackdrop() const;
    bool IsAboutSinglePart() const; // else about the children
    void SwitchSinglePart(bool isOn) const;
    void SwitchChildren(bool isOn) const;
};

// Hidden in the sketchbook. Its room shows it again.
class SketchbookDisableObject : public Component {
public:
    bool disabledInRuntime = false, alreadyReplaced = false;

    void UpdateIsSketchbook();
    void ReplaceShaderMaterialsInChildren() const; // lit or plain, as the options say

    void Enabled() override;

private:
    void HideUntilRoomIsInInk();
    void ApplyGraphicsOption() const;
};

// Gives the terrain on its object a look in pencil.
class TerrainSketchMaterialReplacement : public Component {
public:
    std::vector<Asset<TerrainMaterial>> materials; // in ink, where none is the terrain's own look; in pencil
    bool isSketchVariantInUse = false;

    void RefreshMaterials();

    void Created() override;
    void Update() override { RefreshMaterials(); }

private:
    bool HasNewLookInInk() const;
    void PutOnLook() const;
    void Repaint() const;
};

// Terrain that a sketch leaves out.
class DisableMeshRendererInSketch : public Component {
public:
    bool isSketchVariantInUse = false;

    void Update() override;
};
