// The damage that an explosion deals, and its owner's rewards.
#include "combat/damage/traits.h"
#include "combat/damageable_object_enemy.h"
#include "combat/elements.h"
#include "combat/gameplay_tools.h"
#include "combat/projectiles/explosion.h"
#include "common/current.h"
#include "common/odds.h"
#include "coop/torvex_multiplayer.h"
#include "core/profile/game_data.h"
#include "engine/log.h"
#include "hazards/collectible.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

namespace {
constexpr float kHeroesShare = 0.25f; // of what an enemy would take in their place
constexpr float kMostByGrenade = 15;  // for a hero: as much as an ordinary enemy's hit, however strong it has grown
constexpr float kShareAtEdge = 0.2f;  // of the damage in the middle
constexpr float kPush = 100;          // units a second in the middle
constexpr float kLeastEnemyPush = 50, kMostHeroPush = 30;
constexpr size_t kMostColliders = 256; // in one blast

Vec2 MiddleOf(const Component& target) {
    const Ref<Collider> collider = target.GetComponentInChildren<Collider>();
    return collider ? collider->Center() : Vec2(target.Position());
}

bool IsWithin(const PlatformerCharacter2D& hero, Vec2 center, float radius) {
    for (const Ref<SceneObject>& point :
         {Ref<SceneObject>(hero.Object()), hero.playerCenter, hero.playerTop, hero.playerBottom})
        if (point && (Vec2(point->Position()) - center).Length() <= radius) return true;
    return false;
}
}

float BlastCloseness(float distance, float radius) {
    return radius > 0 ? std::clamp(1 - distance / radius, 0.f, 1.f) : 0;
}

float BlastShare(float closeness) {
    return std::min(1.f, 1 - (1 - closeness) * (1 - closeness) + kShareAtEdge);
}

// Bullet items add their element to a gun's blasts; a potion leaves only its own.
void Explosion::TakeElementsFromItems() {
    if (!IsHeros() || damageInfo.weaponType == WeaponType::Grenade || damageInfo.type == DamageType::Stomp) return;
    incendiary |= Item(Modifier::IgniteBullet) > 0;
    freezing |= Item(Modifier::FreezingBullet) > 0;
    poisoning |= Item(Modifier::PoisonBullet) > 0;
    if (!DamageInfo::IsElementalAvaiableOnWeaponType(damageInfo.weaponType)) return;
    for (const auto& [potion, element] : kElementPotions) {
        if (Item(potion) <= 0) continue;
        freezing = element == kIce;
        incendiary = element == kFire;
        poisoning = element == kPoison;
    }
}

void Explosion::ExplosionEffect() {
    FindTargets();
    for (const Ref<Component>& target : hitObjects) {
        if (!target) continue;
        if (const Ref<PlatformerCharacter2D> hero = As<PlatformerCharacter2D>(target.Get())) {
            if (!IsShielded(*hero, hero->playerCenter->Position())) Hurt(*hero);
            continue;
        }
        // One blast may set off another, which gets to the next enemy first.
        const Ref<DamageableObjectEnemy> enemy = As<DamageableObjectEnemy>(target.Get());
        if (enemy->isDead || IsShielded(*enemy, MiddleOf(*enemy))) continue;
        if (sourcePlatformerCharacter2D) ApplyElements(*enemy);
        Hurt(enemy);
    }
}

void Explosion::FindTargets() {
    hitObjects.clear();
    auto add = [&](const Ref<Component>& target) {
        if (!std::ranges::count(hitObjects, target)) hitObjects.push_back(target);
    };
    std::array<Ref<Collider>, kMostColliders> found;
    const int count = Physics::InCircle(Position(), Reach(), collisionLayerMask, found);
    for (const Ref<Collider>& collider : std::span(found).first(size_t(count))) {
        if (IsCover(collider->Object())) ReportCoverHit(collider->Object());
        if (const auto enemy = collider->GetComponentInParent<DamageableObjectEnemy>(); enemy && !enemy->isDead)
            add(enemy);
        // Items make a blast wider for enemies only.
        const Ref<PlatformerCharacter2D> hero = collider->GetComponent<PlatformerCharacter2D>();
        if (hero && !hero->isDead && (hero->hasBeenDirectlyHitWithExplosive || IsWithin(*hero, Position(), radius)))
            add(hero);
    }
}

// The first and the last unit of the way don't count: both may be lying on the same floor.
bool Explosion::IsShielded(const Component& target, Vec2 aim) const {
    const Vec2 center = Position(), step = (aim - center).Unit();
    if (ignoreWalls || (Vec2(target.Position()) - center).Length() < alwaysEffectiveRadius * radius) return false;
    if ((aim - center).Length() <= 2) return false;
    const RayHit wall = CommonTools::RaycastFromTo(center + step, aim - step, kWalls);
    return wall && !wall.collider->Object().IsBelow(target.Object()); // a wall that breaks doesn't shield itself
}

// Rockets and launched grenades need luck or a potion for it; every other blast always gives what it carries.
void Explosion::ApplyElements(DamageableObjectEnemy& enemy) const {
    const float bonus = 1 + Item(Modifier::ElementalBonus) / 100;
    auto takes = [&](float chance, Modifier potion) {
        return !DamageInfo::IsPlayerExplosiveWeapon(damageInfo.weaponType) || Rolls(chance) || Item(potion) > 0;
    };
    const bool burns = incendiary && takes(Item(Modifier::IgniteBullet) * bonus, Modifier::IgnitePotion);
    const bool freezes = freezing && takes(Item(Modifier::FreezingBullet) / 10, Modifier::FreezingPotion);
    if (burns) enemy.Ignite(burningDamage, burningDuration, damageInfo);
    if (freezes) enemy.SetIsFrozen(true, freezingDuration);
    if (poisoning && takes(Item(Modifier::PoisonBullet) * bonus, Modifier::PoisonPotion))
        enemy.Poison(poisonDamage, poisonDuration, damageInfo);
    if (burns || freezes) enemy.RecalculateElementalTimers(sourcePlatformerCharacter2D);
}

