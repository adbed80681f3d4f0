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

// A hero is in a blast when his head, his middle or his feet are.
bool IsWithin(const PlatformerCharacter2D& hero, Vec2 center, float radius) {
    for (const Ref<SceneObject>& point :
         {Ref<SceneObject>(hero.Object()), hero.playerCenter, hero.playerTop, hero.playerBottom})
        if (point && (Vec2(point->Position()) - center).Length() <= radius) return true;
    return false;
}

void AddOnce(std::vector<Ref<Component>>& targets, const Ref<Component>& target) {
    const bool isNew = std::ranges::count(targets, target) == 0;
    if (isNew) targets.push_back(target);
}

// Barrels and other props explode without a warning. Heroes who have just come in can't have seen them yet.
bool IsUnseenProp(DamageSource kind) {
    const Ref<World> world = World::FindInstance();
    const bool haveJustComeIn = world && !world->CanEnemiesAttack();
    return haveJustComeIn && DamageInfo::IsPassiveObject(kind);
}

// Returns the hit as a critical one, which carries no element.
DamageInfo AsCritical(const DamageInfo& hit) {
    return {.source = hit.source, .type = hit.type, .weaponType = hit.weaponType, .isCritical = true};
}

// Returns the enemies among the targets for whom there may be rewards, which are all but summoned ones.
std::vector<Ref<DamageableObjectEnemy>> EnemiesThatCount(const std::vector<Ref<Component>>& targets) {
    std::vector<Ref<DamageableObjectEnemy>> enemies;
    for (const Ref<Component>& target : targets) {
        const Ref<DamageableObjectEnemy> enemy = target ? As<DamageableObjectEnemy>(target.Get()) : nullptr;
        if (enemy && !enemy->isSpawn) enemies.push_back(enemy);
    }
    return enemies;
}

// Whom a blast kills, falls apart burning, frozen or poisoned. For that he needs the marks before he is hit.
void MarkIfDeadly(float harm, DamageableObjectEnemy& enemy, const Explosion& blast) {
    const bool isDeadly = harm >= float(enemy.Health) && !enemy.isInvulnerable;
    if (!isDeadly) return;
    if (blast.incendiary && !enemy.isImmuneToFire) enemy.isBurning = true;
    if (blast.freezing && !enemy.isImmuneToCold) enemy.isFrozen = true;
    if (blast.poisoning && !enemy.isImmuneToPoison) enemy.isPoisoned = true;
}
}

// Returns 1 in the middle of a blast, falling to 0 at its edge and beyond.
float BlastCloseness(float distance, float radius) {
    return radius > 0 ? std::clamp(1 - distance / radius, 0.f, 1.f) : 0;
}

// Returns the part of its damage that a blast does at some closeness, which is 1 in the middle and 0 at the edge.
float BlastShare(float closeness) {
    const float away = 1 - closeness;
    return std::min(1.f, 1 - away * away + kShareAtEdge);
}

// Items that give bullets an element add it to the blasts of the hero's guns, too.
void Explosion::TakeElementsFromItems() {
    const bool isByGrenade = damageInfo.weaponType == WeaponType::Grenade;
    if (!IsHeros() || isByGrenade) return;
    if (Item(Modifier::IgniteBullet) > 0) incendiary = true;
    if (Item(Modifier::FreezingBullet) > 0) freezing = true;
    if (Item(Modifier::PoisonBullet) > 0) poisoning = true;

    const bool takesPotions = DamageInfo::IsElementalAvaiableOnWeaponType(damageInfo.weaponType);
    if (takesPotions) TakeElementOfPotion();
}

// A potion that works leaves the blast only its own element. Of several the last one in the list counts.
void Explosion::TakeElementOfPotion() {
    for (const auto& [potion, element] : kElementPotions) {
        const bool isWorking = Item(potion) > 0;
        if (!isWorking) continue;
        freezing = element == kIce;
        incendiary = element == kFire;
        poisoning = element == kPoison;
    }
}

// Hurts all enemies and heroes whom the blast reaches. What is seen of it comes from ShowBlast.
void Explosion::ExplosionEffect() {
    FindTargets();
    for (const Ref<Component>& target : hitObjects) {
        if (!target) continue; // it has gone with an earlier one
        const Ref<PlatformerCharacter2D> hero = As<PlatformerCharacter2D>(target.Get());
        const Ref<DamageableObjectEnemy> enemy = As<DamageableObjectEnemy>(target.Get());
        if (hero) HurtIfReached(*hero);
        if (enemy) HurtIfReached(enemy);
    }
}

void Explosion::HurtIfReached(PlatformerCharacter2D& hero) const {
    if (!IsShielded(hero, hero.playerCenter->Position())) Hurt(hero);
}

void Explosion::HurtIfReached(const Ref<DamageableObjectEnemy>& enemy) const {
    if (enemy->isDead) return; // one blast may set off another, which gets to the next enemy first
    if (IsShielded(*enemy, MiddleOf(*enemy))) return;
    if (sourcePlatformerCharacter2D) ApplyElements(*enemy);
    Hurt(enemy);
}

