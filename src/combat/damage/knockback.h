#pragma once
#include "engine/math.h"
#include "engine/physics/layers.h"

constexpr LayerMask kGround = kWalls | LayerMask::Of(14); // with the floors that can be jumped through

// How far a hit of ordinary force pushes a walker of ordinary weight: half a unit when it comes level, less from
// above or below.
float PushDistance(Vec2 velocity);
