#include "bosses/boss_state_machine_2.h"

#include "combat/firearm.h"
#include "common/odds.h"
#include "coop/messages/enemy_messages.h"
#include "core/run/session_data.h"
#include "enemies/shooters/aiming.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"

namespace {
using Shooting = BossStateMachine2::StateShootingTemplate;

constexpr float kLeastShootingSpeed = 0.25f; // seconds
constexpr float kFirstVolleyAfter = 0.1f;    // seconds
constexpr int kVolleysOfRest = 3;            // after the last one
constexpr int kDrawsForAnotherGun = 101;
constexpr float kFollowsLate = 0.2f; // seconds

float Sign(float value) {
    return value < 0 ? -1 : 1;
}
}

Volleys Volleys::Steady(Guns guns, int volleys, float interval, int speed) {
    return {.firearms = std::move(guns),
            .minNumBulletsInRow = volleys,
            .timeBetweenShootsType = TimeBetweenShootsType::ConstantTime,
            .constantTimeBetweenShootingRounds = interval,
            .numberOfBulletsType = NumBullets::ConstantBulletNumber,
            .minSpeed = speed};
}

Volleys Volleys::Fan(Guns guns, int bullets, int speed) {
    return {.firearms = std::move(guns),
            .minNumBulletsInRow = 1,
            .numberOfBulletsType = NumBullets::ConstantBulletNumber,
            .startNumberOfBullets = bullets,
            .angleType = BulletsAngleType::GivenAngle,
            .bulletsSpeedType = BulletsSpeedType::ConstantGivenValue,
            .minSpeed = speed,
            .maxSpeed = speed};
}

Volleys Volleys::Scattered(Guns guns) {
    return {.firearms = std::move(guns),
            .aimType = AimType::RandomDirection,
            .minNumBulletsInRow = 1,
            .numberOfBulletsType = NumBullets::ConstantBulletNumber,
            .angleType = BulletsAngleType::GivenAngle,
            .minSpeed = 2};
}

bool BossStateMachine2::HasPaused() const {
    return canShoot && HasWaited(float(additionalTimeBetweenAttacks) + 0.3f * Calm() + 0.1f);
}

void BossStateMachine2::StateInactive::OnEnter(State* previousState) {
    shootingTimer = dynamic_cast<StateShooting2*>(previousState) ? Random(1, 4) : shootingTimer - 1;
}

void BossStateMachine2::StateInactive::Update() {
    if (!machine.HasPaused()) return;
    if (shootingTimer < 1)
        machine.Choose<StateShooting2>();
    else
        machine.Choose<StateShooting>();
}

void Shooting::OnEnter(State*) {
    machine.delayStateChanges = true;
    if (!machine.player || machine.player->isDead) Aiming::ChooseTarget(machine.player);
    Aim(true);
    for (const Ref<Firearm>& gun : firearms) {
        if (!gun) continue;
        Load(*gun);
        numBullets = minNumBulletsInRow;
        shootingSpeed = machine.Slowness() / 2.5f;
    }
    shootingSpeed = std::max(kLeastShootingSpeed, machine.Chilled(shootingSpeed));
    if (Decides()) ChooseFirearms();
    if (numberOfBulletsType == NumBullets::EqualToFirearmsCount) numBullets = int(firearms.size());
    if (attackEvent) attackEvent->Play();
    volleysFired_ = 0;
}

void Shooting::Aim(bool isFirstTime) const {
    size_t living = 0;
    for (const Ref<Firearm>& gun : firearms) {
        if (!gun) continue;
        if (aimType == AimType::ToPlayer) machine.AimAtTarget(*gun);
        if (aimType == AimType::InFrontOfSelf && secondFirePoints.at(living))
            gun->shootingDirection = Vec2(gun->firePoint->Position() - secondFirePoints.at(living)->Position());
        if (aimType == AimType::RandomDirection && isFirstTime)
            gun->shootingDirection = Vec2{Random(-1.f, 1.f), Random(-1.f, 0.f)} * 3;
        ++living;
    }
}

void Shooting::Load(Firearm& gun) const {
    const bool isConstant = bulletsSpeedType == BulletsSpeedType::ConstantGivenValue;
    const int angrySpeed = int(4 / machine.Slowness() + float(minSpeed));
    gun.minSpeed = isConstant ? minSpeed : angrySpeed;
    gun.maxSpeed = isConstant ? maxSpeed : angrySpeed;

    gun.numberOfBullets = startNumberOfBullets;
    if (numberOfBulletsType == NumBullets::RageFactorBulletModifier)
        gun.numberOfBullets += Round(machine.GetDangerFactor() * bulletsModifier);
    if (angleType != BulletsAngleType::AutogenerateAngle) return;
    gun.angle = float(anglePerBullet * (gun.numberOfBullets - 1));
    gun.actualSpread = gun.numberOfBullets > 1 ? float(anglePerBullet) : 0;
}

void Shooting::ChooseFirearms() {
    const int count = int(firearms.size());
    const int last =
        lastFirearmInSequence ? int(std::ranges::find(firearms, lastFirearmInSequence) - firearms.begin()) : count;
    ifirearm = randomFirstInSequence ? Random(0, count) : last + 1 < count ? last + 1 : 0;
    if (shootingType == ShootingType::NthFirearmSequence) {
        chosenFirearmsIndexList.clear();
        for (int i = 0; i < numberOfActiveFirearmsInSerie; ++i) {
            int index = Random(0, count);
            for (int draw = 0; draw < kDrawsForAnotherGun && std::ranges::count(chosenFirearmsIndexList, index); ++draw)
                index = Random(0, count);
            chosenFirearmsIndexList.push_back(index);
        }
    }
    const std::vector<State*>& states = machine.GetStates();
    ChosenBossFirearmMessage::Send(machine, int(std::ranges::find(states, this) - states.begin()));
}

