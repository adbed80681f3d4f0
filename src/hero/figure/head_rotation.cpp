#include "hero/figure/head_rotation.h"

#include "engine/time.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

namespace {
constexpr float kFollowTime = 0.06f;                             // seconds it stays behind the aim
constexpr float kPartOfWayUp = 1 / 3.f, kPartOfWayDown = 0.275f; // that the head turns with the aim

const Rotation kStayAsYouAre{}; // unlike a rotation of 0 degrees, by which the head looks straight ahead

// Returns how many degrees the aim is above the horizontal, on either side.
float RiseOf(float aim) {
    if (aim > 90) return 180 - aim;
    if (aim < -90) return -180 - aim;
    return aim;
}

// A figure that hangs upside down turns its head half as far as the aim rises or sinks. Between two sides, and where
// the angle jumps from 180 to -180 degrees, the head stays as it is.
Rotation RotationOfHangingHead(float aim) {
    const bool isBetweenSides = std::abs(aim) == 90, isWhereAngleJumps = std::abs(aim) == 180;
    if (isBetweenSides || isWhereAngleJumps) return kStayAsYouAre;
    return Rotation(RiseOf(aim) / 2);
}
}

void HeadRotation::Created() {
    character = GetComponentInParent<PlatformerCharacter2D>(kInactiveToo);
}

void HeadRotation::LevelStart() {
    SetEnabled(World::IsInRoom());
}

// Returns how the head is turned for an aim between -180 and 180 degrees. It follows only a part of the way, and less
// far down than up.
Rotation HeadRotation::RotationFor(float aim, bool facingRight, bool hangsUpsideDown) {
    if (hangsUpsideDown) return RotationOfHangingHead(aim);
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
    const Rotation wanted = RotationFor(way.Angle(), character->facingRight, isInvertGravity);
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
