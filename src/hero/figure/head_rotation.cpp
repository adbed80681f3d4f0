#include "hero/figure/head_rotation.h"

#include "engine/time.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

namespace {
constexpr float kFollowTime = 0.06f; // seconds it stays behind the aim

// Straight up, down, left and right are not set.
Rotation TurnUpsideDown(float aim) {
    if (aim > -90 && aim < 90) return Rotation(aim / 2);
    if (aim > 90 && aim < 180) return Rotation(90 - aim / 2);
    if (aim > -180 && aim < -90) return Rotation(-90 - aim / 2);
    return {};
}
}

void HeadRotation::Created() {
    character = GetComponentInParent<PlatformerCharacter2D>(kInactiveToo);
}

void HeadRotation::LevelStart() {
    SetEnabled(World::IsInRoom());
}

Rotation HeadRotation::Turn(float aim, bool facingRight, bool isInvertGravity) {
    if (isInvertGravity) return TurnUpsideDown(aim);
    const bool isUpward = aim >= 0;
    if (facingRight) return Rotation(isUpward ? aim / 3 : aim * 0.5f * 0.55f);
    // Straight ahead is 180 or -180 degrees here.
    return Rotation(isUpward ? aim / 3 - 60 : (aim * 0.5f + 90) * 0.55f);
}

// Runs after the animators, which move the neck.
void HeadRotation::LateUpdate() {
    if (!character || !character->IsEnabled()) return Object().SetLocalRotation(Rotation(0));
    if (!character->isInControl) return;
    if (!crosshair) crosshair = character->crosshair;
    if (!crosshair) return;
    Vec2 way = crosshair->Position() - Position();
    // The head never looks backward, which would bend the neck the wrong way.
    way.x = character->facingRight ? std::abs(way.x) : -std::abs(way.x);
    const Rotation wanted = Turn(way.Angle(), character->facingRight, isInvertGravity);
    if (!wanted.IsSet()) return;
    const float side = character->facingRight ? 1.f : -1.f; // turning round takes the look along
    const float partOfWay = 1 - std::exp(-Time::Delta() / kFollowTime);
    turn_ += (wanted.Signed() * side - turn_) * partOfWay;
    Object().SetWorldRotation(Rotation(turn_ * side));
}
COMPONENT(HeadRotation, Order{1}) // after the arm, which poses the figure anew
