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

constexpr float kSlownessOfOneSecond = 2.5f; // at which `shootingSpeed` would be 1
constexpr float kLeastShootingSpeed = 0.25f; // seconds
constexpr float kFirstVolleyAfter = 0.1f;    // seconds
constexpr int kVolleysOfRest = 3;            // after the last one
constexpr float kSpeedFromAnger = 4;         // units a second, divided by the boss's slowness
constexpr float kDangerForAnotherGun = 1.5f; // so much more brings one more gun into each volley
constexpr int kDrawsForAnotherGun = 101;
constexpr float kFollowsLate = 0.2f; // seconds
constexpr float kFastestRise = 1;    // times its speed

float Sign(float value) {
    return value < 0 ? -1 : 1;
}

bool IsRockAhead(Vec2 here, Vec2 direction, float within) {
    const bool looksOut = within > 0 && direction != Vec2();
    return looksOut && Physics::Ray(here, direction, within, kWalls);
}

// Returns the index of a gun that isn't among the `chosen` ones, unless they leave none or luck fails.
int DrawAnotherGun(int numberOfGuns, const std::vector<int>& chosen) {
    int gun = Random(0, numberOfGuns);
    for (int draw = 0; draw < kDrawsForAnotherGun && std::ranges::count(chosen, gun); ++draw)
        gun = Random(0, numberOfGuns);
    return gun;
}
}

// Each gun fires single bullets, one every `interval` seconds. They fly at `speed`, and faster when the boss is angry.
// `minNumBulletsInRow` is the number of volleys, and `startNumberOfBullets` that of bullets in each.
Volleys Volleys::Steady(Guns guns, int volleys, float interval, int speed) {
    return {.firearms = std::move(guns),
            .minNumBulletsInRow = volleys,
            .timeBetweenShootsType = TimeBetweenShootsType::ConstantTime,
            .constantTimeBetweenShootingRounds = interval,
            .numberOfBulletsType = NumBullets::ConstantBulletNumber,
            .startNumberOfBullets = 1,
            .bulletsSpeedType = BulletsSpeedType::RageFactorSpeedModifier,
            .minSpeed = speed}; // anger adds to it
}

// Each gun fires once, all its bullets at the same time. They spread over the angle that the gun itself has.
Volleys Volleys::Fan(Guns guns, int bullets, int speed) {
    return {.firearms = std::move(guns),
            .minNumBulletsInRow = 1, // volley
            .numberOfBulletsType = NumBullets::ConstantBulletNumber,
            .startNumberOfBullets = bullets,
            .angleType = BulletsAngleType::GivenAngle, // by the gun
            .bulletsSpeedType = BulletsSpeedType::ConstantGivenValue,
            .minSpeed = speed,
            .maxSpeed = speed};
}

// Each gun fires one slow bullet anywhere below. Those of an angry boss are a little faster.
Volleys Volleys::Scattered(Guns guns) {
    return {.firearms = std::move(guns),
            .aimType = AimType::RandomDirection,
            .minNumBulletsInRow = 1, // volley
            .numberOfBulletsType = NumBullets::ConstantBulletNumber,
            .startNumberOfBullets = 1,
            .angleType = BulletsAngleType::GivenAngle, // by the gun
            .bulletsSpeedType = BulletsSpeedType::RageFactorSpeedModifier,
            .minSpeed = 2}; // anger adds to it
}

bool BossStateMachine2::HasPaused() const {
    return canShoot && HasWaited(float(additionalTimeBetweenAttacks) + 0.3f * Calm() + 0.1f);
}

// Each pause counts down to the special attack, StateShooting2. After that the count begins anew.
void BossStateMachine2::StateInactive::OnEnter(State* previousState) {
    const bool wasSpecialAttack = dynamic_cast<StateShooting2*>(previousState);
    shootingTimer = wasSpecialAttack ? Random(1, 4) : shootingTimer - 1;
}

// Ends the pause with an attack. `shootingTimer` is the number of pauses that are left until the special one.
void BossStateMachine2::StateInactive::Update() {
    if (!machine.HasPaused()) return;
    const bool isTimeForSpecialAttack = shootingTimer < 1;
    if (isTimeForSpecialAttack)
        machine.Choose<StateShooting2>();
    else
        machine.Choose<StateShooting>();
}

