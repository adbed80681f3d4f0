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
#include "coop/torvex_multiplayer.h"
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
    const bool isRocket = hit.type == DamageType::Explosion && hit.weaponType == WeaponType::Bazooka;
    return hit.weaponType != WeaponType::Melee && (hit.type == DamageType::Normal || isRocket);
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

Ref<SceneObject> TemplateOf(const Lightning& lightning, int strength) {
    const std::string exact = Join(lightning.name, strength);
    if (Templates::Has(exact)) return Templates::Find(exact);
    return Templates::Find(Join(lightning.name, lightning.usualStrength));
}

// With that item lightning starts from whom the hero has hit, and reaches for those around.
void StartLightning(DamageableObjectEnemy& enemy, Hero& hero, const Lightning& lightning, Modifier item,
                    const DamageInfo& hit) {
    const float strength = ItemValue(hero, item);
    if (strength <= 0) return;
    const Vec3 place = enemy.onDeathParticlePoint ? enemy.EffectPoint() : enemy.BodyCenter();
    const Ref<SceneObject> emitter = Effects::Show(TemplateOf(lightning, int(strength)), place);
    if (emitter) enemy.SetDamageNearbyEnemies(*emitter->GetComponent<DamageNearbyEnemies>(), hero, hit);
}

// Enemies that this blast kills count as killed in the same way, so they may explode in turn.
void Explode(const DamageableObjectEnemy& enemy, Hero& killer) {
    const Ref<SceneObject> original = PrefabReference::GetPrefab("ExplosionPrefab");
    Explosion& blast = *Effects::Show(original, enemy.EffectPoint())->GetComponent<Explosion>();
    blast.damageInfo.type = enemy.lastDamageInfo.type;
    blast.sourcePlatformerCharacter2D = killer;
}

// Items let lightning start from the dead one: a dark one after any shot, an electric one only by the hero himself.
void ShockOnDeath(DamageableObjectEnemy& enemy, Hero& killer, const DamageInfo& hit) {
    const bool isHelpersShot = IsHelper(hit.weaponType);
    const bool isBolt = IsBoltOf(hit, WeaponType::TeslaRifle) || IsBoltOf(hit, WeaponType::Laser);
    const bool isHerosOwn = isBolt || (IsShot(hit) && !isHelpersShot);
    if (IsShot(hit)) StartLightning(enemy, killer, kDark, Modifier::DarkEnergyShockOnDeath, hit);
    if (isHerosOwn) StartLightning(enemy, killer, kElectric, Modifier::ElectricShockOnDeath, hit);
}

void ExplodeWithLuck(const DamageableObjectEnemy& enemy, Hero& killer, Modifier chance) {
    if (Rolls(ItemValue(killer, chance))) Explode(enemy, killer);
}

// With some items a kill gives ink, or health if it was done with a gun or in a combo.
void GiveInkAndHealth(const DamageableObjectEnemy& enemy, Hero& killer) {
    SessionData& session = *SessionData::FindInstance();
    if (ItemValue(killer, Modifier::AutoInk) > 0) killer.ConsumeInk(Random(1, 5), /*isGolden=*/false); // he gets it

    const bool isByGun = DamageInfo::IsPlayerFirearm(enemy.lastDamageInfo.weaponType);
    const float healthByGun = ItemValue(killer, Modifier::HealthRegeneration);
    if (healthByGun > 0 && isByGun) session.AddHP(killer, int(healthByGun), /*showHealAmount=*/true);

    const float healthByCombo = ItemValue(killer, Modifier::HealthComboRegeneration);
    if (healthByCombo > 0 && enemy.comboSystem)
        session.AddHP(killer, enemy.comboSystem->actualCombo * int(healthByCombo), /*showHealAmount=*/true);
}

// Returns true for the death of a boss. Of a pair it is only that of the one who falls last.
bool IsBossBeaten(const DamageableObjectEnemy& boss) {
    const Ref<BossStateMachine> machine = boss.GetComponentInParent<BossStateMachine>(kInactiveToo);
    const bool doesPartnerLive = machine && machine->isDoubleBoss; // which the partner's death clears
    return machine && !doesPartnerLive;
}

// Whoever has a lent gun has to kill with it. He may have swapped weapons while the shot flew.
void CountQuestKill(WeaponType weapon, const Ref<Hero>& killer) {
    const auto isLent = [weapon](const Ref<Firearm>& gun) { return gun->isQuestWeapon && gun->weaponType == weapon; };
    const bool hasLentGun = std::ranges::any_of(killer->playerWeaponController->GetFirearms(), isLent);
    if (!hasLentGun) return;
    for (const auto& [kind, stat] : kQuestKills)
        if (kind == weapon) HeroStats::IncrementStat(stat, killer, 1);
}

