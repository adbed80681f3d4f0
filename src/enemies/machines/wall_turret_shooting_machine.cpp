#include "enemies/machines/wall_turret_shooting_machine.h"

#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "enemies/enemy_time.h"
#include "enemies/parts/invisible_object.h"
#include "enemies/paths/follow_path.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "engine/render/sprite_renderer.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr Color kAlarm{1, 0, 0, 1};
constexpr float kRailSpeed = 5, kPoisonedRailSpeed = 4, kFrozenRailSpeed = 3; // units a second
constexpr float kPoisonSlows = 1.4f;
constexpr float kSoles = 0.4f; // units above the ground that a hero stands on

bool Sprays(DamageSource kind) {
    using enum DamageSource;
    return kind == W02AcidWallTurret || kind == W02AcidWallTurretLeft || kind == W02AcidWallTurretRight ||
           kind == W02AcidWallTurretMoving;
}
}

// Unlike its base, the turret begins hidden in its wall, and patrols while it sees nobody. It has own states for both.
void WallTurretShootingMachine::Start() {
    AddTwice<StateInitial>(*this); // before those of the base: a machine begins with the first state that it gets
    SeriesShootingMachine::Start();
    notSeeingState = &AddTwice<StateIdleNotSeeing>(*this); // in place of the one that the base has just set
    flipsToPlayer = alwaysFlipsToPlayer = false;
    toRotationDirection = wallSideDirection;
    PreparePatrol();
    HideInWall();
}

// Called once. An elite turns twice as fast. Frost and poison change only the `actual` speeds.
void WallTurretShootingMachine::PreparePatrol() {
    alarmLightColorBase = alarmLight->color; // while it is calm
    actualDemandedAngle = angleLimits[0];    // to which it turns first
    if (enemy->isElite) {
        rotationSpeed *= 2;
        alarmedRotationSpeed *= 2;
    }
    actualRotationSpeed = rotationSpeed;
    actualAlarmedRotationSpeed = alarmedRotationSpeed;
}

// In the wall the turret can't be hit, and counts as hidden.
void WallTurretShootingMachine::HideInWall() {
    animator->keepState = true; // it comes out only once
    damageCollider2D = GetComponent<Collider>();
    if (damageCollider2D) damageCollider2D->SetEnabled(false);
    invisibleObject = GetComponent<InvisibleObject>();
    invisibleObject->isHidden = true;
}

// A hit alarms the turret for a while. Its lamp shows that, and it patrols faster meanwhile.
void WallTurretShootingMachine::Update() {
    SeriesShootingMachine::Update();
    if (!isAlarmed) return;
    alarmedTimeNow += EnemyDelta();
    const bool isAlarmOver = alarmedTimeNow > alarmedTime;
    if (!isAlarmOver) return;
    alarmedTimeNow = 0;
    isAlarmed = false;
    alarmLight->color = alarmLightColorBase;
}

void WallTurretShootingMachine::OnDamage() {
    SeriesShootingMachine::OnDamage();
    isAlarmed = true;
    alarmLight->color = kAlarm;
}

// Called when frost or poison begins or ends, which both slow the turret down. It asks for both each time, because the
// end of one may be reported only after the other has begun.
void WallTurretShootingMachine::AdaptSpeeds() {
    const Ref<DamageableObjectEnemy> turret = GetComponent<DamageableObjectEnemy>(); // `enemy` is empty before Start
    if (turret->isFrozen)
        SetSpeeds(rotationSpeed / 2, alarmedRotationSpeed / 2, kFrozenRailSpeed);
    else if (turret->isPoisoned)
        SetSpeeds(Round(float(rotationSpeed) / kPoisonSlows), Round(float(alarmedRotationSpeed) / kPoisonSlows),
                  kPoisonedRailSpeed);
    else
        SetSpeeds(rotationSpeed, alarmedRotationSpeed, kRailSpeed);
}

void WallTurretShootingMachine::SetSpeeds(int calm, int alarmed, float onRail) {
    actualRotationSpeed = calm;
    actualAlarmedRotationSpeed = alarmed;
    if (DamageInfo::IsMovingTurret(GetComponent<DamageableObjectEnemy>()->damageInfo.source))
        GetComponentInParent<FollowPath>(kInactiveToo)->Speed = onRail;
}

// Called once in each frame. Returns true when the turret sees `player`, the hero whom it is after.
bool WallTurretShootingMachine::SearchPlayer() {
    if (!HasTarget()) return false;
    const bool isSeen = SeesTarget();
    if (isSeen)
        playerSeenTransform = player->playerCenter;
    else
        Aiming::TargetRandomHero(player); // for the next frame
    return isSeen;
}

// A turret sees only along its barrel, and one that sprays also along both edges of its fan.
bool WallTurretShootingMachine::SeesTarget() const {
    if (!Sprays(enemy->damageInfo.source)) return SeesTargetAt(0);
    const float halfFan = firearm->angle / 2;
    return SeesTargetAt(-halfFan) || SeesTargetAt(0) || SeesTargetAt(halfFan);
}

// Looks along a line that is so many degrees off the barrel.
bool WallTurretShootingMachine::SeesTargetAt(float degreesOff) const {
    const Vec2 way = Rotation(degreesOff) * Barrel();
    const RayHit hit = Physics::Ray(firePoint->Position(), way, viewDistance(), whatToHit);
    if (!hit || &hit.collider->Object() != &player->Object()) return false;
    const bool isAtHisFeet = hit.point.y < player->Position().y + kSoles; // shots would end in the floor
    return !isAtHisFeet;
}