// Gets the attack ready. Two devices do that each for itself, but only the host decides which guns fire.
void Shooting::OnEnter(State*) {
    machine.delayStateChanges = true; // until OnLeave, so that a client's boss ends the attack
    KeepLivingTarget();
    PrepareGuns();
    PlanVolleys();
    if (Decides()) ChooseFirearms();
    if (attackEvent) attackEvent->Play(); // the sound of the whole attack; each shot has its own
}

// The boss goes on with its target, unless that is dead.
void Shooting::KeepLivingTarget() const {
    const bool hasTarget = machine.player && !machine.player->isDead;
    if (!hasTarget) Aiming::TargetRandomHero(machine.player);
}

// Aims and loads all guns, also those that won't fire in this attack.
void Shooting::PrepareGuns() const {
    const bool keepsDirection = aimType == AimType::RandomDirection;
    if (keepsDirection)
        AimAnywhereBelow();
    else
        Aim(); // and again in each frame
    for (const Ref<Firearm>& gun : firearms)
        if (gun) Load(*gun);
}

// `numBullets` says how many volleys the attack has, and `shootingSpeed` how many seconds two of them take.
void Shooting::PlanVolleys() {
    numBullets = CountVolleys();
    shootingSpeed = SecondsForTwoVolleys();
    volleysFired_ = 0;
}

// Lets the guns follow the target, or the boss's own turns. All other guns keep their direction.
void Shooting::Aim() const {
    if (aimType == AimType::InFrontOfSelf) AimOutward();
    if (aimType == AimType::ToPlayer)
        for (const Ref<Firearm>& gun : firearms)
            if (gun) machine.AimAtTarget(*gun);
}

// Each gun shoots away from the point behind it. That changes on purpose when one is lost: those after it move up to
// the point before theirs, and shoot aslant.
void Shooting::AimOutward() const {
    size_t gunsLeft = 0;
    for (const Ref<Firearm>& gun : firearms) {
        const bool isLost = !gun;
        if (isLost) continue;
        const Ref<SceneObject>& pointBehind = secondFirePoints.at(gunsLeft);
        if (pointBehind) gun->shootingDirection = Vec2(gun->firePoint->Position() - pointBehind->Position());
        ++gunsLeft;
    }
}

void Shooting::AimAnywhereBelow() const {
    for (const Ref<Firearm>& gun : firearms)
        if (gun) gun->shootingDirection = {Random(-1.f, 1.f), Random(-1.f, 0.f)};
}

// Prepares one gun's part of a volley.
void Shooting::Load(Firearm& gun) const {
    SetBulletSpeed(gun);
    gun.numberOfBullets = BulletsOfGun();
    const bool hasGunItsOwnAngle = angleType == BulletsAngleType::GivenAngle;
    if (!hasGunItsOwnAngle) SpreadBullets(gun);
}

// Returns how many bullets each gun fires in a volley. In some attacks an angry boss has more.
int Shooting::BulletsOfGun() const {
    const bool growsWithAnger = numberOfBulletsType == NumBullets::RageFactorBulletModifier;
    const int bulletsByAnger = growsWithAnger ? Round(machine.GetDangerFactor() * bulletsModifier) : 0;
    return startNumberOfBullets + bulletsByAnger;
}

// The more bullets the gun has, the wider is the angle over which they fly.
void Shooting::SpreadBullets(Firearm& gun) const {
    const int gaps = gun.numberOfBullets - 1; // between the bullets
    gun.angle = float(anglePerBullet * gaps); // from the first to the last one
    gun.actualSpread = gaps > 0 ? float(anglePerBullet) : 0;
}

// Bullets fly at speeds between the two that are given, or at `minSpeed` and faster the angrier the boss is.
void Shooting::SetBulletSpeed(Firearm& gun) const {
    const bool areBothGiven = bulletsSpeedType == BulletsSpeedType::ConstantGivenValue;
    if (areBothGiven) {
        gun.minSpeed = minSpeed;
        gun.maxSpeed = maxSpeed;
    } else {
        const float fromAnger = kSpeedFromAnger / machine.Slowness(); // the angrier he is, the less slow
        gun.minSpeed = gun.maxSpeed = int(fromAnger + float(minSpeed));
    }
}

