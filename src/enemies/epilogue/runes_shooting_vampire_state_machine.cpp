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
    AddTwice<StateTeleporting>(*this);                // twice, as in all machines: friends' devices count like that
    World::FindInstance()->vampireRuneSpawnTimer = 0; // all vampires share it, so none casts when another has just come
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
    const bool isInView = PlayerInViewDistance();
    const bool isClose = ElderAlienStateMachine::PlayerInCloseRange(); // its own would use up the grace of a teleport
    const bool isRuneReady = World::FindInstance()->vampireRuneSpawnTimer > kRuneCooldown;
    if (isInView) hasEverSeenPlayer = true;
    canShoot = isInView && !isClose && isRuneReady;
    if (!isClose && WantsToTeleport()) TryToTeleport();
}

// Considers a random spot beside the hero. If it can't appear there, it considers another one in the next frame. Others
// read the spot from `toTeleportLocalization`, and keep away from it.
void RunesShootingVampireStateMachine::TryToTeleport() {
    const float side = Random(0, 2) == 1 ? 1 : -1;
    const Vec2 spot = Vec2(player->Position()) + Vec2{side * Random(kNearestToHero, kFarthestFromHero), 0};
    toTeleportLocalization = spot;
    const bool canAppear = IsFree(spot) && player->isOnGround;
    if (!canAppear) return;
    actualTpTime = 0;
    Shift<StateTeleporting>();
}

bool RunesShootingVampireStateMachine::WantsToTeleport() const {
    if (isTeleporting || isShooting || canShoot || actualTpTime < timeBetweenTeleports) return false;
    return TimeInActiveState() * GameMaster::EnemiesGlobalDangerFactor > kSettlesFor &&
           (hasEverSeenPlayer || enemy->getHealthPercentage() < 1);
}

// The vampire needs ground to stand on and room on all sides, away from spikes, enemies and other vampires.
bool RunesShootingVampireStateMachine::IsFree(Vec2 spot) const {
    const bool hasNoWallBeside = GameplayTools::CheckWallCollision(spot, kFromWalls);
    if (!hasNoWallBeside || !GroundBelowSpot(spot)) return false;
    const bool isCeilingTooLow = bool(Physics::Ray(spot, {0, 1}, kStature, kWalls));
    const bool hasSpikes = bool(Physics::Ray(spot + kSpikeProbe, kDownward, kProbeLength, {"Player_Triggers"}));
    if (isCeilingTooLow || hasSpikes) return false;
    for (const Vec2 way : {Vec2{1, 0}, Vec2{-1, 0}, kDownward}) {
        const bool hasEnemy = bool(Physics::Ray(spot + kEnemyProbe, way, kFromEnemies, {"Enemy"}));
        if (hasEnemy) return false;
    }
    return !IsClaimedByAnother(spot);
}

bool RunesShootingVampireStateMachine::IsClaimedByAnother(Vec2 spot) const {
    const auto room = CurrentRoom();
    return room && std::ranges::any_of(room->vampiresOnLevel, [&](const auto& other) {
               return other && &*other != this && (other->toTeleportLocalization - spot).Length() < kFromVampires;
           });
}

// The states ask this once in each frame in which the vampire might strike. Only these frames use up the grace that the
// hero has after a teleport, so that he always gets a moment to escape.
bool RunesShootingVampireStateMachine::PlayerInCloseRange() {
    const bool isGrace = ignoreRangeInFirstMeleeAfterTp > 0;
    if (isGrace) ignoreRangeInFirstMeleeAfterTp -= EnemyDelta();
    return !isGrace && ElderAlienStateMachine::PlayerInCloseRange();
}

// The animation of its cast has come to the point at which the rune appears.
void RunesShootingVampireStateMachine::ReceiveEvent(const std::string& eventName) {
    if (eventName != "Shoot" || !player) return;
    isShooting = false;
    const Rotation toTheRight(-90); // beams point up from their origin, and their angles count from the right
    const Ref<SceneObject> rune = PlaceTrap(toTheRight);
    rune->GetComponentInChildren<W03LaserExplosion>(kInactiveToo)->Object().SetActive(true);
    World::FindInstance()->vampireRuneSpawnTimer = 0; // no vampire of the room casts until it has run again
}

void RunesShootingVampireStateMachine::StateTeleporting::OnEnter(State*) {
    machine.animator->SetTrigger("Teleport");
    machine.isTeleporting = true;
    poofParticleActive = false;
}

void RunesShootingVampireStateMachine::StateTeleporting::Update() {
    const Animator& figure = *machine.animator;
    const bool isVanishing = figure.IsIn("Teleport_In") && figure.StateTime() > kPuffsAt;
    if (isVanishing && !poofParticleActive) {
        poofParticleActive = true;
        Effects::Show(machine.teleportHideParticleSystem, machine.enemy->EffectPoint());
    }
    if (HasVanished()) AppearBesideHero();
}

void RunesShootingVampireStateMachine::StateTeleporting::AppearBesideHero() {
    if (const RayHit ground = GroundBelowSpot(machine.toTeleportLocalization)) machine.SetPosition(ground.point);
    machine.ignoreRangeInFirstMeleeAfterTp = kGraceAfterTeleport;
    Shift<StateCloseAttack>();
}

// The vampire moves near the end of Teleport_In. A slow frame may miss that end, and a stun or ice may cut the
// animation short, so any later state will do.
bool RunesShootingVampireStateMachine::StateTeleporting::HasVanished() const {
    const Animator& figure = *machine.animator;
    if (figure.IsIn("Teleport_In")) return figure.StateTime() > kMovesAt;
    const bool hasBegunToVanish = poofParticleActive;
    const bool isOverdue = machine.TimeInActiveState() * GameMaster::EnemiesGlobalDangerFactor > kLongestTeleport;
    const bool isInLaterState = figure.IsIn("Teleport_Out") || figure.IsIn("Idle");
    return isInLaterState && (hasBegunToVanish || isOverdue);
}
COMPONENT(RunesShootingVampireStateMachine)
