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

Vec2 RandomSpotBeside(Vec2 hero) {
    const bool isToTheRight = Random(0, 2) == 1; // it is 0 or 1
    const float distance = Random(kNearestToHero, kFarthestFromHero);
    return hero + Vec2{isToTheRight ? distance : -distance, 0};
}

RayHit GroundBelowSpot(Vec2 spot) {
    return Physics::Ray(spot, kDownward, kProbeLength, kGround);
}

bool HasRoomToStand(Vec2 spot) {
    const bool hasNoWallBeside = GameplayTools::CheckWallCollision(spot, kFromWalls); // returns true without a wall
    const bool isCeilingTooLow = bool(Physics::Ray(spot, {0, 1}, kStature, kWalls));
    return hasNoWallBeside && !isCeilingTooLow && GroundBelowSpot(spot);
}

bool HasSpikesOrDoor(Vec2 spot) {
    return bool(Physics::Ray(spot + kSpikeProbe, kDownward, kProbeLength, {"Player_Triggers"}));
}

// Looks for other enemies on both sides of the spot and below it.
bool HasEnemyNearby(Vec2 spot) {
    for (const Vec2 way : {Vec2{1, 0}, Vec2{-1, 0}, kDownward})
        if (Physics::Ray(spot + kEnemyProbe, way, kFromEnemies, {"Enemy"})) return true;
    return false;
}
}

// Adds teleporting to what its base can do.
void RunesShootingVampireStateMachine::Start() {
    ElderAlienStateMachine::Start();
    AddTwice<StateTeleporting>(*this);                // all machines list each state twice: see AddTwice
    World::FindInstance()->vampireRuneSpawnTimer = 0; // all share it, and none casts when one has just come
    Effects::Prepare(teleportHideParticleSystem, 1);
    if (const auto room = CurrentRoom()) room->vampiresOnLevel.emplace_back(this);
}

void RunesShootingVampireStateMachine::Destroyed() {
    if (const auto room = CurrentRoom())
        std::erase_if(room->vampiresOnLevel, [this](const auto& vampire) { return !vampire || &*vampire == this; });
}

// Decides how the vampire gets at a hero who is out of its claws' reach: by a rune, if it sees him and one is ready, or
// by teleporting to him.
void RunesShootingVampireStateMachine::Update() {
    ElderAlienStateMachine::Update();
    if (enemy->isDead || !player) return;
    actualTpTime += EnemyDelta(); // since the last teleport
    const bool isInView = PlayerInViewDistance();
    if (isInView) hasEverSeenPlayer = true;
    const bool isRuneReady = World::FindInstance()->vampireRuneSpawnTimer > kRuneCooldown;
    const bool isClose = IsHeroClose();
    canShoot = isInView && !isClose && isRuneReady; // lets its states cast a rune from the next frame on
    if (!isClose && !canShoot && WantsToTeleport()) TryToTeleport();
}

// Considers another random spot beside the hero in each frame, until one is free. Other vampires avoid the last one.
void RunesShootingVampireStateMachine::TryToTeleport() {
    toTeleportLocalization = RandomSpotBeside(player->Position());
    const bool canAppear = IsFree(toTeleportLocalization) && player->isOnGround;
    if (!canAppear) return;
    actualTpTime = 0;
    Shift<StateTeleporting>();
}

// The vampire wants to teleport from time to time, once it knows of a hero.
bool RunesShootingVampireStateMachine::WantsToTeleport() const {
    const bool isBusy = isTeleporting || isShooting;
    const bool knowsOfHero = hasEverSeenPlayer || enemy->getHealthPercentage() < 1; // or has been hit by one
    return !isBusy && knowsOfHero && actualTpTime >= timeBetweenTeleports && EnemyTimeInState() > kSettlesFor;
}

bool RunesShootingVampireStateMachine::IsFree(Vec2 spot) const {
    return HasRoomToStand(spot) && !HasSpikesOrDoor(spot) && !HasEnemyNearby(spot) && !IsClaimedByAnother(spot);
}

