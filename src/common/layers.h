#pragma once
#include "engine/physics/layers.h"

// The layers of content/layers.yaml that code knows by number.
constexpr int kForegroundLayer = 9;
constexpr int kOneWayLayer = 14; // floors that can be jumped through
constexpr int kLightLayer = 27;  // objects on it are not drawn but light others
constexpr int kDistortionLayer = 28;
constexpr int kNeutralsLayer = 30; // harmless creatures

constexpr LayerMask kGround = kWalls | LayerMask::Of(kOneWayLayer); // all that can be stood on