// Called when a hero has shot the target of a contract instead of killing it in melee. He loses his contract, and his
// friend loses his own only if it can't be met any more. Online the host decides, who hears of every kill.
void LoseContracts(const Hero& killer) {
    if (TorvexMultiplayer::IsClient()) return;
    for (const Ref<Hero>& hero : SessionData::FindInstance()->activePlayers) {
        const Ref<ContractKillChallengeComponent> contract = hero->GetComponent<ContractKillChallengeComponent>();
        if (!contract) continue;
        const bool isLost = hero == &killer || !contract->CanStillBeMet();
        if (isLost) contract->ChallengeFailed();
    }
}

// The General's challenge to kill in melee only is lost by a shot or a stomp of one's own, but not in a boss's room.
void BreakMeleeChallenge(const DamageInfo& hit, const Hero& killer) {
    const bool isByWeapon = hit.weaponType != WeaponType::NotSet && hit.weaponType != WeaponType::Melee;
    const bool isForbidden = isByWeapon || hit.type == DamageType::Stomp;
    if (isForbidden && !CurrentRoom()->HasBoss())
        ChallengeLife::Break(killer, {GameData::ChallengeType::GeneralMeleeKills});
}

// Counts the kill for the killer's challenges, and for the run, which may bring an achievement.
void CountMeleeKill(Hero& killer) {
    HeroStats::IncrementStat(StatsNames::MeleeKills, 1);
    HeroStats::IncrementStat(StatsNames::MeleeChallengeKills, killer, 1);
    if (!IsInSecretRoom()) HeroStats::IncrementStat(StatsNames::OnPageChallengeMeleeKills, killer, 1);
    const int killsInRun = SessionData::FindInstance()->heroStats[StatsNames::MeleeKills];
    for (const GameData::AchievementName name : kMeleeAchievements)
        GameData::FindInstance()->MeetAchievement(name, killsInRun);
}

// A hit without a weapon, such as a stomp, counts as melee only for the target of a contract.
bool IsMeleeKill(const DamageableObjectEnemy& enemy) {
    const WeaponType weapon = enemy.lastDamageInfo.weaponType;
    return weapon == WeaponType::Melee || (enemy.isNinjaContractTarget && weapon == WeaponType::NotSet);
}

// Called when the target of a contract is dead. Either hero may kill it, but only in melee.
void SettleContract(Hero& killer, bool isMeleeKill) {
    if (!isMeleeKill) {
        LoseContracts(killer);
        return;
    }
    HeroStats::IncrementStat(StatsNames::ContractKills, killer, 1);
    CurrentRoom()->hasNinjaTarget = false;
}

// Settles what a kill in melee, or a kill that wasn't one, means to contracts and to challenges.
void SettleMelee(const DamageableObjectEnemy& enemy, Hero& killer) {
    const bool isMeleeKill = IsMeleeKill(enemy);
    if (isMeleeKill) CountMeleeKill(killer);
    if (enemy.isNinjaContractTarget) SettleContract(killer, isMeleeKill);
    const bool wasAlive = !IsLifeless(enemy.damageInfo.source); // a barrel may be shot
    if (wasAlive) BreakMeleeChallenge(enemy.lastDamageInfo, killer);
}

// A grenade's blast itself counts whom it kills at once, but not who dies of its fire or poison.
void CountKillAfterBlast(const DamageInfo& hit) {
    const bool isAfterBlast = hit.type == DamageType::Burning || hit.type == DamageType::Poison;
    if (hit.weaponType == WeaponType::Grenade && isAfterBlast)
        HeroStats::IncrementStat(StatsNames::KillsWithGrenades, 1);
}

void CountStompKill(Hero& killer) {
    HeroStats::IncrementStat(StatsNames::StompKills, 1);
    HeroStats::IncrementStat(StatsNames::OnPageChallengeStompKills, killer, 1);
}

// Turns a skull to the hero's side, right or left, and then up or down. One from the pool may still face the other way.
void FaceHero(SceneObject& skull, Hero& hero, Vec2 wayToHero) {
    const Ref<FlippableObject> figure = skull.GetComponent<FlippableObject>();
    figure->facingRight = skull.LocalScale().x > 0;
    figure->FlipToPlayer(hero);
    const float tilt = wayToHero.x > 0 ? wayToHero.Angle() : wayToHero.Angle() - 180;
    skull.SetLocalRotation(Rotation(tilt));
}

