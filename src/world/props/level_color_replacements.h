/*
 * Carries a set of terrain materials and hands itself to the World as soon as it is created, so
 * the World must exist by then.
 */
#pragma once
#include "engine/render/terrain_renderer.h"

// The looks that a page gives to the ground of all its rooms, in colour or as a sketch.
class LevelColorReplacements : public Component {
public:
    // Created() reads this to pick the World's slot: false fills `levelColorReplacements`; true
    // fills `sketchMaterialReplacements`, destroys the object of the set held there before, and
    // keeps this one across scenes.
    bool isSketchReplacement = false;
    Asset<TerrainMaterial> backgroundEdgeMaterial, backgroundFillMaterial, foregroundEdgeMaterial,
        foregroundFillMaterial, foregroundLeafEdgeMaterial, stagingEdgeMaterial;
    Asset<TerrainMaterial> blockadesInvertedSketchTerrainMaterial, blockadesClosedSketchTerrainMaterial,
        oneWaySketchTerrainMaterial, spikesGroundSketchTerrainMaterial, spikesWallSketchTerrainMaterial,
        ladderSketchTerrainMaterial;
    FIELDS(isSketchReplacement, backgroundEdgeMaterial, backgroundFillMaterial, foregroundEdgeMaterial,
           foregroundFillMaterial, foregroundLeafEdgeMaterial, stagingEdgeMaterial,
           blockadesInvertedSketchTerrainMaterial, blockadesClosedSketchTerrainMaterial, oneWaySketchTerrainMaterial,
           spikesGroundSketchTerrainMaterial, spikesWallSketchTerrainMaterial, ladderSketchTerrainMaterial)

    void Created() override;
};