// Vampires don't appear where another one has appeared, or has thought of appearing, last.
bool RunesShootingVampireStateMachine::IsClaimedByAnother(Vec2 spot) const {
    const auto room = CurrentRoom();
    if (!room) return false;
    for (const auto& other : room->vampiresOnLevel) {
        if (!other || &*other == this) continue;
        const bool isNearItsSpot = (other->toTeleportLocalization - spot).Length() < kFromVampires;
        if (isNearItsSpot) return true;
    }
    return false;
}

// Asked by the states in each frame in which the vampire could strike. After a teleport it spares the hero for a while.
bool RunesShootingVampireStateMachine::PlayerInCloseRange() {
    const bool isHeroSpared = ignoreRangeInFirstMeleeAfterTp > 0;
    if (!isHeroSpared) return IsHeroClose();
    ignoreRangeInFirstMeleeAfterTp -= EnemyDelta();
    return false;
}

// Called by the animation in which the vampire casts. The rune is its trap, with beams that begin to spread at once.
void RunesShootingVampireStateMachine::ReceiveEvent(const std::string& eventName) {
    if (eventName != "Shoot" || !player) return;
    isShooting = false;
    const Rotation quarterTurnRight(-90); // the beams are drawn pointing up, but their angles count from the right
    const Ref<SceneObject> rune = PlaceTrap(quarterTurnRight); // just ahead of the hero
    const Ref<W03LaserExplosion> beams = rune->GetComponentInChildren<W03LaserExplosion>(kInactiveToo);
    beams->Object().SetActive(true);
    World::FindInstance()->vampireRuneSpawnTimer = 0; // no vampire casts before kRuneCooldown has passed again
}

void RunesShootingVampireStateMachine::StateTeleporting::OnEnter(State*) {
    machine.animator->SetTrigger("Teleport");
    machine.isTeleporting = true;
    poofParticleActive = false;
}

// The vampire vanishes in a puff, and then appears beside the hero. `poofParticleActive` is on once the puff was shown.
void RunesShootingVampireStateMachine::StateTeleporting::Update() {
    const Animator& figure = *machine.animator;
    const bool isVanishing = figure.IsIn("Teleport_In") && figure.StateTime() > kPuffsAt;
    if (isVanishing && !poofParticleActive) {
        poofParticleActive = true;
        Effects::Show(machine.teleportHideParticleSystem, machine.enemy->EffectPoint());
    }
    if (HasVanished()) AppearBesideHero();
}

// The vampire appears on the ground at the spot that TryToTeleport has chosen, and strikes after the hero's grace. If
// that ground has vanished since then, it appears where it was.
void RunesShootingVampireStateMachine::StateTeleporting::AppearBesideHero() {
    if (const RayHit ground = GroundBelowSpot(machine.toTeleportLocalization)) machine.SetPosition(ground.point);
    machine.ignoreRangeInFirstMeleeAfterTp = kGraceAfterTeleport;
    Shift<StateCloseAttack>();
}

// The vampire has vanished near the end of the animation "Teleport_In".
bool RunesShootingVampireStateMachine::StateTeleporting::HasVanished() const {
    const Animator& figure = *machine.animator;
    const bool isVanishing = figure.IsIn("Teleport_In");
    return isVanishing ? figure.StateTime() > kMovesAt : HasMissedVanishing();
}

// A slow frame, a stun or ice may skip the end of "Teleport_In". "Idle" alone tells nothing: it also comes before that.
bool RunesShootingVampireStateMachine::StateTeleporting::HasMissedVanishing() const {
    const bool isInNextAnimation = machine.animator->IsIn("Teleport_Out") || machine.animator->IsIn("Idle");
    const bool hasBegunToVanish = poofParticleActive;
    const bool isOverdue = machine.EnemyTimeInState() > kLongestTeleport;
    return isInNextAnimation && (hasBegunToVanish || isOverdue);
}
COMPONENT(RunesShootingVampireStateMachine)