bool Shooting::HasGun() const {
    return std::ranges::any_of(firearms, [](const Ref<Firearm>& gun) { return bool(gun); });
}

// Returns how many volleys this attack has. Without guns a boss only goes through the motions, as often as last time.
int Shooting::CountVolleys() const {
    const bool hasVolleyForEachGun = numberOfBulletsType == NumBullets::EqualToFirearmsCount;
    const int volleysOfLastAttack = numBullets;
    if (hasVolleyForEachGun) return int(firearms.size()); // lost guns count, too
    return HasGun() ? minNumBulletsInRow : volleysOfLastAttack;
}

// An angry boss is quicker, and a frozen one slower. One that has lost all its guns begins with the last attack's pace.
float Shooting::SecondsForTwoVolleys() const {
    const float seconds = HasGun() ? machine.Slowness() / kSlownessOfOneSecond : shootingSpeed;
    return std::max(kLeastShootingSpeed, machine.Chilled(seconds));
}

// Called as the attack begins, on the host alone: it chooses for both devices. In some attacks the guns fire in turn,
// and in others a few fire together.
void Shooting::ChooseFirearms() {
    ifirearm = FirstOfSequence(); // the gun whose turn it is
    const bool doFewFireTogether = shootingType == ShootingType::NthFirearmSequence;
    if (doFewFireTogether) DrawGunsOfAttack();
    TellClientTheFirearms();
}

void Shooting::DrawGunsOfAttack() {
    chosenFirearmsIndexList.clear();
    for (int i = 0; i < numberOfActiveFirearmsInSerie; ++i)
        chosenFirearmsIndexList.push_back(DrawAnotherGun(int(firearms.size()), chosenFirearmsIndexList));
}

// The message finds this attack, and the guns that it has chosen, by its place among the boss's states.
void Shooting::TellClientTheFirearms() const {
    const std::vector<State*>& states = machine.GetStates();
    const int ownIndex = int(std::ranges::find(states, this) - states.begin());
    ChosenBossFirearmMessage::Send(machine, ownIndex);
}

// A sequence goes on after the gun that has fired last, unless each one begins anywhere.
int Shooting::FirstOfSequence() const {
    const int count = int(firearms.size());
    if (randomFirstInSequence) return Random(0, count);
    if (!lastFirearmInSequence) return 0;
    const int next = int(std::ranges::find(firearms, lastFirearmInSequence) - firearms.begin()) + 1;
    return next < count ? next : 0;
}

// Returns after how many seconds of the attack that volley comes. Without a given interval, anger makes them faster.
float Shooting::TimeOfVolley(int volley) const {
    const bool isIntervalGiven = timeBetweenShootsType == TimeBetweenShootsType::ConstantTime;
    const float delay = additionalTimeBetweenBullets; // before the first one
    const float seconds = isIntervalGiven ? constantTimeBetweenShootingRounds * float(volley)
                                          : delay + SecondsForVolleys(volley) + kFirstVolleyAfter;
    return seconds / Pace(); // all enemies' clocks go at that pace
}

// An attack whose pace grows with the boss's anger also gives the heroes a rest at its end.
float Shooting::Duration() const {
    if (timeBetweenShootsType == TimeBetweenShootsType::ConstantTime) return TimeOfVolley(numBullets);
    return (SecondsForVolleys(numBullets + kVolleysOfRest) + kFirstVolleyAfter) / Pace();
}

// Fires those of its `numBullets` volleys whose time has come: more than one after a slow frame. Then the boss pauses.
void Shooting::Update() {
    Aim();
    while (volleysFired_ < numBullets && After(TimeOfVolley(volleysFired_))) {
        FireVolley();
        ++volleysFired_;
    }
    const bool isBrokenOff = !machine.canShoot;
    if (isBrokenOff || After(Duration())) machine.Shift(*machine.stateInactive);
}

