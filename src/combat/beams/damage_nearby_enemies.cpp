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
constexpr int kWallsNearer = 2; // units less than enemies
constexpr int kLinesToOneWall = 2;
constexpr float kMoreEachWorld = 0.4f; // of its damage, for each comic book before the one that the gun is from
}

void DamageNearbyEnemies::StartChain(const Ref<SceneObject>& link, DamageableObjectEnemy& enemy,
                                     const Ref<PlatformerCharacter2D>& hero, const DamageInfo& info) {
    const auto emitter = Effects::Show(link, enemy.BodyCenter())->GetComponent<DamageNearbyEnemies>();
    enemy.SetDamageNearbyEnemies(*emitter, hero, info);
    emitter->nextLink = link;
}

void DamageNearbyEnemies::PassOn(DamageableObjectEnemy& struck) const {
    if (nextLink) StartChain(nextLink, struck, sourcePlayer, damageInfo);
}

// Forgets all of its last use.
void DamageNearbyEnemies::Enabled() {
    sourcePlayer = nullptr;
    damageInfo = {};
    originalTargetEnemy = nullptr;
    nextLink = nullptr;
    nextJumpProbablity = authoredProbability;
    hasBegun = generated = false;
}

void DamageNearbyEnemies::Start() {
    Effects::Prepare(line, kLinesKept);
    Effects::Prepare(wallLine, kLinesKept);
}

void DamageNearbyEnemies::Update() {
    if (!std::exchange(hasBegun, true)) Begin();
    if (!generated) {
        FindCandidates();
        if (singleLighting) ChooseJump();
        for (const Ref<DamageableObjectEnemy>& enemy : candidates) AddLine(enemy);
    }
    if (wallLine && ssize(linesToWalls) < wallLinesMaxCount) AddWallLines();
}

// Begin cannot run in Enabled, because a gun sets its projectile's fields after activating it.
void DamageNearbyEnemies::Begin() {
    if (const Ref<Ammo> carrier = GetComponent<Ammo>()) {
        sourcePlayer = carrier->sourcePlayer;
        damageInfo = carrier->damageInfo;
    }
    sourcePlayer = OrFirstHero(sourcePlayer);
    originFirearm = GunInHand(*sourcePlayer);
    if (damageOnce) Effects::Show(additionalStartParticles, Position());
}

void DamageNearbyEnemies::FindCandidates() {
    candidates.clear();
    const int count = Physics::InCircle(Position(), float(range), CommonTools::EnemyAndBarrelLayerMask(), colliders);
    for (const Ref<Collider>& body : std::span(colliders).first(size_t(count))) {
        const Ref<DamageableObjectEnemy> enemy = body->GetComponent<DamageableObjectEnemy>();
        if (!enemy || enemy->isInvulnerable || (!damageOriginalTarget && enemy == originalTargetEnemy)) continue;
        if (!DamageLineToNearbyEnemy::Reaches(Position(), *enemy, float(range))) continue;
        if (!CommonTools::RaycastFromTo(Position(), body->Center(), kWalls)) candidates.push_back(enemy);
    }
}

void DamageNearbyEnemies::ChooseJump() {
    generated = true;
    const auto& reached = damageInfo.enemiesHitByThisAlready;
    if (!Rolls(nextJumpProbablity) || !reached) candidates.clear();
    std::erase_if(candidates, [&](const Ref<DamageableObjectEnemy>& enemy) {
        return std::count(reached->begin(), reached->end(), enemy) || CheckCollisionShieldRaycast(*enemy);
    });
    if (candidates.empty()) return;
    candidates = {
        std::ranges::min(candidates, {}, [&](const auto& enemy) { return CalculateDistanceToEnemy(*enemy); })};
}

bool DamageNearbyEnemies::CheckCollisionShieldRaycast(const DamageableObjectEnemy& enemy) const {
    const RayHit hit = CommonTools::RaycastFromTo(Position(), enemy.Position(), range, {"Shield", "Enemy"});
    return hit && hit.collider->Object().tag == "Armor";
}

float DamageNearbyEnemies::CalculateDistanceToEnemy(const DamageableObjectEnemy& enemy) const {
    return (enemy.Position() - Position()).Length();
}

template <class Line> Ref<Line> DamageNearbyEnemies::TakeLine(const Ref<SceneObject>& original, int reach) {
    const Ref<Line> taken = Effects::Show(original, Position())->GetComponent<Line>();
    taken->Object().SetParent(Object());
    taken->Object().SetLocalScale({1, 1, 1});
    taken->sourcePlayer = sourcePlayer;
    taken->range = float(reach);
    DamageLineToNearbyEnemy::ColorSprites(sourcePlayer, originFirearm, taken->colorableSprites, taken->particles);
    return taken;
}

void DamageNearbyEnemies::AddLine(const Ref<DamageableObjectEnemy>& enemy) {
    if (std::ranges::any_of(damageLineToNearbyEnemies, [&](const auto& bolt) { return bolt && bolt->enemy == enemy; }))
        return;
    const auto bolt = TakeLine<DamageLineToNearbyEnemy>(line, range);
    bolt->enemy = enemy;
    bolt->damageInfo = damageInfo;
    bolt->damage = LineDamage();
    bolt->damageOnce = damageOnce;
    bolt->RotateAndScaleToEnemy();
    damageLineToNearbyEnemies.push_back(bolt);
}

int DamageNearbyEnemies::LineDamage() const {
    const Ref<Firearm> gun = GunInHand(*sourcePlayer);
    const float full = (1 + kMoreEachWorld * float(gun ? gun->worldPickUpIndex : 0)) * float(damage);
    const auto& reached = damageInfo.enemiesHitByThisAlready;
    return int(singleLighting && reached ? ChainDamage(full, int(reached->size())) : full);
}

// All walls of a room are one outline, so it is their nearest point that counts, not that of the box around them.
void DamageNearbyEnemies::AddWallLines() {
    const int reach = range - kWallsNearer;
    const int count = Physics::InCircle(Position(), float(reach), LayerMask{"CollisionOneWay"} | kWalls, colliders);
    for (const Ref<Collider>& wall : std::span(colliders).first(size_t(count))) {
        const auto endsThere = [&](const Ref<LineToWall>& arc) { return arc && arc->targetCollider == wall; };
        if (std::ranges::count_if(linesToWalls, endsThere) >= kLinesToOneWall) continue;
        const auto arc = TakeLine<LineToWall>(wallLine, reach);
        arc->targetCollider = wall;
        arc->targetPoint = wall->NearestPoint(Position()) + Vec2{Random(-1.f, 1.f), Random(-1.f, 1.f)};
        arc->RotateAndScaleToPoint();
        linesToWalls.push_back(arc);
    }
}

void DamageNearbyEnemies::Disable() {
    auto endAll = [](auto& lines) {
        for (const auto& one : lines)
            if (one) one->ReturnToPool();
        lines.clear();
    };
    endAll(damageLineToNearbyEnemies);
    endAll(linesToWalls);
}
COMPONENT(DamageNearbyEnemies)
