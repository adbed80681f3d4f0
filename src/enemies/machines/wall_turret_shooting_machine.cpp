#include "enemies/machines/wall_turret_shooting_machine.h"

#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "core/game_master.h"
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

void WallTurretShootingMachine::Start() {
    AddTwice<StateInitial>(*this);
    SeriesShootingMachine::Start();
    notSeeingState = &AddTwice<StateIdleNotSeeing>(*this);
    flipsToPlayer = alwaysFlipsToPlayer = false;
    actualDemandedAngle = angleLimits[0];
    toRotationDirection = wallSideDirection;
    alarmLightColorBase = alarmLight->color;
    if (enemy->isElite) {
        rotationSpeed *= 2;
        alarmedRotationSpeed *= 2;
    }
    actualRotationSpeed = rotationSpeed;
    actualAlarmedRotationSpeed = alarmedRotationSpeed;

    animator->keepState = true; // it comes out only once
    damageCollider2D = GetComponent<Collider>();
    if (damageCollider2D) damageCollider2D->SetEnabled(false);
    invisibleObject = GetComponent<InvisibleObject>();
    invisibleObject->isHidden = true;
}

void WallTurretShootingMachine::Update() {
    SeriesShootingMachine::Update();
    if (!isAlarmed) return;
    alarmedTimeNow += EnemyDelta();
    if (alarmedTimeNow <= alarmedTime) return;
    alarmedTimeNow = 0;
    isAlarmed = false;
    alarmLight->color = alarmLightColorBase;
}

void WallTurretShootingMachine::OnDamage() {
    SeriesShootingMachine::OnDamage();
    isAlarmed = true;
    alarmLight->color = kAlarm;
}

// Looks at both states together: frost ends poison and poison ends frost, and the turret hears of the end of one only
// after the other has begun.
void WallTurretShootingMachine::AdaptSpeeds() {
    const Ref<DamageableObjectEnemy> turret = GetComponent<DamageableObjectEnemy>(); // it may not have started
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

// A turret that sprays also sees along both edges of its fan.
bool WallTurretShootingMachine::SearchPlayer() {
    if (!HasTarget()) return false;
    const int edges = Sprays(enemy->damageInfo.source) ? 1 : 0;
    for (int i = -edges; i <= edges; ++i) {
        const Vec2 way = Rotation(float(i) * firearm->angle / 2) * Barrel();
        const RayHit hit = Physics::Ray(firePoint->Position(), way, viewDistance(), whatToHit);
        if (!hit || &hit.collider->Object() != &player->Object()) continue;
        if (hit.point.y < player->Position().y + kSoles) continue; // shots along this line would end in the floor
        playerSeenTransform = player->playerCenter;
        return true;
    }
    Aiming::ChooseTarget(player);
    return false;
}

const std::vector<Ref<SceneObject>>& WallTurretShootingMachine::Rail() const {
    const SceneObject &mount = *Object().Parent(), &carriage = *mount.Parent(), &rail = *carriage.Parent();
    return rail.GetComponentInChildren<PathDefinition>(kInactiveToo)->Points;
}

std::vector<float> WallTurretShootingMachine::GetReplacementParameters(DamageSource source) const {
    if (!DamageInfo::IsMovingTurret(source)) return {startAngle, angleLimits[0], angleLimits[1]};
    const Vec2 from = Rail().at(0)->LocalPosition(), to = Rail().at(1)->LocalPosition();
    return {startAngle, angleLimits[0], angleLimits[1], from.x, from.y, to.x, to.y};
}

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

void WallTurretShootingMachine::Reveal() {
    animator->SetTrigger("Show");
    invisibleObject->isHidden = false;
    Object().SetLocalRotation(Rotation(Object().LocalRotation().Degrees() + startAngle));
    if (soundReveal) soundReveal->Play();
}

void WallTurretShootingMachine::Patrol() {
    FirearmRotation(actualDemandedAngle, isAlarmed ? actualAlarmedRotationSpeed : actualRotationSpeed);
    const float angle = Object().LocalRotation().Signed();
    if (isFlippingAroundY && (std::abs(angle) > 90) != (std::abs(lastRotationAngle) > 90)) {
        const Vec3 scale = Object().LocalScale();
        Object().SetLocalScale({scale.x, -scale.y, scale.z});
    }
    if (Object().LocalRotation() == targetRotation)
        actualDemandedAngle = angleLimits[actualDemandedAngle == angleLimits[0] ? 1 : 0];
    lastRotationAngle = angle;
}

void WallTurretShootingMachine::StateInitial::Update() {
    const float distance = (machine.player->playerCenter->Position() - machine.Position()).Length();
    if (!isActivated && distance <= float(Random(machine.minShowPlayerDistance, machine.maxShowPlayerDistance)) &&
        machine.TimeInActiveState() * GameMaster::EnemiesGlobalDangerFactor > machine.reactionTimeFirst) {
        isActivated = true;
        machine.Reveal();
    }
    if (!machine.animator->IsIn("Idle")) return;
    machine.Shift(machine.seePlayer ? *machine.seeingState : *machine.notSeeingState);
    if (machine.damageCollider2D) machine.damageCollider2D->SetEnabled(true);
}

// Stepping out of its sight and in again doesn't make it fire more often.
void WallTurretShootingMachine::StateIdleNotSeeing::Update() {
    if (!machine.seePlayer) return machine.Patrol();
    const bool isRested = machine.TimeToFire() < machine.timeSinceLastShooting;
    machine.Watch(isRested ? machine.reactionTime : machine.TimeToFire());
}
COMPONENT(WallTurretShootingMachine)