// The boss's figure shows each volley that is fired.
void Shooting::FireVolley() {
    const bool isFired = FireGunsOfVolley();
    if (additionalShootAnimator && isFired) additionalShootAnimator->SetTrigger("Shoot");
}

// Fires all guns, the next one or a few. Returns false when it is the turn of a single gun that has been destroyed.
bool Shooting::FireGunsOfVolley() {
    if (shootingType == ShootingType::SingleFirearmSequence) return FireNextOfSequence();
    if (shootingType == ShootingType::AllFirearms)
        for (int gun = 0; gun < ssize(firearms); ++gun) Fire(gun);
    if (shootingType == ShootingType::ChoosenNthFirearms) FireSomeEvenlySpaced(); // others in each volley
    if (shootingType == ShootingType::NthFirearmSequence)
        for (const int gun : chosenFirearmsIndexList) Fire(gun); // the same in the whole attack
    return true;
}

// Fires the gun whose turn it is. Returns false when that one has been destroyed.
bool Shooting::FireNextOfSequence() {
    if (ifirearm >= ssize(firearms)) ifirearm = 0;
    const int gun = ifirearm;
    ++ifirearm;
    if (!Fire(gun)) return false;
    lastFirearmInSequence = firearms[size_t(gun)];
    return true;
}

// Fires every second gun, or every third one and so on. Each volley begins with another one of the first few, by lot.
void Shooting::FireSomeEvenlySpaced() const {
    const bool isNumberOfGunsGiven = numberOfBulletsType != NumBullets::EqualToFirearmsCount;
    if (!isNumberOfGunsGiven) return;
    const int guns = int(firearms.size());
    const int step = std::max(1, guns / GunsInVolley());
    const int first = Random(0, step);
    for (int gun = first; gun < guns; gun += step) Fire(gun);
}

// An attack that has more bullets when the boss is angry then also uses more guns.
int Shooting::GunsInVolley() const {
    const bool growsWithAnger = numberOfBulletsType == NumBullets::RageFactorBulletModifier;
    const int gunsByAnger = growsWithAnger ? Round(machine.GetDangerFactor() / kDangerForAnotherGun) : 0;
    return std::max(1, numberOfActiveFirearmsInSerie + gunsByAnger);
}

// Returns false if there is no such gun: it may be destroyed, and the other device may name any number.
bool Shooting::Fire(int index) const {
    const bool isThere = index >= 0 && index < ssize(firearms) && firearms[size_t(index)];
    if (!isThere) return false;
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

// Moves a hovering boss toward its target for one frame. `speed` is that at a distance of 1 unit, in units a second.
void BossStateMachine2::FollowPlayer(float speed, const Hovering& how) {
    if (!player) player = SessionData::FindInstance()->alivePlayers.at(0); // which is never empty
    const Vec2 timesSpeed{PullAcross(how), PullUp(how)};
    SetPosition({Vec2(Position()) + timesSpeed * (Time::Delta() * speed), followPlayerZOverride}); // a depth of its own
}

// Returns how many times its speed the boss moves to the right. The farther behind it is, the more it hurries.
float BossStateMachine2::PullAcross(const Hovering& how) const {
    const float gap = TargetPlace(kFollowsLate).x - Position().x;
    const float side = Sign(gap);
    const bool isWallAhead = IsRockAhead(Position(), {side, 0}, how.wallRaycastDistance);
    return isWallAhead ? 0 : side * std::sqrt(std::abs(gap));
}

// Returns how many times its speed the boss rises to keep its height. It sinks (below 0) as fast as it must.
float BossStateMachine2::PullUp(const Hovering& how) const {
    if (!how.moveY) return 0;
    const float gap = UsualHeightOfTarget() + how.yDistance - Position().y;
    const float pull = std::min(kFastestRise, gap);
    const bool isRockInWay = IsRockAhead(Position(), {0, pull}, how.ceilingRaycastDistance);
    return isRockInWay ? 0 : pull;
}

// Returns the mean of the last five seconds, so that the boss doesn't follow each jump.
float BossStateMachine2::UsualHeightOfTarget() const {
    return (player->Position().y + TargetPlace(2.5f).y + TargetPlace(5).y) / 3;
}
COMPONENT(BossStateMachine2)
