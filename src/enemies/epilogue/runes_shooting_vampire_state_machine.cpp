#include "enemies/epilogue/runes_shooting_vampire_state_machine.h"

#include "combat/damageable_object_enemy.h"
#include "combat/gameplay_tools.h"
#include "common/current.h"
#include "common/layers.h"
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "common/parts/lifetimes.h"
#include "enemies/enemy_time.h"
#include "engine/animation/animator.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "hazards/traps/w03_laser_explosion.h"
#include "hero/platformer_character_2d.h"
#include "world/level.h"
#include "world/world.h"

namespace {
// Seconds of the enemies' clock.
constexpr float kRuneCooldown = 3;
constexpr float kSettlesFor = 0.6f;   // in a state, before it may teleport
constexpr float kLongestTeleport = 4; // for an animation that was cut short
constexpr float kGraceAfterTeleport = 0.3f;

constexpr float kPuffsAt = 0.1f, kMovesAt = 0.9f; // of the vanishing

// Units around the spot to which it teleports.
constexpr float kNearestToHero = 4.6f, kFarthestFromHero = 5.2f;
constexpr float kFromWalls = 2.7f, kFromEnemies = 4, kFromVampires = 2;
constexpr float kProbeLength = 3, kStature = 4;
constexpr Vec2 kSpikeProbe{0, 2}, kEnemyProbe{0, 3}, kDownward{0, -1};

RayHit GroundBelowSpot(Vec2 spot) {
    return Physics::Ray(spot, kDownward, kProbeLength, kGround);
}
}

void RunesShootingVampireStateMachine::Start() {
    ElderAlienStateMachine::Start();
    AddTwice<StateTeleporting>(*this);
    World::FindInstance()->vampireRuneSpawnTimer = 0;
    Effects::Prepare(teleportHideParticleSystem, 1);
    if (const auto room = CurrentRoom()) room->vampiresOnLevel.emplace_back(this);
}

void RunesShootingVampireStateMachine::Destroyed() {
    if (const auto room = CurrentRoom())
        std::erase_if(room->vampiresOnLevel, [this](const auto& vampire) { return !vampire || &*vampire == this; });
}

void RunesShootingVampireStateMachine::Update() {
    ElderAlienStateMachine::Update();
    if (enemy->isDead || !player) return;
    actualTpTime += EnemyDelta();
    const bool isClose = ElderAlienStateMachine::PlayerInCloseRange(), isInView = PlayerInViewDistance();
    canShoot = isInView && World::FindInstance()->vampireRuneSpawnTimer > kRuneCooldown && !isClose;
    hasEverSeenPlayer |= isInView;
    if (isClose || !WantsToTeleport()) return;

    const float side = Random(0, 2) == 1 ? 1 : -1;
    toTeleportLocalization = Vec2(player->Position()) + Vec2{side * Random(kNearestToHero, kFarthestFromHero), 0};
    if (!IsFree(toTeleportLocalization) || !player->isOnGround) return;
    actualTpTime = 0;
    Shift<StateTeleporting>();
}

bool RunesShootingVampireStateMachine::WantsToTeleport() const {
    if (isTeleporting || isShooting || canShoot || actualTpTime < timeBetweenTeleports) return false;
    return TimeInActiveState() * GameMaster::EnemiesGlobalDangerFactor > kSettlesFor &&
           (hasEverSeenPlayer || enemy->getHealthPercentage() < 1);
}

bool RunesShootingVampireStateMachine::IsFree(Vec2 spot) const {
    if (!GameplayTools::CheckWallCollision(spot, kFromWalls) || !GroundBelowSpot(spot)) return false;
    if (Physics::Ray(spot, {0, 1}, kStature, kWalls)) return false;
    if (Physics::Ray(spot + kSpikeProbe, kDownward, kProbeLength, {"Player_Triggers"})) return false;
    for (const Vec2 way : {Vec2{1, 0}, Vec2{-1, 0}, kDownward})
        if (Physics::Ray(spot + kEnemyProbe, way, kFromEnemies, {"Enemy"})) return false;
    return !IsClaimedByAnother(spot);
}

bool RunesShootingVampireStateMachine::IsClaimedByAnother(Vec2 spot) const {
    const auto room = CurrentRoom();
    return room && std::ranges::any_of(room->vampiresOnLevel, [&](const auto& other) {
               return other && &*other != this && (other->toTeleportLocalization - spot).Length() < kFromVampires;
           });
}

bool RunesShootingVampireStateMachine::PlayerInCloseRange() {
    if (ignoreRangeInFirstMeleeAfterTp <= 0) return ElderAlienStateMachine::PlayerInCloseRange();
    ignoreRangeInFirstMeleeAfterTp -= EnemyDelta();
    return false;
}

void RunesShootingVampireStateMachine::ReceiveEvent(const std::string& eventName) {
    if (eventName != "Shoot" || !player) return;
    isShooting = false;
    // Beams point up from their origin, so after this turn their angles count from the right.
    const Ref<SceneObject> rune = PlaceTrap(Rotation(-90));
    rune->GetComponentInChildren<W03LaserExplosion>(kInactiveToo)->Object().SetActive(true);
    World::FindInstance()->vampireRuneSpawnTimer = 0;
}

void RunesShootingVampireStateMachine::StateTeleporting::OnEnter(State*) {
    machine.animator->SetTrigger("Teleport");
    machine.isTeleporting = true;
    poofParticleActive = false;
}

void RunesShootingVampireStateMachine::StateTeleporting::Update() {
    const Animator& figure = *machine.animator;
    if (figure.IsIn("Teleport_In") && figure.StateTime() > kPuffsAt && !std::exchange(poofParticleActive, true))
        Effects::Show(machine.teleportHideParticleSystem, machine.enemy->EffectPoint());
    if (!HasVanished()) return;
    if (const RayHit ground = GroundBelowSpot(machine.toTeleportLocalization)) machine.SetPosition(ground.point);
    machine.ignoreRangeInFirstMeleeAfterTp = kGraceAfterTeleport;
    Shift<StateCloseAttack>();
}

bool RunesShootingVampireStateMachine::StateTeleporting::HasVanished() const {
    const Animator& figure = *machine.animator;
    if (figure.IsIn("Teleport_In")) return figure.StateTime() > kMovesAt;
    const bool isOverdue = machine.TimeInActiveState() * GameMaster::EnemiesGlobalDangerFactor > kLongestTeleport;
    return (figure.IsIn("Teleport_Out") || figure.IsIn("Idle")) && (poofParticleActive || isOverdue);
}
COMPONENT(RunesShootingVampireStateMachine)