// Lists the enemies and heroes in reach in `hitObjects`, whether or not a wall shields them.
void Explosion::FindTargets() {
    hitObjects.clear();
    std::array<Ref<Collider>, kMostColliders> found;
    const int count = Physics::InCircle(Position(), Reach(), collisionLayerMask, found);
    for (const Ref<Collider>& collider : std::span(found).first(size_t(count))) {
        if (IsCover(collider->Object())) ReportCoverHit(collider->Object()); // its enemy hears of it, but takes no harm
        AddTarget(*collider);
    }
}

// Lists the enemy or hero to whom a collider belongs. A hero has to be nearer: items widen a blast only for enemies.
void Explosion::AddTarget(const Collider& body) {
    const Ref<DamageableObjectEnemy> enemy = body.GetComponentInParent<DamageableObjectEnemy>();
    if (enemy && !enemy->isDead) AddOnce(hitObjects, enemy);
    const Ref<PlatformerCharacter2D> hero = body.GetComponent<PlatformerCharacter2D>();
    if (hero && !hero->isDead && Reaches(*hero)) AddOnce(hitObjects, hero);
}

// Whom the projectile itself has hit is reached in any case.
bool Explosion::Reaches(const PlatformerCharacter2D& hero) const {
    return hero.hasBeenDirectlyHitWithExplosive || IsWithin(hero, Position(), radius);
}

// Returns true when a wall stands between the blast and `aim`, the target's middle. It shields nobody who is very near.
bool Explosion::IsShielded(const Component& target, Vec2 aim) const {
    const Vec2 center = Position();
    const float distance = (Vec2(target.Position()) - center).Length();
    const bool isVeryNear = distance < alwaysEffectiveRadius * radius;
    if (ignoreWalls || isVeryNear) return false;

    // The first and the last unit of the way don't count: both may be lying on the same floor.
    const Vec2 way = aim - center;
    if (way.Length() <= 2) return false;
    const RayHit wall = CommonTools::RaycastFromTo(center + way.Unit(), aim - way.Unit(), kWalls);
    const bool isTargetItself = wall && wall.collider->Object().IsBelow(target.Object()); // a wall that breaks
    return wall && !isTargetItself;
}

// Sets an enemy on fire, freezes or poisons him with what the blast carries. Each element ends the one before, so of
// several the last one stays. Rockets need luck, by the hero's items. As with his bullets, ice has a tenth of it.
void Explosion::ApplyElements(DamageableObjectEnemy& enemy) const {
    const float bonus = 1 + Item(Modifier::ElementalBonus) / 100;
    const float firePercent = Item(Modifier::IgniteBullet) * bonus;
    const float icePercent = Item(Modifier::FreezingBullet) / 10;
    const float poisonPercent = Item(Modifier::PoisonBullet) * bonus;
    const bool burns = incendiary && TakesHold(firePercent, Modifier::IgnitePotion);
    const bool freezes = freezing && TakesHold(icePercent, Modifier::FreezingPotion);
    if (burns) enemy.Ignite(burningDamage, burningDuration, damageInfo);
    if (freezes) enemy.SetIsFrozen(true, freezingDuration);
    const bool poisons = poisoning && TakesHold(poisonPercent, Modifier::PoisonPotion);
    if (poisons) enemy.Poison(poisonDamage, poisonDuration, damageInfo);
    if (burns || freezes) enemy.RecalculateElementalTimers(sourcePlatformerCharacter2D);
}

// Rockets and launched grenades need luck or the element's potion. With any other blast an element always takes hold.
bool Explosion::TakesHold(float percent, Modifier potion) const {
    const bool needsLuck = DamageInfo::IsPlayerExplosiveWeapon(damageInfo.weaponType);
    return !needsLuck || Rolls(percent) || Item(potion) > 0;
}

// Returns the damage to an enemy at that closeness. A hero's items do nothing for the blasts of enemies.
float Explosion::DamageAt(float closeness) const {
    const int inTheMiddle = sourcePlatformerCharacter2D ? GetDamage() : damage;
    return float(inTheMiddle) * BlastShare(closeness);
}

// Hurts an enemy, the more the closer he is. Whom the projectile has hit counts as in the middle of the blast.
void Explosion::Hurt(const Ref<DamageableObjectEnemy>& enemy) const {
    const Vec2 way = MiddleOf(*enemy) - Vec2(Position());
    const bool isHitByProjectile = enemy == directlyHitEnemy;
    const bool isHitAtWeakSpot = isHitByProjectile && doubleDamage;
    const float closeness = isHitByProjectile ? 1 : BlastCloseness(way.Length(), radius); // 1 in the middle
    const float harm = DamageAt(closeness) * (isHitAtWeakSpot ? 2.f : 1.f);
    MarkIfDeadly(harm, *enemy, *this);

    const bool isInTheMiddle = closeness >= 1;
    const DamageInfo info = isInTheMiddle && isCritical ? AsCritical(damageInfo) : damageInfo;
    const Vec3 place = isInTheMiddle ? Position() : enemy->EffectPoint();
    const Vec2 push = way.Unit() * (closeness * kPush + kLeastEnemyPush); // only for those who fly
    enemy->Hit(int(harm), push, info, place, sourcePlatformerCharacter2D, /*pushForceModifier=*/0);
}

