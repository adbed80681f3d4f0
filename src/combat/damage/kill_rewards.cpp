#include "combat/damage/kill_rewards.h"

#include "bosses/boss_state_machine.h"
#include "combat/beams/damage_nearby_enemies.h"
#include "combat/combo_system.h"
#include "combat/damage/kinds.h"
#include "combat/damage/traits.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/explosion.h"
#include "common/current.h"
#include "common/odds.h"
#include "common/parts/effects.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "enemies/parts/flippable_object.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/scenes/scene.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/super_power.h"
#include "progression/challenge_life.h"
#include "world/rooms/enemy_count.h"
#include "world/world.h"

using Hero = PlatformerCharacter2D;

namespace {
constexpr float kSkullSpeed = 21;    // units a second
constexpr float kSkullWaits = 0.8f;  // seconds: long enough to get out of its way
constexpr float kSkullDamage = 0.1f; // of the hero's full health

constexpr std::pair<WeaponType, StatsNames> kQuestKills[] = {{WeaponType::SniperRifle, StatsNames::SniperRifleKills},
                                                             {WeaponType::Shotgun, StatsNames::ShotgunKills},
                                                             {WeaponType::SMG, StatsNames::SmgKills},
                                                             {WeaponType::Bazooka, StatsNames::BazookaKills}};
constexpr GameData::AchievementName kMeleeAchievements[] = {GameData::AchievementName::MeleeKiller01,
                                                            GameData::AchievementName::MeleeKiller02,
                                                            GameData::AchievementName::MeleeKiller03};

// Returns true for a bullet or a rocket, and not for the fire, poison or lightning that came of one.
bool IsShot(const DamageInfo& hit) {
    return hit.weaponType != WeaponType::Melee &&
           (hit.type == DamageType::Normal ||
            (hit.type == DamageType::Explosion && hit.weaponType == WeaponType::Bazooka));
}
bool IsBoltOf(const DamageInfo& hit, WeaponType weapon) {
    return hit.type == DamageType::Electric && hit.weaponType == weapon;
}

// Each strength of an item may have a template of its own. Several items can add up to one that has none.
struct Lightning {
    std::string_view name; // the strength follows
    int usualStrength;
};
constexpr Lightning kElectric{"ElectricSpawnedObject_0", 100}, kDark{"DarkEnerySpawnedObject_0", 30};

void Shock(DamageableObjectEnemy& enemy, Hero& hero, const Lightning& kind, Modifier item, const DamageInfo& hit) {
    if (ItemValue(hero, item) <= 0) return;
    const std::string own = Join(kind.name, int(ItemValue(hero, item)));
    const Ref<SceneObject> look = Templates::Find(Templates::Has(own) ? own : Join(kind.name, kind.usualStrength));
    const Ref<SceneObject> emitter =
        Effects::Show(look, enemy.onDeathParticlePoint ? enemy.EffectPoint() : enemy.BodyCenter());
    if (emitter) enemy.SetDamageNearbyEnemies(*emitter->GetComponent<DamageNearbyEnemies>(), hero, hit);
}

// Enemies that this blast kills count as killed in the same way, so they may explode in turn.
void Explode(const DamageableObjectEnemy& enemy, Hero& killer) {
    Explosion& blast =
        *Effects::Show(PrefabReference::GetPrefab("ExplosionPrefab"), enemy.EffectPoint())->GetComponent<Explosion>();
    blast.damageInfo.type = enemy.lastDamageInfo.type;
    blast.sourcePlatformerCharacter2D = killer;
}

void Nourish(const DamageableObjectEnemy& enemy, Hero& killer) {
    SessionData& session = *SessionData::FindInstance();
    if (ItemValue(killer, Modifier::AutoInk) > 0) killer.ConsumeInk(Random(1, 5), false);
    if (const float health = ItemValue(killer, Modifier::HealthRegeneration);
        health > 0 && DamageInfo::IsPlayerFirearm(enemy.lastDamageInfo.weaponType))
        session.AddHP(killer, int(health), true);
    if (const float health = ItemValue(killer, Modifier::HealthComboRegeneration); health > 0 && enemy.comboSystem)
        session.AddHP(killer, enemy.comboSystem->actualCombo * int(health), true);
}

// A pair of bosses is beaten together, and a boss's limb is no boss.
void CountWin(const DamageableObjectEnemy& enemy, Hero& killer) {
    const Ref<BossStateMachine> machine = enemy.GetComponentInParent<BossStateMachine>(kInactiveToo);
    if (!enemy.isBoss || (machine && !machine->isDoubleBoss))
        HeroStats::IncrementWinStat(enemy.damageInfo.source, killer);
}

// He may have swapped weapons while the shot flew.
void CountQuestKill(WeaponType weapon, const Ref<Hero>& killer) {
    const auto isLent = [weapon](const Ref<Firearm>& gun) { return gun->isQuestWeapon && gun->weaponType == weapon; };
    if (std::ranges::none_of(killer->playerWeaponController->GetFirearms(), isLent)) return;
    for (const auto& [kind, stat] : kQuestKills)
        if (kind == weapon) HeroStats::IncrementStat(stat, killer, 1);
}

// Whoever shoots a target loses his contract. His friend loses his own only if it can't be met any more. Online the
// host decides, who hears of every kill and counts them.
void BreakContracts(const Hero& killer) {
    if (TorvexMultiplayer::IsClient()) return;
    for (const Ref<Hero>& hero : SessionData::FindInstance()->activePlayers)
        if (const auto contract = hero->GetComponent<ContractKillChallengeComponent>();
            contract && (hero == &killer || !contract->CanStillBeMet()))
            contract->ChallengeFailed();
}

// The kill may count for the other hero, who has hit the enemy first. But nobody loses by his friend's shot.
void BreakMeleeChallenge(const DamageInfo& hit, const Hero& killer) {
    const bool isShot = hit.weaponType != WeaponType::NotSet && hit.weaponType != WeaponType::Melee;
    if ((isShot || hit.type == DamageType::Stomp) && !CurrentRoom()->HasBoss())
        ChallengeLife::Break(killer, {GameData::ChallengeType::GeneralMeleeKills});
}

void CountMeleeKill(const DamageableObjectEnemy& enemy, Hero& killer) {
    Level& room = *World::FindInstance()->currentLevel;
    HeroStats::IncrementStat(StatsNames::MeleeKills, 1);
    HeroStats::IncrementStat(StatsNames::MeleeChallengeKills, killer, 1);
    if (!room.isSecretLevel) HeroStats::IncrementStat(StatsNames::OnPageChallengeMeleeKills, killer, 1);
    for (const GameData::AchievementName name : kMeleeAchievements)
        GameData::FindInstance()->MeetAchievement(name, SessionData::FindInstance()->heroStats[StatsNames::MeleeKills]);
    if (!enemy.isNinjaContractTarget) return;
    HeroStats::IncrementStat(StatsNames::ContractKills, killer, 1);
    room.hasNinjaTarget = false;
}

// The curse of an item: the dead one's skull rises, stares, and flies at its killer.
void RaiseSoulSkull(const DamageableObjectEnemy& enemy, Hero& killer) {
    const Vec3 place = enemy.BodyCenter();
    const Vec2 way = killer.playerCenter->Position() - place;
    const Ref<SceneObject> skull = Effects::Show(PrefabReference::GetPrefab("SoulSkull"), place);
    if (!skull) return;
    Effects::Show(PrefabReference::GetPrefab("SoulSkull_Spawn"), place);
    const Ref<FlippableObject> facing = skull->GetComponent<FlippableObject>();
    facing->facingRight = skull->LocalScale().x > 0; // whatever its last flight left
    facing->FlipToPlayer(killer);
    skull->SetLocalRotation(Rotation(way.Angle() - (way.x > 0 ? 0.f : 180.f)));
    skull->GetComponent<Body>()->velocity = way.Unit() * kSkullSpeed;
    skull->GetComponent<Animator>()->SetTrigger("Show");
    Ammo& ammo = *skull->GetComponent<Ammo>();
    ammo.hitDamage = Round(kSkullDamage * float(killer.playerData.MaxHealth));
    ammo.pausedVelocity = true;
    ammo.pausedVelocityTime = kSkullWaits;
}
}

