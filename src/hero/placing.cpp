// The one way to put a hero somewhere. Everything else only moves him along: his own feet, a moving platform, an
// opening that holds him back, and online the device on which he is played.
#include "hero/placing.h"

#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/scenes/scene.h"
#include "hazards/check_player_trigger.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/auto_helpers.h"

namespace {
constexpr Vec2 kBelt{0, 1.5f};  // units above his feet, where walls are looked for
constexpr float kElbow = 0.92f; // units from his middle
constexpr float kFromTraps = kElbow + 0.25f;
}

void PlaceHero(PlatformerCharacter2D& hero, Vec2 place, float aside) {
    if (!Physics::Ray(place + kBelt, {std::copysign(1.f, aside), 0}, std::abs(aside) + kElbow, kWalls))
        place.x += aside;
    hero.ResetMovement();
    hero.alignWithGround = false;
    hero.SetPosition(place);
    hero.remotePosition = place; // until the friend's device says where he has gone from there
    BringAlong(hero);
}

bool IsBesideTrap(Vec2 place) {
    const Vec2 knee = place + Vec2(0, 1);
    return std::ranges::any_of(FindAll<CheckPlayerTrigger>(), [&](const Ref<CheckPlayerTrigger>& trap) {
        const Ref<Collider> shape = trap->GetComponent<Collider>();
        return shape && (shape->NearestPoint(knee) - knee).Length() < kFromTraps;
    });
}