const std::vector<Ref<SceneObject>>& WallTurretShootingMachine::Rail() const {
    const SceneObject &mount = *Object().Parent(), &carriage = *mount.Parent(), &rail = *carriage.Parent();
    return rail.GetComponentInChildren<PathDefinition>(kInactiveToo)->Points;
}

// Returns what a turret that replaces this one takes over. Its SetReplacementParameters reads that in the same order.
std::vector<float> WallTurretShootingMachine::GetReplacementParameters(DamageSource source) const {
    std::vector<float> parameters{startAngle, angleLimits[0], angleLimits[1]};
    if (DamageInfo::IsMovingTurret(source)) {
        const Vec2 from = Rail().at(0)->LocalPosition(), to = Rail().at(1)->LocalPosition();
        parameters.insert(parameters.end(), {from.x, from.y, to.x, to.y});
    }
    return parameters;
}

// Called on a turret that takes the place of another one, of which GetReplacementParameters has kept these.
void WallTurretShootingMachine::SetReplacementParameters(const std::vector<float>& replacementParameters,
                                                         DamageSource source) {
    const std::vector<float>& kept = replacementParameters;
    startAngle = kept.at(0);
    angleLimits = {kept.at(1), kept.at(2)};
    upFirearmLimit = int(angleLimits[0]);
    downFirearmLimit = int(angleLimits[1]);
    if (!DamageInfo::IsMovingTurret(source)) return;
    Rail().at(0)->SetLocalPosition({kept.at(3), kept.at(4)});
    Rail().at(1)->SetLocalPosition({kept.at(5), kept.at(6)});
}

// Called once, when the turret comes out of its wall. It is turned by `startAngle` then.
void WallTurretShootingMachine::Reveal() {
    animator->SetTrigger("Show");
    invisibleObject->isHidden = false;
    Object().SetLocalRotation(Rotation(Object().LocalRotation().Degrees() + startAngle));
    if (soundReveal) soundReveal->Play();
}

// While the turret sees nobody, it sweeps to and fro between its two angles, faster for a while after a hit.
void WallTurretShootingMachine::Patrol() {
    const int speed = isAlarmed ? actualAlarmedRotationSpeed : actualRotationSpeed;
    FirearmRotation(actualDemandedAngle, speed); // turns the whole turret, which is its gun
    if (isFlippingAroundY) StayUpright();
    const bool hasArrived = Object().LocalRotation() == Rotation(actualDemandedAngle); // exactly, in the last step
    if (!hasArrived) return;
    const bool isAtFirstAngle = actualDemandedAngle == angleLimits[0];
    actualDemandedAngle = isAtFirstAngle ? angleLimits[1] : angleLimits[0];
}

// The turret would be upside down once it has turned past straight up or down, so it is mirrored there.
void WallTurretShootingMachine::StayUpright() {
    const float angle = Object().LocalRotation().Signed();
    const bool wasPastVertical = std::abs(lastRotationAngle) > 90, isPastVertical = std::abs(angle) > 90;
    lastRotationAngle = angle;
    if (isPastVertical == wasPastVertical) return;
    const Vec3 scale = Object().LocalScale();
    Object().SetLocalScale({scale.x, -scale.y, scale.z});
}

// The turret comes out of its wall for a hero. It can fight, and be hit, once the animation of that has ended.
void WallTurretShootingMachine::StateInitial::Update() {
    const bool isInWall = !isActivated;
    if (isInWall) ComeOutForHero();
    const bool isOut = machine.animator->IsIn("Idle"); // which only follows when it has come out
    if (!isOut) return;
    if (machine.damageCollider2D) machine.damageCollider2D->SetEnabled(true);
    machine.Shift(machine.seePlayer ? *machine.seeingState : *machine.notSeeingState);
}

// Called in each frame in which the turret is still in its wall. It never comes out in its first moments.
void WallTurretShootingMachine::StateInitial::ComeOutForHero() {
    const float leastTimeInWall = machine.reactionTimeFirst;
    const bool comesOut = IsHeroWithinRandomRange() && machine.EnemyTimeInState() > leastTimeInWall;
    if (!comesOut) return;
    isActivated = true;
    machine.Reveal();
}

// The range is drawn anew in each frame, so the turret comes out the sooner, the nearer the hero is.
bool WallTurretShootingMachine::StateInitial::IsHeroWithinRandomRange() const {
    const float distance = (machine.player->playerCenter->Position() - machine.Position()).Length();
    const int range = Random(machine.minShowPlayerDistance, machine.maxShowPlayerDistance);
    return distance <= float(range);
}

// The turret patrols until it sees a hero, and then waits for its shot. After a recent one it waits longer, so that it
// doesn't fire more often at somebody who steps out of its sight and in again.
void WallTurretShootingMachine::StateIdleNotSeeing::Update() {
    if (!machine.seePlayer) return machine.Patrol();
    const float timeBetweenShots = machine.TimeToFire();
    const bool isRested = machine.timeSinceLastShooting > timeBetweenShots;
    machine.Watch(isRested ? machine.reactionTime : timeBetweenShots);
}
COMPONENT(WallTurretShootingMachine)