void KillRewards::ShockOnHit(DamageableObjectEnemy& enemy, Hero& hero, const DamageInfo& hit) {
    if (IsHelper(hit.weaponType) || hit.dealsDamageToParent || enemy.isInvulnerable) return;
    if (IsShot(hit) || IsBoltOf(hit, WeaponType::TeslaRifle))
        Shock(enemy, hero, kElectric, Modifier::ElectricShockOnDamage, hit);
}

void KillRewards::CountHow(DamageableObjectEnemy& enemy, Hero& killer) {
    const bool isPowerOn = !killer.superPowers.empty() && killer.superPowers[0] && killer.superPowers[0]->isActive;
    const bool isInIceBlast = enemy.isFrozen && enemy.damageInfo.activeSuperPower == Powers::IceBlast;
    enemy.killedWithSuperPower = isPowerOn || isInIceBlast || IsHelper(enemy.lastDamageInfo.weaponType);
    if (enemy.isSpawn) return;
    if (enemy.killedWithSuperPower) HeroStats::IncrementStat(StatsNames::SuperPowerKills, 1);
    if (!killer.isGroundedNow()) HeroStats::IncrementStat(StatsNames::AirKills, 1);

    const DamageSource kind = enemy.damageInfo.source;
    if (DamageInfo::IsPassiveObject(kind) || HasTrait(kind, Trait::Accessory)) return;
    HeroStats::DecrementStat(StatsNames::EnemiesInRoom);
    ShowEnemiesInRoom();
}