float Shooting::TimeOfVolley(int volley) const {
    if (timeBetweenShootsType == TimeBetweenShootsType::ConstantTime)
        return constantTimeBetweenShootingRounds * float(volley) / Pace();
    return (additionalTimeBetweenBullets + float(volley) * shootingSpeed / 2 + kFirstVolleyAfter) / Pace();
}

float Shooting::Duration() const {
    if (timeBetweenShootsType == TimeBetweenShootsType::ConstantTime) return TimeOfVolley(numBullets);
    return (float(numBullets + kVolleysOfRest) * shootingSpeed / 2 + kFirstVolleyAfter) / Pace();
}

void Shooting::Update() {
    Aim(false);
    for (; volleysFired_ < numBullets && After(TimeOfVolley(volleysFired_)); ++volleysFired_) FireVolley();
    if (!machine.canShoot || After(Duration())) machine.Shift(*machine.stateInactive);
}

void Shooting::FireVolley() {
    const int count = int(firearms.size());
    switch (shootingType) {
    case ShootingType::AllFirearms:
        for (int index = 0; index < count; ++index) Fire(index);
        break;
    case ShootingType::SingleFirearmSequence:
        if (ifirearm >= count) ifirearm = 0;
        if (!Fire(ifirearm++)) return; // the volley of a destroyed gun is lost
        lastFirearmInSequence = firearms[size_t(ifirearm - 1)];
        ifirearm %= count;
        break;
    case ShootingType::ChoosenNthFirearms: {
        if (numberOfBulletsType == NumBullets::EqualToFirearmsCount) break;
        const bool grows = numberOfBulletsType == NumBullets::RageFactorBulletModifier;
        const int wanted = numberOfActiveFirearmsInSerie + (grows ? Round(machine.GetDangerFactor() / 1.5f) : 0);
        const int step = std::max(1, count / std::max(1, wanted));
        for (int index = Random(0, step); index < count; index += step) Fire(index);
        break;
    }
    case ShootingType::NthFirearmSequence:
        for (const int index : chosenFirearmsIndexList) Fire(index);
        break;
    }
    if (additionalShootAnimator) additionalShootAnimator->SetTrigger("Shoot");
}

// Returns false for a gun that isn't there: the index may have come from the other device.
bool Shooting::Fire(int index) const {
    if (index < 0 || index >= ssize(firearms) || !firearms[size_t(index)]) return false;
    firearms[size_t(index)]->InitShoot();
    if (shotSoundEventEmitter) shotSoundEventEmitter->Play();
    return true;
}

void Shooting::OnLeave(State*) {
    machine.delayStateChanges = false;
    if (!Decides()) chosenFirearmsIndexList.clear();
}

void BossStateMachine2::FirearmToPlayerRotation(SceneObject& gun, float rotationSpeed) const {
    RotateFirearm(gun, Rotation((TargetCenter() - gun.Position()).Angle() + 180), rotationSpeed);
}

void BossStateMachine2::RotateFirearm(SceneObject& gun, Rotation target, float rotationSpeed) {
    gun.SetLocalRotation(gun.LocalRotation().Toward(target, Time::Delta() * rotationSpeed));
}

void BossStateMachine2::RotateTransformToPlayer(float rotationLimit, float rotationSpeed, float angleDivider) const {
    ObjectLimitedRotationToPlayer(Object(), rotationLimit, rotationSpeed, angleDivider);
}

void BossStateMachine2::ObjectLimitedRotationToPlayer(SceneObject& objToRotate, float rotationLimit,
                                                      float rotationSpeed, float angleDivider) const {
    const float offBelow = Rotation((Vec2(objToRotate.Position()) - TargetCenter()).Angle() - 90).Signed();
    RotateFirearm(objToRotate, Rotation(std::clamp(offBelow / angleDivider, -rotationLimit, rotationLimit)),
                  rotationSpeed);
}

void BossStateMachine2::ObjectRotationToPlayer(SceneObject& objToRotate, float rotationSpeed,
                                               bool reflectedObject) const {
    const float turn = HangingTurn(TargetCenter() - objToRotate.Position());
    RotateFirearm(objToRotate, Rotation(reflectedObject ? -turn : turn), rotationSpeed);
}

void BossStateMachine2::FollowPlayer(float speed, const Hovering& how) {
    if (!player) player = SessionData::FindInstance()->alivePlayers.at(0);
    const Vec2 here = Position();
    const float gap = TargetPlace(kFollowsLate).x - here.x;
    Vec2 way{Sign(gap), 0};
    if (how.moveY) {
        const float usualHeight = (player->Position().y + TargetPlace(2.5f).y + TargetPlace(5).y) / 3;
        way.y = std::min(1.f, usualHeight + how.yDistance - here.y);
    }
    const auto meetsRock = [here](Vec2 direction, float within) {
        return within > 0 && direction != Vec2() && Physics::Ray(here, direction, within, kWalls);
    };
    if (meetsRock({way.x, 0}, how.wallRaycastDistance)) way.x = 0;
    if (meetsRock({0, way.y}, how.ceilingRaycastDistance)) way.y = 0;
    way.x *= std::sqrt(std::abs(gap));
    SetPosition({here + way * (Time::Delta() * speed), followPlayerZOverride});
}
COMPONENT(BossStateMachine2)
