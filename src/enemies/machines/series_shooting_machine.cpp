#include "enemies/machines/series_shooting_machine.h"

#include "combat/firearm.h"
#include "enemies/enemy_time.h"
#include "enemies/parts/flippable_object.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kFramesASecond = 60; // for which its aim is tuned
constexpr int kSpeedToLimit = 100;   // of a gun that would swing beyond it
}

void SeriesShootingMachine::Start() {
    ShootingStateMachine::Start();
    shootingState = &AddTwice<StateShooting>(*this);
}

void SeriesShootingMachine::Update() {
    ShootingStateMachine::Update();
    timeSinceLastShooting += EnemyDelta();
}

// Unlike that of its base, the machine's head follows the part of the hero that it sees, not his middle.
void SeriesShootingMachine::RotateToPlayerDirection() {
    const Vec2 seen = playerSeenTransform->Position();
    FlipToPlayer();
    if (isFirearmRotatable) AimFirearmAt(seen);
    if (isLookingAtPlayer) HeadRotation(seen);
}

// Called when the aim has moved from one place to another. The gun swings by the same angle, as seen from the machine.
void SeriesShootingMachine::FirearmRotation(Vec2 fromPosition, Vec2 toPosition) {
    const float angleBefore = (fromPosition - Position()).Angle();
    const float angleNow = (toPosition - Position()).Angle();
    const float swing = Rotation(angleNow - angleBefore).Signed();
    SwingGun(IsMirrored() ? -swing : swing); // inside a mirrored machine angles count the other way
}

bool SeriesShootingMachine::IsMirrored() const {
    const bool isOnRightWall = toRotationDirection == Direction::Right; // only turrets have a wall
    return isOnRightWall || flippableObject->facingRight;
}

// Turns the gun by so many degrees at once or, where that would lead beyond a limit, by one step toward that limit.
void SeriesShootingMachine::SwingGun(float degrees) {
    // Angles are counted from the middle between the limits, where they don't jump by a full turn.
    const float middle = float(upFirearmLimit + downFirearmLimit) / 2;
    const float middleToLimit = float(std::abs(downFirearmLimit - upFirearmLimit)) / 2;
    const float wanted = Rotation(FirearmTurn().Degrees() - middle).Signed() + degrees;
    const bool isWithinLimits = std::abs(wanted) <= middleToLimit;
    if (isWithinLimits) return Aiming::SetTurn(firearm->Object(), Object(), Rotation(middle + wanted));
    const float nearerLimit = middle + std::copysign(middleToLimit, wanted);
    FirearmRotation(nearerLimit, kSpeedToLimit);
}

void SeriesShootingMachine::StateShooting::OnEnter(State*) {
    bulletsCounter = 0;
    actualSerieTime = 0;
    actualSeeingPosition = machine.playerSeenTransform->Position();
}

// Called in each frame of a series. `actualSerieTime` is the time since its last shot.
void SeriesShootingMachine::StateShooting::Update() {
    const bool canTurn =
        machine.isLookingAtPlayer || machine.isFirearmRotatable || machine.independentRotateDuringSeries;
    if (canTurn) FollowHero();
    actualSerieTime += EnemyDelta();
    const bool isIntervalOver = actualSerieTime >= machine.timeBetweenBullets;
    if (isIntervalOver) ShootNextOrEnd();
}

// The series ends one interval after its last shot.
void SeriesShootingMachine::StateShooting::ShootNextOrEnd() {
    const bool isShotLeft = bulletsCounter < machine.bulletsInSeries;
    if (isShotLeft) {
        ShootNext();
    } else {
        machine.timeSinceLastShooting = 0;
        machine.EndAttack();
    }
}

// Fires the next shot of the series. A gun with a second kind of projectile begins each series with that.
void SeriesShootingMachine::StateShooting::ShootNext() {
    const bool isFirst = bulletsCounter == 0;
    if (const Ref<Firearm>& gun = machine.firearm) gun->alternativeShoot = isFirst && gun->alternativeChargedAmmo;
    machine.Shoot();
    ++bulletsCounter;
    // The interval has ended in the middle of this frame, so a part of the next one has passed already. After a hitch
    // that counts for half an interval at most, so that two shots never come at once.
    const float overshoot = actualSerieTime - machine.timeBetweenBullets;
    actualSerieTime = std::min(overshoot, machine.timeBetweenBullets / 2);
}

// Called in each frame of a series. The machine aims at `actualSeeingPosition`, a point that trails after the hero, so
// that he can outrun it, and its gun follows that point.
void SeriesShootingMachine::StateShooting::FollowHero() {
    const Vec2 before = actualSeeingPosition;
    const float step = machine.rotationUnitPerFrame * kFramesASecond * Time::Delta();
    actualSeeingPosition = Aiming::Trail(before, machine.player->playerCenter->Position(), step);
    if (machine.independentRotateDuringSeries)
        machine.FirearmRotation(before, actualSeeingPosition);
    else
        TurnToAim();
}

// Called in each frame of a series. The machine doesn't turn round then, and its head follows only a hero in front.
void SeriesShootingMachine::StateShooting::TurnToAim() {
    machine.FirearmRotation(actualSeeingPosition, machine.firearmRotationSpeed);
    const bool isHeroInFront = machine.flippableObject->isFlippedToPlayer();
    const bool turnsTwiceAsFast = isHeroInFront && machine.isFirearmRotatable;
    if (turnsTwiceAsFast) machine.AimFirearmAt(actualSeeingPosition); // a second step in the same frame
    if (isHeroInFront && machine.isLookingAtPlayer) machine.HeadRotation(actualSeeingPosition);
}
COMPONENT(SeriesShootingMachine)