// The dead one's skull rises, stares, and flies at its killer.
void RaiseSoulSkull(const DamageableObjectEnemy& enemy, Hero& killer) {
    const Vec3 place = enemy.BodyCenter();
    const Vec2 way = killer.playerCenter->Position() - place;
    const Ref<SceneObject> skull = Effects::Show(PrefabReference::GetPrefab("SoulSkull"), place);
    if (!skull) return;
    Effects::Show(PrefabReference::GetPrefab("SoulSkull_Spawn"), place);
    FaceHero(*skull, killer, way);
    skull->GetComponent<Body>()->velocity = way.Unit() * kSkullSpeed;
    skull->GetComponent<Animator>()->SetTrigger("Show");
    Ammo& ammo = *skull->GetComponent<Ammo>();
    ammo.hitDamage = Round(kSkullDamage * float(killer.playerData.MaxHealth));
    ammo.pausedVelocity = true; // it hangs in the air first
    ammo.pausedVelocityTime = kSkullWaits;
}

// An item has a curse: sometimes the skull of whom the hero kills comes for him. It doesn't after grenades and melee.
void RaiseSoulSkullWithLuck(const DamageableObjectEnemy& enemy, Hero& killer, WeaponType weapon) {
    const bool isSafe = weapon == WeaponType::Grenade || weapon == WeaponType::Melee;
    if (!isSafe && Rolls(ItemValue(killer, Modifier::SoulSkull))) RaiseSoulSkull(enemy, killer);
}

// The HUD shows how many enemies are left in the room.
void CountDownEnemiesInRoom(DamageSource killed) {
    const bool isCounted = !DamageInfo::IsPassiveObject(killed) && !HasTrait(killed, Trait::Accessory);
    if (!isCounted) return;
    HeroStats::DecrementStat(StatsNames::EnemiesInRoom);
    ShowEnemiesInRoom();
}

// Whatever a hero kills while his super power works counts, and also what his turret or drone kills.
bool IsKilledWithSuperPower(const DamageableObjectEnemy& enemy, const Hero& killer) {
    const Ref<SuperPower> chosenPower = killer.superPowers.empty() ? nullptr : killer.superPowers[0]; // then grenades
    const bool isPowerOn = chosenPower && chosenPower->isActive;
    const bool isInIceBlast = enemy.isFrozen && enemy.damageInfo.activeSuperPower == Powers::IceBlast;
    return isPowerOn || isInIceBlast || IsHelper(enemy.lastDamageInfo.weaponType);
}
}

// With an item lightning starts from each hit. One that a part passes on to the whole has had its own already.
void KillRewards::ShockOnHit(DamageableObjectEnemy& enemy, Hero& hero, const DamageInfo& hit) {
    if (IsHelper(hit.weaponType) || hit.dealsDamageToParent || enemy.isInvulnerable) return;
    if (IsShot(hit) || IsBoltOf(hit, WeaponType::TeslaRifle))
        StartLightning(enemy, hero, kElectric, Modifier::ElectricShockOnDamage, hit);
}

// Counts how the enemy is killed. Called just before it dies, while its frost still tells of a super power.
void KillRewards::CountHow(DamageableObjectEnemy& enemy, Hero& killer) {
    enemy.killedWithSuperPower = IsKilledWithSuperPower(enemy, killer);
    if (enemy.isSpawn) return; // a summoned one counts for nothing
    if (enemy.killedWithSuperPower) HeroStats::IncrementStat(StatsNames::SuperPowerKills, 1);
    if (!killer.isGroundedNow()) HeroStats::IncrementStat(StatsNames::AirKills, 1);
    CountDownEnemiesInRoom(enemy.damageInfo.source);
}

// With the killer's items lightning may start from the dead one, and it may explode.
void KillRewards::SetOffItems(DamageableObjectEnemy& enemy, Hero& killer) {
    const DamageInfo hit = enemy.lastDamageInfo;
    const bool isBarrel = HasTrait(enemy.damageInfo.source, Trait::Barrel);
    if (!isBarrel) ShockOnDeath(enemy, killer, hit);
    if (IsShot(hit)) ExplodeWithLuck(enemy, killer, Modifier::EnemyExplosionChance);
    if (hit.type == DamageType::Stomp) ExplodeWithLuck(enemy, killer, Modifier::EnemyStompExplosionChance);
    if (hit.weaponType == WeaponType::Melee) ExplodeWithLuck(enemy, killer, Modifier::EnemyMeleeExplosion);
}

// Settles a kill: what the killer's items give him for it, and what it means to his statistics and challenges.
void KillRewards::Pay(DamageableObjectEnemy& enemy, Hero& killer) {
    const DamageInfo hit = enemy.lastDamageInfo;
    GiveInkAndHealth(enemy, killer);
    const bool isWin = !enemy.isBoss || IsBossBeaten(enemy);
    if (isWin) HeroStats::IncrementWinStat(enemy.damageInfo.source, killer);
    CountQuestKill(hit.weaponType, killer);
    SettleMelee(enemy, killer);
    CountKillAfterBlast(hit);
    RaiseSoulSkullWithLuck(enemy, killer, hit.weaponType);
    if (hit.type == DamageType::Stomp) CountStompKill(killer);
}
