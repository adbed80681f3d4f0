#pragma once
#include "engine/objects/component.h"
#include "engine/render/material.h"

class SpriteRenderer;

// Gives a sprite the lit or the plain material. Sprites that glow by themselves are left alone.
void SetLit(SpriteRenderer& picture, bool isLit, const Asset<Material>& lit);
// Applies the current light quality to a whole figure if it differs from `qualitySet`, and updates `qualitySet`.
void FollowLightQuality(const SceneObject& figure, int& qualitySet, const Asset<Material>& lit);
