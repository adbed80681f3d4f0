#pragma once
#include "engine/data/fields.h"

// A blood stain. The room stores it and draws it again when the heroes return.
struct BloodStain {
    Vec3 position;
    int textureIndex = 0;
    Color color;
    float angle = 0; // degrees: 0 on a floor, 90 and -90 on walls, 180 on a ceiling
    Vec3 scale{1, 1, 1};
    bool isSketch = false;
    FIELDS(position, textureIndex, color, angle, scale, isSketch)
};
