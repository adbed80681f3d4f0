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
    Face(isFirearmRotatable, seen, isLookingAtPlayer, seen);
}

// Turns the gun by the angle by which its aim has moved, as seen from the machine. If that would take it past one of
// its limits, it turns toward that limit instead.
void SeriesShootingMachine::TurnFirearmBy(Vec2 fromPosition, Vec2 toPosition) {
    const float angleBefore = (fromPosition - Position()).Angle(), angleNow = (toPosition - Position()).Angle();
    const float change = Rotation(angleNow - angleBefore).Signed();
    const bool isMirrored = toRotationDirection == Direction::Right || flippableObject->facingRight;

    // Counted from the middle between the limits, angles never jump by a full turn.
    const float middle = float(upFirearmLimit + downFirearmLimit) / 2;
    const float middleToLimit = float(std::abs(downFirearmLimit - upFirearmLimit)) / 2;
    const float now = Rotation(FirearmTurn().Degrees() - middle).Signed();
    const float next = now + (isMirrored ? -change : change);
    if (std::abs(next) <= middleToLimit) {
        Aiming::SetTurn(firearm->Object(), Object(), Rotation(middle + next));
    } else {
        const float nearerLimit = middle + std::copysign(middleToLimit, next);
        FirearmRotation(nearerLimit, kReturningSpeed);
    }
}

void SeriesShootingMachine::StateShooting::OnEnter(State*) {
    bulletsCounter = 0;
    actualSerieTime = 0;
    actualSeeingPosition = machine.playerSeenTransform->Position();
}

void SeriesShootingMachine::StateShooting::Update() {
    actualSerieTime += EnemyDelta();
    if (machine.isLookingAtPlayer || machine.isFirearmRotatable || machine.independentRotateDuringSeries) FollowHero();
    if (actualSerieTime < machine.timeBetweenBullets) return;
    if (bulletsCounter < machine.bulletsInSeries) {
        // A gun with a second kind of projectile begins each series with that.
        if (const Ref<Firearm>& gun = machine.firearm)
            gun->alternativeShoot = bulletsCounter == 0 && gun->alternativeChargedAmmo;
        machine.Shoot();
        ++bulletsCounter;
        // The frame's overshoot counts toward the next shot, but a hitch never fires two at once.
        actualSerieTime = std::min(actualSerieTime - machine.timeBetweenBullets, machine.timeBetweenBullets / 2);
    } else {
        machine.EndAttack();
        machine.timeSinceLastShooting = 0;
    }
}

// Its aim trails after the hero, who can outrun it, and the gun follows its aim.
void SeriesShootingMachine::StateShooting::FollowHero() {
    const Vec2 before = actualSeeingPosition;
    const float step = machine.rotationUnitPerFrame * kFramesASecond * Time::Delta();
    actualSeeingPosition = Aiming::Trail(before, machine.player->playerCenter->Position(), step);
    if (machine.independentRotateDuringSeries)
        machine.TurnFirearmBy(before, actualSeeingPosition);
    else
        TurnToAim();
}

// The machine doesn't turn round during a series. A hero who has got behind it is followed slowly, and only by its gun.
void SeriesShootingMachine::StateShooting::TurnToAim() {
    machine.FirearmRotation(actualSeeingPosition, machine.firearmRotationSpeed);
    const bool isHeroInFront = machine.flippableObject->isFlippedToPlayer();
    if (!isHeroInFront) return;
    const bool turnsTwiceAsFast = machine.isFirearmRotatable && !machine.flippedThisFrame;
    if (turnsTwiceAsFast) machine.FirearmRotation(actualSeeingPosition, machine.firearmRotationSpeed);
    if (machine.isLookingAtPlayer) machine.HeadRotation(actualSeeingPosition);
}
COMPONENT(SeriesShootingMachine)
