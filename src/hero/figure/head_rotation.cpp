#include "hero/figure/head_rotation.h"

#include "engine/time.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

namespace {
constexpr float kFollowTime = 0.06f;                             // seconds it stays behind the aim
constexpr float kPartOfWayUp = 1 / 3.f, kPartOfWayDown = 0.275f; // that the head turns with the aim

const Rotation kStayAsYouAre{}; // unlike a rotation of 0 degrees, by which the head looks straight ahead

// A figure that hangs upside down turns its head half as far as the aim rises or sinks, on either side. An aim straight
// up, down or left leaves the head as it is.
Rotation TurnOfHangingHead(float aim) {
    if (std::abs(aim) == 90 || std::abs(aim) == 180) return kStayAsYouAre;
    float rise = aim; // above the horizontal
    if (aim > 90) rise = 180 - aim;
    if (aim < -90) rise = -180 - aim;
    return Rotation(rise / 2);
}
}

void HeadRotation::Created() {
    character = GetComponentInParent<PlatformerCharacter2D>(kInactiveToo);
}

void HeadRotation::LevelStart() {
    SetEnabled(World::IsInRoom());
}

// Returns how far the head turns for an aim between -180 and 180 degrees. It goes only a part of the way, and less far
// down than up. With `isInvertGravity` the figure hangs upside down.
Rotation HeadRotation::Turn(float aim, bool facingRight, bool isInvertGravity) {
    if (isInvertGravity) return TurnOfHangingHead(aim);
    const bool isUpward = aim >= 0;
    const float straightLeft = isUpward ? 180 : -180;               // the angle of such an aim
    const float fromAhead = facingRight ? aim : aim - straightLeft; // 0 when he aims straight ahead
    return Rotation(fromAhead * (isUpward ? kPartOfWayUp : kPartOfWayDown));
}

// Turns the head toward where the hero aims. Runs after the animators, which move the neck.
void HeadRotation::LateUpdate() {
    if (!character || !character->IsEnabled()) {
        Object().SetLocalRotation(Rotation(0));
        return;
    }
    if (!character->isInControl) return;
    if (!crosshair) crosshair = character->crosshair;
    if (crosshair) LookToward(crosshair->Position() - Position());
}

// The head never looks backward, which would bend the neck the wrong way. So for an aim behind the hero it looks as far
// up or down, but ahead.
void HeadRotation::LookToward(Vec2 way) {
    way.x = character->facingRight ? std::abs(way.x) : -std::abs(way.x);
    const Rotation wanted = Turn(way.Angle(), character->facingRight, isInvertGravity);
    const bool staysAsItIs = !wanted.IsSet(); // kStayAsYouAre
    if (!staysAsItIs) FollowTo(wanted);
}

// Brings the head a part of the way to the wanted rotation, so that it stays a little behind the aim. `turn_` holds the
// rotation of a hero who looks right. So one who turns round keeps his head as high as it was.
void HeadRotation::FollowTo(Rotation wanted) {
    const float sign = character->facingRight ? 1.f : -1.f; // to the left all angles count the other way
    const float partOfWay = 1 - std::exp(-Time::Delta() / kFollowTime);
    turn_ += (wanted.Signed() * sign - turn_) * partOfWay;
    Object().SetWorldRotation(Rotation(turn_ * sign));
}
COMPONENT(HeadRotation, Order{1}) // after the arm, which poses the figure anew
