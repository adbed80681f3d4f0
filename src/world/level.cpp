/*
 * Walks the terrain paths of the loaded scene, to turn those drawn as spikes into areas that hurt
 * heroes and to find how low the room's ground reaches. Both need `loadedScene` to be there.
 */
#include "world/level.h"

#include "engine/physics/terrain_path.h"
#include "hazards/check_player_trigger.h"
#include "world/world.h"

namespace {
constexpr float kHeight = 0.9f;  // what pricks: a little less than what is drawn, so that a near miss is one
constexpr float kHurtsEvery = 1; // seconds
constexpr Vec2 kPush{16, 130};   // out of the spikes; heroes take a fifth of what goes up
constexpr DamageSource kSources[] = {DamageSource::Spikes, DamageSource::W02Spikes, DamageSource::W03Spikes,
                                     DamageSource::W04Spikes};
}

void Level::CreateSpikes() {
    const int world = World::FindInstance()->worldIndex;
    for (const Ref<TerrainPath>& path : FindAllIn<TerrainPath>(*loadedScene)) {
        SceneObject& strip = path->Object();
        // A strip that has a trigger already is passed over, so a second call adds nothing.
        if (strip.name.find("F2D_Spikes") == std::string::npos || strip.GetComponent<CheckPlayerTrigger>()) continue;
        const std::vector<Vec2>& line = path->vertices;
        // `out` is to the left of the drawing direction: a strip from (0, 0) to (4, 0) gives (0,
        // 0.9), upward.
        const Vec2 along = line.back() - line.front(), out = Vec2(-along.y, along.x).Unit() * kHeight;
        strip.tag = "Spikes";
        Ref<PolygonCollider> area = strip.AddComponent<PolygonCollider>();
        area->isTrigger = true;
        // Only the ends count; bends between them are ignored.
        area->points = {line.front(), line.front() + out, line.back() + out, line.back()};
        Ref<CheckPlayerTrigger> trigger = strip.AddComponent<CheckPlayerTrigger>();
        trigger->dealDamage = true;
        // `out` still has the length kHeight, so changing that changes the push too: on a flat
        // floor it is 0.9 * 130 = 117 upward.
        trigger->damageVelocity = {out.x * kPush.x, out.y * kPush.y};
        trigger->attackDamage = 10 + 5 * world;
        trigger->damageCooldownStart = kHurtsEvery;
        // The clamp guards the index only: a `world` of 4 would count as W04Spikes but deal 30.
        trigger->damageInfo.source = kSources[std::clamp(world, 0, 3)];
    }
}

void Level::FindLowestCollider() {
    // Starts at the top, because std::min could never raise the field's default, the lowest float.
    lowestColliderYPosition = std::numeric_limits<float>::max();
    for (const Ref<TerrainPath>& path : FindAllIn<TerrainPath>(*loadedScene))
        if (path->Object().layer == 0 && path->IsEnabled())
            lowestColliderYPosition = std::min(lowestColliderYPosition, path->Bounds().Min().y);
}
