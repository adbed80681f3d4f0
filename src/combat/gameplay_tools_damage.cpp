#include "combat/elements.h"
#include "combat/gameplay_tools.h"

#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "common/current.h"
#include "common/layers.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"

namespace {
constexpr float kThroughShield = 0.4f; // of the damage

// The player may have switched off what moves in the background.
bool AreNeutralsLively() {
    return GameOptions::FindInstance()->graphicQualities.at(
               Index(GameOptions::GraphicQualityElementsNames::EnviroParticles)) != 0;
}

// While any potion works, potions alone decide: a hit then has their element and no other.
bool RollElement(const Inventory& items, Modifier bullets, Modifier potion, float healthPercent, bool potionActive) {
    if (potionActive) return items[potion] > 0;
    return RollsAffliction(items, bullets, healthPercent);
}

int DamageOfShot(const Firearm& gun, const Ref<PlatformerCharacter2D>& hero) {
    const float itemFactor = ItemValue(hero, Modifier::BulletDamage) * 0.01f + 1;
    return int(itemFactor * float(gun.DamageOfShot(hero)));
}

// A raised shield weakens one hit, and is down after that. Returns the damage that gets through.
int BreakThroughShield(DamageableObjectEnemy& target, int damage) {
    if (!target.shieldedSkeleton) return damage;
    target.shieldedSkeleton = false;
    return std::max(1, Round(float(damage) * kThroughShield));
}

// Rolls whether the hit also burns, freezes or poisons. Each of these ends the others, so the last one stays.
void ApplyElementsOfShot(DamageableObjectEnemy& target, const Ref<PlatformerCharacter2D>& hero,
                         const DamageInfo& info) {
    // Flame-throwers and their like have an element of their own, and add no other.
    const bool canCarryElements = DamageInfo::IsElementalAvaiableOnWeaponType(info.weaponType);
    const bool potionActive = HasElementPotion(*hero->inventory);
    const float healthLeft = target.getHealthPercentage(); // weak enemies are afflicted more easily
    const bool ignites = GameplayTools::CheckIfIgnite(*hero, healthLeft, potionActive);
    if (ignites && canCarryElements) {
        target.Ignite(info);
        target.RecalculateElementalTimers(hero); // his items make fire and frost last longer
    }
    const bool freezes = GameplayTools::CheckIfFreeze(*hero, healthLeft, potionActive);
    if (freezes && canCarryElements) {
        target.SetIsFrozen(true);
        target.RecalculateElementalTimers(hero);
    }
    const bool poisons = GameplayTools::CheckIfPoison(*hero, healthLeft, potionActive);
    if (poisons && canCarryElements) {
        target.Poison(info);
        target.RecalculateElementalTimers(hero);
    }
}

// A shot or bolt that hits several enemies.
struct SharedShot {
    const Ref<PlatformerCharacter2D>& hero;
    const Ref<SceneObject>& source;
    const DamageInfo& info;
    int damage;
    float push;
};

// With an item a laser does less damage, the farther away its target is.
int DamageAtDistance(const SharedShot& shot, const DamageableObjectEnemy& target) {
    const float lossPerUnit = (*shot.hero->inventory)[Modifier::LaserDamageOverDistance];
    if (shot.info.weaponType != WeaponType::Laser || lossPerUnit <= 0) return shot.damage;
    const float distance = (target.Position() - shot.source->Position()).Length();
    return std::max(1, shot.damage - Round(distance * lossPerUnit));
}

// Hits one of the shot's enemies. Not every shot knows at which point it does that: then `hitPoint` is null.
void HitWithSharedShot(DamageableObjectEnemy& target, const SharedShot& shot, const Vec3* hitPoint) {
    const int damage = DamageAtDistance(shot, target);
    const int damageThroughShield = BreakThroughShield(target, damage);
    const Vec3 pushedAt = hitPoint ? *hitPoint : target.Position();
    const Vec3 bleedsAt = hitPoint ? *hitPoint : target.EffectPoint();
    const Vec3 push = (pushedAt - shot.source->Position()).Unit();
    target.Hit(damageThroughShield, push, shot.info, bleedsAt, shot.hero, shot.push);
    ApplyElementsOfShot(target, shot.hero, shot.info);
}
}

bool GameplayTools::CheckIfIgnite(const PlatformerCharacter2D& hero, float healthPercent, bool potionActive) {
    return RollElement(*hero.inventory, Modifier::IgniteBullet, Modifier::IgnitePotion, healthPercent, potionActive);
}
bool GameplayTools::CheckIfFreeze(const PlatformerCharacter2D& hero, float healthPercent, bool potionActive) {
    return RollElement(*hero.inventory, Modifier::FreezingBullet, Modifier::FreezingPotion, healthPercent,
                       potionActive);
}
bool GameplayTools::CheckIfPoison(const PlatformerCharacter2D& hero, float healthPercent, bool potionActive) {
    return RollElement(*hero.inventory, Modifier::PoisonBullet, Modifier::PoisonPotion, healthPercent, potionActive);
}

// Hits several enemies at once, critically all or none. Without a `customDamage` the gun's damage counts.
void GameplayTools::DamageEnemies(const Ref<PlatformerCharacter2D>& player, DamageInfo& damageInfo,
                                  const Ref<SceneObject>& source, const Ref<Firearm>& firearm,
                                  const std::vector<Ref<DamageableObjectEnemy>>& targets,
                                  const std::vector<Vec3>& hitPoints, int customDamage) {
    const Ref<PlatformerCharacter2D> hero = OrFirstHero(player);
    const int criticalPercent = firearm ? firearm->overchargingCritcal + firearm->AfterEffectChance() : 0;
    damageInfo.isCritical = RollsCritical(hero, criticalPercent);
    const bool hasCustomDamage = customDamage >= 1;
    const int damage = hasCustomDamage ? customDamage : DamageOfShot(*firearm, hero);
    const float push = firearm ? firearm->enemyPushKnockbackModifier : 1;
    const SharedShot shot{hero, source, damageInfo, damage, push};

    int killedEnemies = 0;
    for (size_t i = 0; i < targets.size(); ++i) {
        if (!targets[i] || targets[i]->isDead) continue;
        DamageableObjectEnemy& target = *targets[i];
        HitWithSharedShot(target, shot, i < hitPoints.size() ? &hitPoints[i] : nullptr);
        if (target.isDead && !target.isSpawn)
            CountKillOfAttack(killedEnemies, target.GetComponent<SpawnCollectiblesOnDestroy>(), damageInfo, hero);
    }
    GameData::FindInstance()->MeetAchievement(GameData::AchievementName::MultiKillMaster, killedEnemies);
}

// Startles a harmless creature or plant, if it has an animation for that `action`: for kByNoise, or for kByTouch.
void GameplayTools::NeutralReaction(const Ref<SceneObject>& responsiveNeutral, int action) {
    if (!AreNeutralsLively()) return;
    const std::string trigger = Join("Action_0", action);
    const Ref<Animator> animator = responsiveNeutral->GetComponent<Animator>();
    if (animator && animator->HasParameter(trigger)) animator->SetTrigger(trigger);
}

void GameplayTools::NeutralsInAreaReaction(Vec2 originPosition, float range, int action) {
    if (!AreNeutralsLively()) return;
    for (const Ref<Collider>& neutral : Physics::InCircle(originPosition, range, LayerMask::Of(kNeutralsLayer)))
        if (neutral) NeutralReaction(neutral->Object(), action);
}
