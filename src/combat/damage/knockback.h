#pragma once
#include "engine/math.h"

// How far a hit of ordinary force pushes a walker of ordinary weight: half a unit when it comes level, less from
// above or below.
float PushDistance(Vec2 velocity);
