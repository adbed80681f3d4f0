#include "world/props/lit_terrain.h"

#include "common/layers.h"
#include "common/prefab_reference.h"
#include "core/settings/game_options.h"
#include "engine/render/terrain_renderer.h"

namespace {
constexpr float kIntoFloors = 0.73f, kIntoWalls = 0.5f, kIntoCeilings = 0.4f; // units

// Moves an outline a little way into its rock, as far as light reaches. Outlines run clockwise: the rock is on their
// right, or on their left if it lies all around them.
std::vector<Vec2> SunkIntoRock(const std::vector<Vec2>& outline, bool isInverted) {
    std::vector<Vec2> sunk;
    const size_t count = outline.size();
    for (size_t i = 0; i < count; ++i) {
        const Vec2 corner = outline[i], previous = outline[(i + count - 1) % count], next = outline[(i + 1) % count];
        const Vec2 along = ((corner - previous).Unit() + (next - corner).Unit()).Unit();
        const Vec2 toTheRight{along.y, -along.x};
        const Vec2 intoRock = isInverted ? -toTheRight : toTheRight;
        const bool isFloor = intoRock.y < 0;
        const Vec2 reach{kIntoWalls, isFloor ? kIntoFloors : kIntoCeilings}; // of light, sideways and upright
        sunk.push_back({corner.x + intoRock.x * reach.x, corner.y + intoRock.y * reach.y});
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
