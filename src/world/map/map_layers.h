#pragma once
#include "engine/objects/component.h"

struct Level;

// Returns where the mark of something in a room stands in the map's layers: inside that room, off its border.
Vec2 PlaceOnMap(const Level& room, Vec2 inRoom);

// Copies a template into one of the map's layers. `position` counts from the page's lower left corner.
Ref<SceneObject> PutOnMap(const Ref<SceneObject>& original, const Ref<SceneObject>& layer, Vec2 position);

constexpr float kEpilogueIconScale = 1.4f; // the epilogue's map is drawn smaller, so its icons are drawn larger