// A hero's items do nothing for the blasts of enemies.
float Explosion::DamageAt(float closeness) const {
    return float(sourcePlatformerCharacter2D ? GetDamage() : damage) * BlastShare(closeness);
}

void Explosion::Hurt(const Ref<DamageableObjectEnemy>& enemy) const {
    const bool isDirect = enemy == directlyHitEnemy;
    const Vec2 way = MiddleOf(*enemy) - Vec2(Position());
    const float closeness = isDirect ? 1 : BlastCloseness(way.Length(), radius);
    const float harm = DamageAt(closeness) * (isDirect && doubleDamage ? 2.f : 1.f);
    if (harm >= float(enemy->Health) && !enemy->isInvulnerable) { // its death shows the element
        enemy->isBurning |= incendiary && !enemy->isImmuneToFire;
        enemy->isFrozen |= freezing && !enemy->isImmuneToCold;
        enemy->isPoisoned |= poisoning && !enemy->isImmuneToPoison;
    }
    DamageInfo info = damageInfo;
    if (closeness == 1 && isCritical)
        info = {.source = info.source, .type = info.type, .weaponType = info.weaponType, .isCritical = true};
    const Vec3 place = closeness == 1 ? Position() : enemy->EffectPoint();
    enemy->Hit(int(harm), way.Unit() * (closeness * kPush + kLeastEnemyPush), info, place, sourcePlatformerCharacter2D,
               0);
}

// A hero is also hurt by its own explosions, but not by a prop that it can't have seen yet as it came in.
void Explosion::Hurt(PlatformerCharacter2D& hero) const {
    const bool isDirect = std::exchange(hero.hasBeenDirectlyHitWithExplosive, false);
    const Ref<World> world = World::FindInstance();
    if (DamageInfo::IsPassiveObject(damageInfo.source) && world && !world->CanEnemiesAttack()) return;
    const float closeness = isDirect ? 1 : BlastCloseness((MiddleOf(hero) - Vec2(Position())).Length(), radius);
    const Vec2 push = Vec2(hero.Position() - Position()).Unit() * std::min(closeness * kPush, kMostHeroPush);
    float harm = DamageAt(closeness) * kHeroesShare;
    if (damageInfo.weaponType == WeaponType::Grenade) harm = std::min(harm, kMostByGrenade * BlastShare(closeness));
    hero.DamagePlayer(int(harm), push, damageInfo);
}

void Explosion::CountKills() {
    killedEnemies = 0;
    Ref<DamageableObjectEnemy> first;
    for (const Ref<Component>& target : hitObjects) {
        const Ref<DamageableObjectEnemy> enemy = target ? As<DamageableObjectEnemy>(target.Get()) : nullptr;
        if (!enemy || enemy->isSpawn) continue;
        if (!first) first = enemy;
        if (enemy->isDead) ++killedEnemies;
    }
    if (lifedrain && first) DrainLife(*first);
    if (killedEnemies == 0) return;
    if (enemyUponDeathExplosion) ++killedEnemies;
    if (killedEnemies > 1) RewardMultiKill();
    if (damageInfo.weaponType == WeaponType::Grenade)
        HeroStats::IncrementStat(StatsNames::KillsWithGrenades, killedEnemies);
}

// Each explosion drops one health bubble, whether it kills or not. The bubble flies to the hero.
void Explosion::DrainLife(const DamageableObjectEnemy& enemy) const {
    const Ref<SpawnCollectiblesOnDestroy> drops = enemy.GetComponent<SpawnCollectiblesOnDestroy>();
    if (!drops || !drops->healthCollectible || IsSketchRoom() || TorvexMultiplayer::IsClient()) return;
    const Ref<Collectible> drop = drops->InstantiateCollectible(drops->healthCollectible);
    drop->extraLifeTime += Item(Modifier::HealerExtendedLifeTime);
    drop->autoCollection = true;
    drop->overwrittenAutoCollectingPlayer = sourcePlatformerCharacter2D;
}

void Explosion::RewardMultiKill() const {
    const Ref<PlatformerCharacter2D>& hero = sourcePlatformerCharacter2D;
    Log("Multi kill = ", killedEnemies);
    GameplayTools::CountMultiKill(killedEnemies, hero);
    if (DamageInfo::IsPlayerExplosiveWeapon(damageInfo.weaponType))
        GameData::FindInstance()->MeetAchievement(GameData::AchievementName::MultiKillMaster, killedEnemies);
    if (HasTrait(damageInfo.source, Trait::Barrel))
        GameData::FindInstance()->MeetAchievement(GameData::AchievementName::BarrelMultiKill, killedEnemies);
    if (!hero) return;
    const int health =
        damageInfo.weaponType == WeaponType::Grenade ? int(Item(Modifier::GranadeMultiKillInstantHealth)) : 0;
    for (size_t i = 0; i < size_t(killedEnemies); ++i) {
        if (i < hitObjects.size() && hitObjects[i])
            GameplayTools::MultiKillSpawnCollectibles(hitObjects[i]->GetComponent<SpawnCollectiblesOnDestroy>(),
                                                      killedEnemies, damageInfo, hero);
        if (health > 0) SessionData::FindInstance()->AddHP(hero, health, true);
    }
}
