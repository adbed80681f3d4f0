#include "world/props/lit_terrain.h"

#include "common/layers.h"
#include "common/prefab_reference.h"
#include "core/settings/game_options.h"
#include "engine/render/terrain_renderer.h"

namespace {
constexpr float kIntoFloors = 0.73f, kIntoWalls = 0.5f, kIntoCeilings = 0.4f; // units

// Returns the direction to the right of an outline that turns at a corner: halfway between those of its two edges.
Vec2 RightOfCorner(Vec2 previous, Vec2 corner, Vec2 next) {
    const Vec2 along = ((corner - previous).Unit() + (next - corner).Unit()).Unit();
    return {along.y, -along.x};
}

// Light reaches further into floors than into walls and ceilings.
Vec2 ReachOfLight(Vec2 intoRock) {
    const bool isFloor = intoRock.y < 0;
    return {intoRock.x * kIntoWalls, intoRock.y * (isFloor ? kIntoFloors : kIntoCeilings)};
}

// Moves an outline a little way into its rock, as far as light reaches. Outlines run clockwise: the rock is on their
// right, or on their left if it lies all around them, which `isInverted` says.
std::vector<Vec2> SunkIntoRock(const std::vector<Vec2>& outline, bool isInverted) {
    std::vector<Vec2> sunk;
    const size_t count = outline.size();
    for (size_t i = 0; i < count; ++i) {
        const Vec2 previous = outline[(i + count - 1) % count], next = outline[(i + 1) % count];
        const Vec2 toTheRight = RightOfCorner(previous, outline[i], next);
        sunk.push_back(outline[i] + ReachOfLight(isInverted ? -toTheRight : toTheRight));
    }
    return sunk;
}
}

void UpdateLighting(TerrainRenderer& terrain) {
    const bool isLit = GameOptions::dynamicLightsQualityValue == 1 && terrain.Object().layer != kForegroundLayer;
    terrain.material = isLit ? PrefabReference::GetInstance()->SpritesDefaultWithLightingCopy : Asset<Material>();
}

// Called when the outline has changed. Solid rock also has a collider that stops the light of lamps, which is rebuilt,
// too. It lies a little inside the rock, so that lamps light the rock's edge.
void LitTerrain::Rebuild() {
    constexpr int kLayerOfSolidRock = 0;
    TerrainPath::Rebuild();
    const bool isSolid = Object().layer == kLayerOfSolidRock && IsEnabled();
    if (!isSolid) return;
    if (!lightCollider) {
        lightCollider = SceneObject::Make("LightCollider", Object());
        lightCollider->layer = kLightLayer;
        lightCollider->AddComponent<TerrainPath>();
    }
    TerrainPath& copy = *lightCollider->GetComponent<TerrainPath>();
    copy.fill = fill;
    copy.vertices = SunkIntoRock(vertices, fill == TerrainFill::InvertedClosed);
    copy.Rebuild();
}
COMPONENT(LitTerrain)