void KillRewards::SetOffItems(DamageableObjectEnemy& enemy, Hero& killer) {
    const DamageInfo hit = enemy.lastDamageInfo;
    if (!HasTrait(enemy.damageInfo.source, Trait::Barrel)) {
        if (IsShot(hit)) Shock(enemy, killer, kDark, Modifier::DarkEnergyShockOnDeath, hit);
        if (!IsHelper(hit.weaponType) &&
            (IsShot(hit) || IsBoltOf(hit, WeaponType::TeslaRifle) || IsBoltOf(hit, WeaponType::Laser)))
            Shock(enemy, killer, kElectric, Modifier::ElectricShockOnDeath, hit);
    }
    const std::pair<bool, Modifier> blasts[] = {{IsShot(hit), Modifier::EnemyExplosionChance},
                                                {hit.type == DamageType::Stomp, Modifier::EnemyStompExplosionChance},
                                                {hit.weaponType == WeaponType::Melee, Modifier::EnemyMeleeExplosion}};
    for (const auto& [applies, chance] : blasts)
        if (applies && Rolls(ItemValue(killer, chance))) Explode(enemy, killer);
}

void KillRewards::Pay(DamageableObjectEnemy& enemy, Hero& killer) {
    const WeaponType weapon = enemy.lastDamageInfo.weaponType;
    Nourish(enemy, killer);
    CountWin(enemy, killer);
    CountQuestKill(weapon, killer);

    // A contract is also met by the boots, and by either hero.
    if (weapon == WeaponType::Melee || (weapon == WeaponType::NotSet && enemy.isNinjaContractTarget))
        CountMeleeKill(enemy, killer);
    else if (enemy.isNinjaContractTarget)
        BreakContracts(killer);
    if (!IsLifeless(enemy.damageInfo.source)) BreakMeleeChallenge(enemy.lastDamageInfo, killer); // a barrel is no kill

    // The blast itself counts whom it kills at once.
    const DamageType type = enemy.lastDamageInfo.type;
    if (weapon == WeaponType::Grenade && (type == DamageType::Burning || type == DamageType::Poison))
        HeroStats::IncrementStat(StatsNames::KillsWithGrenades, 1);

    if (weapon != WeaponType::Grenade && weapon != WeaponType::Melee && Rolls(ItemValue(killer, Modifier::SoulSkull)))
        RaiseSoulSkull(enemy, killer);
    if (type != DamageType::Stomp) return;
    HeroStats::IncrementStat(StatsNames::StompKills, 1);
    HeroStats::IncrementStat(StatsNames::OnPageChallengeStompKills, killer, 1);
}
