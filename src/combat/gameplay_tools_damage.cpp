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

bool AreNeutralsLively() {
    return GameOptions::FindInstance()->graphicQualities.at(
               Index(GameOptions::GraphicQualityElementsNames::EnviroParticles)) != 0;
}

bool RollElement(const Inventory& items, Modifier bullets, Modifier potion, float healthPercent, bool& potionActive) {
    const bool isDrunk = items[potion] > 0;
    if (potionActive && !isDrunk) return false; // another potion decides
    potionActive = isDrunk;
    return isDrunk || Afflicts(items, bullets, healthPercent);
}

int DamageOf(DamageableObjectEnemy& target, int damage, float distance, const DamageInfo& info,
             const Inventory& items) {
    const float lossOverDistance = items[Modifier::LaserDamageOverDistance];
    if (info.weaponType == WeaponType::Laser && lossOverDistance > 0)
        damage = std::max(1, damage - Round(distance * lossOverDistance));
    return std::exchange(target.shieldedSkeleton, false) ? std::max(1, Round(float(damage) * kThroughShield)) : damage;
}

void ApplyElements(DamageableObjectEnemy& target, const Ref<PlatformerCharacter2D>& hero, const DamageInfo& info) {
    const bool canCarryElements = DamageInfo::IsElementalAvaiableOnWeaponType(info.weaponType);
    bool potionActive = HasElementPotion(*hero->inventory);
    if (GameplayTools::CheckIfIgnite(*hero, target.getHealthPercentage(), potionActive) && canCarryElements) {
        target.Ignite(info);
        target.RecalculateElementalTimers(hero);
    }
    if (GameplayTools::CheckIfFreeze(*hero, target.getHealthPercentage(), potionActive) && canCarryElements) {
        target.SetIsFrozen(true);
        target.RecalculateElementalTimers(hero);
    }
    if (GameplayTools::CheckIfPoison(*hero, target.getHealthPercentage(), potionActive) && canCarryElements) {
        target.Poison(info);
        target.RecalculateElementalTimers(hero);
    }
}
}

bool GameplayTools::CheckIfIgnite(const PlatformerCharacter2D& hero, float healthPercent, bool& potionActive) {
    return RollElement(*hero.inventory, Modifier::IgniteBullet, Modifier::IgnitePotion, healthPercent, potionActive);
}
bool GameplayTools::CheckIfFreeze(const PlatformerCharacter2D& hero, float healthPercent, bool& potionActive) {
    return RollElement(*hero.inventory, Modifier::FreezingBullet, Modifier::FreezingPotion, healthPercent,
                       potionActive);
}
bool GameplayTools::CheckIfPoison(const PlatformerCharacter2D& hero, float healthPercent, bool& potionActive) {
    return RollElement(*hero.inventory, Modifier::PoisonBullet, Modifier::PoisonPotion, healthPercent, potionActive);
}

void GameplayTools::DamageEnemies(const Ref<PlatformerCharacter2D>& player, DamageInfo& damageInfo,
                                  const Ref<SceneObject>& source, const Ref<Firearm>& firearm,
                                  const std::vector<Ref<DamageableObjectEnemy>>& targets,
                                  const std::vector<Vec3>& hitPoints, int customDamage) {
    const Ref<PlatformerCharacter2D> hero = OrFirstHero(player);
    const Inventory& items = *hero->inventory;
    const int byPowers = firearm ? firearm->overchargingCritcal + firearm->AfterEffectChance() : 0;
    damageInfo.isCritical = RollsCritical(hero, byPowers);
    const int damage = customDamage >= 1
                           ? customDamage
                           : int((items[Modifier::BulletDamage] * 0.01f + 1) * float(firearm->DamageOfShot(hero)));
    int killedEnemies = 0;
    for (size_t i = 0; i < targets.size(); ++i) {
        if (!targets[i] || targets[i]->isDead) continue;
        DamageableObjectEnemy& target = *targets[i];
        const Vec3 from = source->Position(), middle = target.Position();
        const Vec3 aim = i < hitPoints.size() ? hitPoints[i] : middle;
        const Vec3 shown = i < hitPoints.size() ? hitPoints[i] : target.EffectPoint();
        target.Hit(DamageOf(target, damage, (middle - from).Length(), damageInfo, items), (aim - from).Unit(),
                   damageInfo, shown, hero, firearm ? firearm->enemyPushKnockbackModifier : 1);
        ApplyElements(target, hero, damageInfo);
        if (target.isDead && !target.isSpawn)
            CountKillOfAttack(killedEnemies, target.GetComponent<SpawnCollectiblesOnDestroy>(), damageInfo, hero);
    }
    GameData::FindInstance()->MeetAchievement(GameData::AchievementName::MultiKillMaster, killedEnemies);
}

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
