#include "combat/beams/damage_nearby_enemies.h"

#include "combat/beams/lightning_lines.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/ammo.h"
#include "common/current.h"
#include "common/geometry.h"
#include "common/odds.h"
#include "common/parts/effects.h"
#include "core/run/session_data.h"
#include "engine/random.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr int kLinesKept = 5;
constexpr int kLessToWalls = 2; // units by which lightning reaches less far to walls than to enemies
constexpr int kLinesToOneWall = 2;
constexpr float kMoreEachWorld = 0.4f; // of its damage, for each comic book before the one that the gun is from

int CountBoltsTo(const Ref<Collider>& wall, const std::vector<Ref<LineToWall>>& bolts) {
    return int(std::ranges::count_if(
        bolts, [&](const Ref<LineToWall>& bolt) { return bolt && bolt->targetCollider == wall; }));
}

template <class Line> void ReturnAllToPool(std::vector<Ref<Line>>& lines) {
    for (const Ref<Line>& line : lines)
        if (line) line->ReturnToPool();
    lines.clear();
}
}

// Lets lightning start from an enemy. Each enemy that it strikes becomes the start of the next `link`.
void DamageNearbyEnemies::StartChain(const Ref<SceneObject>& link, DamageableObjectEnemy& enemy,
                                     const Ref<PlatformerCharacter2D>& hero, const DamageInfo& info) {
    const Ref<SceneObject> start = Effects::Show(link, enemy.BodyCenter());
    const Ref<DamageNearbyEnemies> lightning = start->GetComponent<DamageNearbyEnemies>();
    enemy.SetDamageNearbyEnemies(*lightning, hero, info);
    lightning->nextLink = link;
}

// Continues the chain from an enemy that a bolt has struck.
void DamageNearbyEnemies::PassOn(DamageableObjectEnemy& struck) const {
    if (nextLink) StartChain(nextLink, struck, sourcePlayer, damageInfo);
}

// The lightning is taken from the pool, and forgets all of its last use. Its bolts have gone with that, in Disable.
void DamageNearbyEnemies::Enabled() {
    sourcePlayer = nullptr;
    damageInfo = {};
    originalTargetEnemy = nullptr;
    nextLink = nullptr;
    nextJumpProbablity = authoredProbability; // which a chain lowers
    hasBegun = false;
    generated = false;
}

void DamageNearbyEnemies::Start() {
    Effects::Prepare(line, kLinesKept);
    Effects::Prepare(wallLine, kLinesKept);
}

// Lets lightning strike the enemies around, and flicker over the walls.
void DamageNearbyEnemies::Update() {
    if (!hasBegun) {
        hasBegun = true;
        FindOwner();
        if (damageOnce) Effects::Show(additionalStartParticles, Position());
    }
    const bool hasChainEnded = generated; // other lightning goes on reaching for enemies
    if (!hasChainEnded) ReachForEnemies();
    if (wallLine && ssize(linesToWalls) < wallLinesMaxCount) AddBoltsToWalls();
}

// A chain of lightning jumps from here once, to one enemy. Other lightning reaches for every enemy who comes near.
void DamageNearbyEnemies::ReachForEnemies() {
    FindCandidates();
    if (IsChain())
        JumpOnce();
    else
        for (const Ref<DamageableObjectEnemy>& enemy : candidates) AddBoltTo(enemy); // unless he has one already
}

// Lets a chain strike its next enemy, or end here. It has only this one try, which `generated` notes.
void DamageNearbyEnemies::JumpOnce() {
    generated = true;
    const Ref<DamageableObjectEnemy> next = ChooseNextOfChain();
    if (next) AddBoltTo(next);
}

// Learns whose lightning it is. In Enabled that isn't known yet: a gun writes it on its projectile afterwards.
void DamageNearbyEnemies::FindOwner() {
    if (const Ref<Ammo> carrier = GetComponent<Ammo>()) {
        sourcePlayer = carrier->sourcePlayer;
        damageInfo = carrier->damageInfo;
    }
    sourcePlayer = OrFirstHero(sourcePlayer);
    originFirearm = GunInHand(*sourcePlayer);
}

// Lists the enemies that the lightning can reach: near enough, and not behind a wall.
void DamageNearbyEnemies::FindCandidates() {
    candidates.clear();
    const int count = Physics::InCircle(Position(), float(range), CommonTools::EnemyAndBarrelLayerMask(), colliders);
    for (const Ref<Collider>& body : std::span(colliders).first(size_t(count))) {
        const Ref<DamageableObjectEnemy> enemy = body->GetComponent<DamageableObjectEnemy>();
        if (!enemy || enemy->isInvulnerable) continue;
        const bool isSpared = enemy == originalTargetEnemy && !damageOriginalTarget;
        const bool isInReach = DamageLineToNearbyEnemy::Reaches(Position(), *enemy, float(range));
        if (isSpared || !isInReach) continue;
        const bool isBehindWall = bool(CommonTools::RaycastFromTo(Position(), body->Center(), kWalls));
        if (!isBehindWall) candidates.push_back(enemy);
    }
}

