#include "presentation/sketch_switches.h"

#include "common/current.h"
#include "engine/render/sprite_renderer.h"
#include "world/level.h"

void SketchbookDisableObject::UpdateIsSketchbook() {
    if (!IsSketchRoom()) return;
    CurrentRoom()->sketchBookDisabledGameObjects.push_back(Object());
    Object().SetActive(false);
}

void SketchbookDisableObject::ReplaceShaderMaterialsInChildren() const {
    Object().VisitBelow<SpriteRenderer>([](SpriteRenderer& picture) { Level::ReplaceSpritesDefault(picture); });
}

void TerrainSketchMaterialReplacement::Created() {
    materials.insert(materials.begin(), GetComponent<TerrainRenderer>()->terrainMaterial);
}

void TerrainSketchMaterialReplacement::RefreshMaterials() {
    isSketchVariantInUse = CurrentRoom()->isSketchActive;
    GetComponent<TerrainRenderer>()->terrainMaterial = materials.at(isSketchVariantInUse);
}

void DisableMeshRendererInSketch::Update() {
    GetComponent<TerrainRenderer>()->SetEnabled(!CurrentRoom()->isSketchActive);
}
COMPONENT(SketchbookDisableObject)
COMPONENT(TerrainSketchMaterialReplacement)
COMPONENT(DisableMeshRendererInSketch)
