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

bool HasRoomToStand(Vec2 spot) {
    const bool hasNoWallBeside = GameplayTools::CheckWallCollision(spot, kFromWalls);
    const bool isCeilingTooLow = bool(Physics::Ray(spot, {0, 1}, kStature, kWalls));
    return hasNoWallBeside && !isCeilingTooLow && GroundBelowSpot(spot);
}

bool HasSpikesOrDoor(Vec2 spot) {
    return bool(Physics::Ray(spot + kSpikeProbe, kDownward, kProbeLength, {"Player_Triggers"}));
}

bool HasEnemyNearby(Vec2 spot) {
    return std::ranges::any_of(std::array{Vec2{1, 0}, Vec2{-1, 0}, kDownward}, [&](Vec2 way) {
        return bool(Physics::Ray(spot + kEnemyProbe, way, kFromEnemies, {"Enemy"}));
    });
}
}

// All vampires share the timer of their runes. Each new one sets it back, so that none casts when one has just come.
void RunesShootingVampireStateMachine::Start() {
    ElderAlienStateMachine::Start();
    AddTwice<StateTeleporting>(*this); // twice, like all machines: see AddTwice
    World::FindInstance()->vampireRuneSpawnTimer = 0;
    Effects::Prepare(teleportHideParticleSystem, 1);
    if (const auto room = CurrentRoom()) room->vampiresOnLevel.emplace_back(this);
}

void RunesShootingVampireStateMachine::Destroyed() {
    if (const auto room = CurrentRoom())
        std::erase_if(room->vampiresOnLevel, [this](const auto& vampire) { return !vampire || &*vampire == this; });
}

// Decides what the vampire does about a hero who is out of its claws' reach: with `canShoot` its next attack is a rune,
// and until the next rune is ready it teleports to him.
void RunesShootingVampireStateMachine::Update() {
    ElderAlienStateMachine::Update();
    if (enemy->isDead || !player) return;
    actualTpTime += EnemyDelta();
    const bool isInView = PlayerInViewDistance();
    if (isInView) hasEverSeenPlayer = true;
    const bool isRuneReady = World::FindInstance()->vampireRuneSpawnTimer > kRuneCooldown;
    const bool isClose = IsHeroClose();
    canShoot = isInView && !isClose && isRuneReady;
    if (!isClose && WantsToTeleport()) TryToTeleport();
}

// Considers a random spot beside the hero. If it can't appear there, it considers another one in the next frame. Other
// vampires keep away from the spot that it has considered last.
void RunesShootingVampireStateMachine::TryToTeleport() {
    const float side = Random(0, 2) == 1 ? 1 : -1;
    const Vec2 spot = Vec2(player->Position()) + Vec2{side * Random(kNearestToHero, kFarthestFromHero), 0};
    toTeleportLocalization = spot;
    const bool canAppear = IsFree(spot) && player->isOnGround;
    if (!canAppear) return;
    actualTpTime = 0;
    Shift<StateTeleporting>();
}

// It does so from time to time, once it knows of a hero, but not while it can cast a rune instead.
bool RunesShootingVampireStateMachine::WantsToTeleport() const {
    const bool isBusy = isTeleporting || isShooting || canShoot;
    const bool knowsOfHero = hasEverSeenPlayer || enemy->getHealthPercentage() < 1; // or has been hit by one
    return !isBusy && knowsOfHero && actualTpTime >= timeBetweenTeleports && EnemyTimeInState() > kSettlesFor;
}

float RunesShootingVampireStateMachine::EnemyTimeInState() const {
    return TimeInActiveState() * GameMaster::EnemiesGlobalDangerFactor;
}

bool RunesShootingVampireStateMachine::IsFree(Vec2 spot) const {
    return HasRoomToStand(spot) && !HasSpikesOrDoor(spot) && !HasEnemyNearby(spot) && !IsClaimedByAnother(spot);
}

bool RunesShootingVampireStateMachine::IsClaimedByAnother(Vec2 spot) const {
    const auto room = CurrentRoom();
    return room && std::ranges::any_of(room->vampiresOnLevel, [&](const auto& other) {
               return other && &*other != this && (other->toTeleportLocalization - spot).Length() < kFromVampires;
           });
}

// The states ask this once in each frame in which the vampire might strike. After a teleport the hero has a moment of
// grace to escape, which only these frames use up. Whoever else wants to know asks IsHeroClose.
bool RunesShootingVampireStateMachine::PlayerInCloseRange() {
    const bool isGrace = ignoreRangeInFirstMeleeAfterTp > 0;
    if (isGrace) ignoreRangeInFirstMeleeAfterTp -= EnemyDelta();
    return !isGrace && IsHeroClose();
}

// The animation of its cast has come to the point at which the rune appears, and the beams below it begin to spread.
void RunesShootingVampireStateMachine::ReceiveEvent(const std::string& eventName) {
    if (eventName != "Shoot" || !player) return;
    isShooting = false;
    const Rotation upToRight(-90); // beams are drawn pointing up, and their angles count from the right
    const Ref<SceneObject> rune = PlaceTrap(upToRight);
    const Ref<W03LaserExplosion> beams = rune->GetComponentInChildren<W03LaserExplosion>(kInactiveToo);
    beams->Object().SetActive(true);
    World::FindInstance()->vampireRuneSpawnTimer = 0; // no vampire casts before kRuneCooldown has passed again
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

// The vampire has vanished near the end of the animation Teleport_In. That moment may be missed, in a slow frame or
// because a stun or ice cut the animation short. So any later animation will do, too.
bool RunesShootingVampireStateMachine::StateTeleporting::HasVanished() const {
    const Animator& figure = *machine.animator;
    if (figure.IsIn("Teleport_In")) return figure.StateTime() > kMovesAt;
    const bool isBeforeOrAfter = figure.IsIn("Teleport_Out") || figure.IsIn("Idle");
    const bool hasBegun = poofParticleActive; // else "Idle" may be the one before it
    const bool isOverdue = machine.EnemyTimeInState() > kLongestTeleport;
    return isBeforeOrAfter && (hasBegun || isOverdue);
}
COMPONENT(RunesShootingVampireStateMachine)