// Returns the nearest candidate to whom the chain can jump, or nobody if there is none or it ends here by chance.
Ref<DamageableObjectEnemy> DamageNearbyEnemies::ChooseNextOfChain() {
    const bool goesOn = Rolls(nextJumpProbablity);
    const bool hasComeByChain = bool(damageInfo.enemiesHitByThisAlready); // a chain lists whom it has struck
    if (!goesOn || !hasComeByChain) return nullptr;
    std::erase_if(candidates, [this](const Ref<DamageableObjectEnemy>& enemy) { return !CanJumpTo(enemy); });
    if (candidates.empty()) return nullptr;
    return std::ranges::min(candidates, {}, [this](const auto& enemy) { return CalculateDistanceToEnemy(*enemy); });
}

// A chain strikes nobody twice, and nobody behind armour.
bool DamageNearbyEnemies::CanJumpTo(const Ref<DamageableObjectEnemy>& enemy) const {
    const bool wasStruck = std::ranges::count(*damageInfo.enemiesHitByThisAlready, enemy) > 0;
    const bool isBehindArmor = CheckCollisionShieldRaycast(*enemy);
    return !wasStruck && !isBehindArmor;
}

// Returns true when armour is in the way to the enemy.
bool DamageNearbyEnemies::CheckCollisionShieldRaycast(const DamageableObjectEnemy& enemy) const {
    const RayHit hit = CommonTools::RaycastFromTo(Position(), enemy.Position(), range, {"Shield", "Enemy"});
    return hit && hit.collider->Object().tag == "Armor";
}

float DamageNearbyEnemies::CalculateDistanceToEnemy(const DamageableObjectEnemy& enemy) const {
    return (enemy.Position() - Position()).Length();
}

// Takes a bolt from the pool for this lightning, in its hero's colours. It ends when its target is beyond `reach`.
template <class Bolt> Ref<Bolt> DamageNearbyEnemies::TakeBolt(const Ref<SceneObject>& original, int reach) {
    const Ref<Bolt> bolt = Effects::Show(original, Position())->GetComponent<Bolt>();
    bolt->Object().SetParent(Object());
    bolt->Object().SetLocalScale({1, 1, 1});
    bolt->sourcePlayer = sourcePlayer;
    bolt->range = float(reach);
    DamageLineToNearbyEnemy::ColorSprites(sourcePlayer, originFirearm, bolt->colorableSprites, bolt->particles);
    return bolt;
}

// Each enemy gets one bolt.
void DamageNearbyEnemies::AddBoltTo(const Ref<DamageableObjectEnemy>& enemy) {
    for (const Ref<DamageLineToNearbyEnemy>& bolt : damageLineToNearbyEnemies)
        if (bolt && bolt->enemy == enemy) return;
    const auto bolt = TakeBolt<DamageLineToNearbyEnemy>(line, range);
    bolt->enemy = enemy;
    bolt->damageInfo = damageInfo;
    bolt->damage = DamageOfBolt();
    bolt->damageOnce = damageOnce;
    bolt->RotateAndScaleToEnemy();
    damageLineToNearbyEnemies.push_back(bolt);
}

// A bolt does more damage if the hero's gun is from a later book, and less with each enemy that its chain has reached.
int DamageNearbyEnemies::DamageOfBolt() const {
    const Ref<Firearm> gun = GunInHand(*sourcePlayer);
    const int bookOfGun = gun ? gun->worldPickUpIndex : 0;
    const float fullDamage = (1 + kMoreEachWorld * float(bookOfGun)) * float(damage);
    const auto& reached = damageInfo.enemiesHitByThisAlready;
    const bool hasJumped = IsChain() && reached;
    return int(hasJumped ? ChainDamage(fullDamage, int(reached->size())) : fullDamage);
}

// Lets harmless bolts flicker over the walls and platforms around: one more over each, until it has enough.
void DamageNearbyEnemies::AddBoltsToWalls() {
    const int reach = range - kLessToWalls;
    const int count = Physics::InCircle(Position(), float(reach), LayerMask{"CollisionOneWay"} | kWalls, colliders);
    for (const Ref<Collider>& wall : std::span(colliders).first(size_t(count)))
        if (CountBoltsTo(wall, linesToWalls) < kLinesToOneWall) AddBoltToWall(wall, reach);
}

// All walls of a room are one outline, so the bolt goes to the nearest point of that, or beside it.
void DamageNearbyEnemies::AddBoltToWall(const Ref<Collider>& wall, int reach) {
    const auto bolt = TakeBolt<LineToWall>(wallLine, reach);
    bolt->targetCollider = wall;
    bolt->targetPoint = wall->NearestPoint(Position()) + Vec2{Random(-1.f, 1.f), Random(-1.f, 1.f)};
    bolt->RotateAndScaleToPoint();
    linesToWalls.push_back(bolt);
}

void DamageNearbyEnemies::Disable() {
    ReturnAllToPool(damageLineToNearbyEnemies);
    ReturnAllToPool(linesToWalls);
}
COMPONENT(DamageNearbyEnemies)