// Hurts a hero, also with his own blast. Whom the projectile itself has hit counts as in the middle of it.
void Explosion::Hurt(PlatformerCharacter2D& hero) const {
    const bool isHitByProjectile = hero.hasBeenDirectlyHitWithExplosive; // as the projectile has noted
    hero.hasBeenDirectlyHitWithExplosive = false; // or a blast that this one sets off would take it for its own
    if (IsUnseenProp(damageInfo.source)) return;

    const float distance = (MiddleOf(hero) - Vec2(Position())).Length();
    const float closeness = isHitByProjectile ? 1 : BlastCloseness(distance, radius); // 1 in the middle
    const Vec2 push = Vec2(hero.Position() - Position()).Unit() * std::min(closeness * kPush, kMostHeroPush);
    hero.DamagePlayer(int(DamageToHeroAt(closeness)), push, damageInfo);
}

float Explosion::DamageToHeroAt(float closeness) const {
    const float harm = DamageAt(closeness) * kHeroesShare;
    const bool isByGrenade = damageInfo.weaponType == WeaponType::Grenade;
    return isByGrenade ? std::min(harm, kMostByGrenade * BlastShare(closeness)) : harm;
}

// Rewards the owner of the blast for whom it has hit, and for those who are dead now.
void Explosion::RewardOwner() {
    const std::vector<Ref<DamageableObjectEnemy>> enemies = EnemiesThatCount(hitObjects);
    if (lifedrain && !enemies.empty()) DropHealthFrom(*enemies[0]);
    killedEnemies = int(std::ranges::count_if(enemies, [](const auto& enemy) { return enemy->isDead; }));
    if (killedEnemies == 0) return;
    if (enemyUponDeathExplosion) ++killedEnemies; // the enemy who exploded as he died counts as well
    if (killedEnemies > 1) RewardMultiKill();
    if (damageInfo.weaponType == WeaponType::Grenade)
        HeroStats::IncrementStat(StatsNames::KillsWithGrenades, killedEnemies);
}

// Lets an enemy drop a health bubble, dead or alive, which flies to the hero. Online the host decides what drops.
void Explosion::DropHealthFrom(const DamageableObjectEnemy& enemy) const {
    const Ref<SpawnCollectiblesOnDestroy> drops = enemy.GetComponent<SpawnCollectiblesOnDestroy>();
    if (!drops || !drops->healthCollectible || IsSketchRoom() || TorvexMultiplayer::IsClient()) return;
    const Ref<Collectible> drop = drops->InstantiateCollectible(drops->healthCollectible);
    drop->extraLifeTime += Item(Modifier::HealerExtendedLifeTime);
    drop->autoCollection = true;
    drop->overwrittenAutoCollectingPlayer = sourcePlatformerCharacter2D;
}

// One blast has killed several enemies. That counts for the combo, for achievements and for items.
void Explosion::RewardMultiKill() const {
    Log("Multi kill = ", killedEnemies);
    GameplayTools::CountMultiKill(killedEnemies, sourcePlatformerCharacter2D);
    GameData& profile = *GameData::FindInstance();
    if (DamageInfo::IsPlayerExplosiveWeapon(damageInfo.weaponType))
        profile.MeetAchievement(GameData::AchievementName::MultiKillMaster, killedEnemies);
    if (HasTrait(damageInfo.source, Trait::Barrel))
        profile.MeetAchievement(GameData::AchievementName::BarrelMultiKill, killedEnemies);
    if (sourcePlatformerCharacter2D) RewardForEachKill(*sourcePlatformerCharacter2D);
}

// With some items a hero gets something for each enemy whom a multi-kill has killed: things that drop, and health.
void Explosion::RewardForEachKill(PlatformerCharacter2D& hero) const {
    const bool isByGrenade = damageInfo.weaponType == WeaponType::Grenade;
    const int health = isByGrenade ? int(Item(Modifier::GranadeMultiKillInstantHealth)) : 0;
    for (size_t kill = 0; kill < size_t(killedEnemies); ++kill) {
        DropForKill(kill, hero);
        if (health > 0) SessionData::FindInstance()->AddHP(hero, health, /*showHealAmount=*/true);
    }
}

// The drops for the first kill come out of the first target of the blast, and so on, whether or not that one is dead.
void Explosion::DropForKill(size_t kill, PlatformerCharacter2D& hero) const {
    const Ref<Component> target = kill < hitObjects.size() ? hitObjects[kill] : nullptr;
    if (!target) return;
    const Ref<SpawnCollectiblesOnDestroy> drops = target->GetComponent<SpawnCollectiblesOnDestroy>();
    GameplayTools::MultiKillSpawnCollectibles(drops, killedEnemies, damageInfo, hero);
}
