#pragma once
#include "engine/objects/component.h"
#include "engine/render/material.h"

// Lights cost time: without them everybody is drawn plainly. Changes the materials of a figure from the quality that
// they were set for to the one that is chosen, and notes that one. What shines by itself is left alone.
void FollowLightQuality(const SceneObject& figure, int& qualitySet, const Asset<Material>& lit);
