#pragma once
#include "engine/objects/component.h"
#include "engine/render/material.h"

class SpriteRenderer;

// Lights cost time: without them everybody is drawn plainly. What shines by itself is left alone.
void SetLit(SpriteRenderer& picture, bool isLit, const Asset<Material>& lit);
// The same for a whole figure, from the quality that it was set for to the one that is chosen, which is then noted.
void FollowLightQuality(const SceneObject& figure, int& qualitySet, const Asset<Material>& lit);
