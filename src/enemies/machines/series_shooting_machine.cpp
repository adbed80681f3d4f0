#include "enemies/machines/series_shooting_machine.h"

#include "combat/firearm.h"
#include "enemies/enemy_time.h"
#include "enemies/parts/flippable_object.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kFramesASecond = 60; // for which its aim is tuned
constexpr int kReturningSpeed = 100; // of a gun that is beyond its limits
}

void SeriesShootingMachine::Start() {
    ShootingStateMachine::Start();
    shootingState = &AddTwice<StateShooting>(*this);
}

void SeriesShootingMachine::Update() {
    ShootingStateMachine::Update();
    timeSinceLastShooting += EnemyDelta();
}

void SeriesShootingMachine::RotateToPlayerDirection() {
    const Vec2 seen = playerSeenTransform->Position();
    FlipToPlayer();
    if (isFirearmRotatable) AimFirearmAt(seen);
    if (isLookingAtPlayer) HeadRotation(seen);
}

// The aim has moved, and the gun turns by the angle that this makes as seen from the machine.
void SeriesShootingMachine::FollowAim(Vec2 aimBefore, Vec2 aimNow) {
    const float angleBefore = (aimBefore - Position()).Angle(), angleNow = (aimNow - Position()).Angle();
    const float swing = Rotation(angleNow - angleBefore).Signed();
    const bool isMirrored = toRotationDirection == Direction::Right || flippableObject->facingRight;
    TurnGunWithinLimits(isMirrored ? -swing : swing);
}

// Turns the gun by so many degrees at once. If that would take it past a limit, it turns slowly toward that instead.
void SeriesShootingMachine::TurnGunWithinLimits(float degrees) {
    // Angles are counted from the middle between the limits, where they don't jump by a full turn.
    const float middle = float(upFirearmLimit + downFirearmLimit) / 2;
    const float middleToLimit = float(std::abs(downFirearmLimit - upFirearmLimit)) / 2;
    const float offMiddle = Rotation(FirearmTurn().Degrees() - middle).Signed() + degrees;
    const bool isWithinLimits = std::abs(offMiddle) <= middleToLimit;
    if (isWithinLimits) {
        Aiming::SetTurn(firearm->Object(), Object(), Rotation(middle + offMiddle));
    } else {
        const float nearerLimit = middle + std::copysign(middleToLimit, offMiddle);
        FirearmRotation(nearerLimit, kReturningSpeed);
    }
}

void SeriesShootingMachine::StateShooting::OnEnter(State*) {
    bulletsCounter = 0;
    actualSerieTime = 0;
    actualSeeingPosition = machine.playerSeenTransform->Position();
}

// Fires the shots of the series one by one. The series ends one interval after the last of them.
void SeriesShootingMachine::StateShooting::Update() {
    const bool canTurn =
        machine.isLookingAtPlayer || machine.isFirearmRotatable || machine.independentRotateDuringSeries;
    if (canTurn) FollowHero();
    actualSerieTime += EnemyDelta();
    const bool isIntervalOver = actualSerieTime >= machine.timeBetweenBullets;
    if (!isIntervalOver) return;
    if (bulletsCounter < machine.bulletsInSeries) {
        ShootNext();
    } else {
        machine.EndAttack();
        machine.timeSinceLastShooting = 0;
    }
}

void SeriesShootingMachine::StateShooting::ShootNext() {
    // A gun with a second kind of projectile begins each series with that.
    const bool isFirst = bulletsCounter == 0;
    if (const Ref<Firearm>& gun = machine.firearm) gun->alternativeShoot = isFirst && gun->alternativeChargedAmmo;
    machine.Shoot();
    ++bulletsCounter;
    // The frame's overshoot counts toward the next shot, but a hitch never fires two at once.
    actualSerieTime = std::min(actualSerieTime - machine.timeBetweenBullets, machine.timeBetweenBullets / 2);
}

// The machine aims at a point that trails after the hero, so that he can outrun it, and the gun follows that point.
void SeriesShootingMachine::StateShooting::FollowHero() {
    const Vec2 before = actualSeeingPosition;
    const float step = machine.rotationUnitPerFrame * kFramesASecond * Time::Delta(); // units, in spite of the name
    actualSeeingPosition = Aiming::Trail(before, machine.player->playerCenter->Position(), step);
    if (machine.independentRotateDuringSeries)
        machine.FollowAim(before, actualSeeingPosition);
    else
        TurnToAim();
}

// The machine doesn't turn round during a series. While the hero is in front of it, its head follows him, and its gun
// makes two steps in a frame. When he has got behind it, only the gun follows him, by one step.
void SeriesShootingMachine::StateShooting::TurnToAim() {
    machine.FirearmRotation(actualSeeingPosition, machine.firearmRotationSpeed);
    const bool isHeroInFront = machine.flippableObject->isFlippedToPlayer();
    if (!isHeroInFront) return;
    if (machine.isFirearmRotatable) machine.AimFirearmAt(actualSeeingPosition); // the second step
    if (machine.isLookingAtPlayer) machine.HeadRotation(actualSeeingPosition);
}
COMPONENT(SeriesShootingMachine)
