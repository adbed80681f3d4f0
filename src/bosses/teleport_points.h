#pragma once
#include "engine/objects/scene_object.h"

// The points to which a boss can teleport stand beside it, and are found by their names.
inline std::vector<Ref<SceneObject>> TeleportPointsBeside(const SceneObject& boss) {
    std::vector<Ref<SceneObject>> points = boss.Parent()->Children();
    std::erase_if(points, [](const auto& child) { return child->name.find("TeleportPoint_") == std::string::npos; });
    return points;
}

// Returns the index of the point nearest to the target, except the one on which the boss stands.
inline size_t NextTeleportPoint(const std::vector<Ref<SceneObject>>& points, Vec2 target, Vec2 boss) {
    constexpr float kStandsWithin = 1; // units
    const auto distance = [&](const Ref<SceneObject>& point) {
        const Vec2 place = point->Position();
        const bool standsThere = (place - boss).Length() <= kStandsWithin;
        return standsThere ? INFINITY : (place - target).Length();
    };
    return size_t(std::ranges::min_element(points, {}, distance) - points.begin());
}
