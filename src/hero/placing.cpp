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

// Puts a hero somewhere and ends what he was doing. He stands `aside` of the place, unless a wall is in the way.
void PlaceHero(PlatformerCharacter2D& hero, Vec2 place, float aside) {
    const Vec2 side{std::copysign(1.f, aside), 0};
    const bool isWallInTheWay = bool(Physics::Ray(place + kBelt, side, std::abs(aside) + kElbow, kWalls));
    if (!isWallInTheWay) place.x += aside;
    hero.ResetMovement();
    hero.alignWithGround = false;
    hero.SetPosition(place);
    hero.remotePosition = place; // until the friend's device says where he has gone from there
    BringAlong(hero);            // what flies beside him
}

// Returns whether a trap is so close that it touches a hero who stands there, or soon will.
bool IsBesideTrap(Vec2 place) {
    const Vec2 knee = place + Vec2(0, 1);
    for (const Ref<CheckPlayerTrigger>& trap : FindAll<CheckPlayerTrigger>()) {
        const Ref<Collider> shape = trap->GetComponent<Collider>();
        if (shape && (shape->NearestPoint(knee) - knee).Length() < kFromTraps) return true;
    }
    return false;
}
