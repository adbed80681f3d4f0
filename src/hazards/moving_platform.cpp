/*
 * Carries heroes along by adding the platform's own movement since the last frame to their
 * positions.
 */
#include "hazards/moving_platform.h"

#include "common/layers.h"
#include "core/session_data.h"
#include "engine/physics/physics.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kNearX = 10, kNearY = 2; // units: heroes farther away can't stand on it
}

void MovingPlatform::Update() {
    movementVector3 = Position() - lastFramePosition;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers) {
        const Vec3 way = hero->Position() - lastFramePosition;
        if (std::abs(way.x) > kNearX || std::abs(way.y) > kNearY) continue;
        // Starts 1 unit above the hero's origin and so reaches 2 below it; the floor hit must be
        // this very platform.
        const RayHit floor = Physics::Ray(hero->Position() + Vec3(0, 1), {0, -1}, 3, LayerMask::Of(kOneWayLayer));
        if (floor && &floor.collider->Object() == &Object()) hero->SetPosition(hero->Position() + movementVector3);
    }
    // Comes last, since the movement and the distance test both need the old place.
    lastFramePosition = Position();
}
COMPONENT(MovingPlatform)
