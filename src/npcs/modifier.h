/*
 * Defines the numbering that the table of modifiers rests on, and the shape of one rule for each
 * entry. A Modifier serves as a position through Index, so its order here decides which row of
 * kModifierRules belongs to it. NumModifiers is no property but the size of that array, and has to
 * stay last. A new property therefore needs its rule at the same position, and one put in the
 * middle moves all later ones along. Renaming one breaks the texts and saves that hold the old
 * name.
 */
#pragma once
#include "engine/data/fields.h"

// What items can change about their hero: the places in the inventory's table. The names are in texts and save files.
ENUM(Modifier, Armor, FireRate, CriticalDamage, ReloadSpeed, CriticalChance, DamageReduction, IgniteBullet,
     FreezingBullet, StompInkBonus, StompShockwave, StompHealerDrop, InstantReload, AirDashDamageReduction, InkMagnet,
     GranadesDamage, GranadesRadius, CarriedGranades, MultiplyJump, SafeItems, SuperPowerCooldown, EnemyExplosionChance,
     ComboBonusDmg, ComboBonusFireRate, LowHpCritcalChanceBonus, LowHpCriticalDamage, LowHpInkBonus, LowHpHealerChance,
     PiercingBullets, PlayerExplode, GranadeRegen, KilledEnemiesBonusInk, SuperPowerTime, OverChargePowerUp,
     InkBonusAfterCritical, GunClipSize, ResurrectionChance, MultiKillBonusInk, MultiKillHealer, InkPickComboTime,
     ComboTime, RestackGranade, AddGranades, RandomWeapons, ReduceSpread, FireDash, AutoInk, RichochetBullets,
     FreezingDash, EnhancedReloadingSpeed, EnhancedFireRate, EnhancedClipSize, EnhancedDamage, LowerShopPrices,
     FreeItemInShop, Compass, RerollPackage, RerollShop, BonusBaseInk, BonusHealth, ElementalBonus, Teleport,
     EnemyStompExplosionChance, NewPageHpRegen, StompBonusSuperpowerCharge, StompBonusComboTimeMultiplier, DashTime,
     MultipleAirDash, StompDamageReduction, GranadeMultiKillBonusInk, GranadeMultiKillBonusHealer, HealthRegeneration,
     HealthComboRegeneration, ReduceHpWhenMiss, MultiKillInstantHealth, HealerDropFromEnemies, ReduceHpWhenIdle,
     GranadeMultiKillInstantHealth, ArmorDamage, ArmorDamagePrevention, Camouflage, IgnitePotion, FreezingPotion,
     PotionDropChance, PotionDuration, GrenadeDropChance, SeeHidden, DetectBoss, SuperBullet, SuperRichochet,
     PiercingOverDistance, CriticalOverDistance, TemporaryDamageReduction, TemporaryDamageReductionDuration,
     SuperPowerDamageCircle, SuperPowerDamageRange, IgniteAutoHelperBullets, FreezingAutoHelperBullets, BulletDamage,
     BiggerHealthDrops, TemporaryDamageAvoidanceDuration, SafeWeapon, SafeInventory, SoulAmmo, PoisonBullet,
     PoisionAutoHelperBullets, PoisonPotion, HealerExtendedLifeTime, RepairArmorAfterBossFight,
     PotionsExtendedComboTime, ExplodingComboShield, HealthDropCollectionRange, ResurrectionChanceWithItems,
     ComboResurrection, ItemAbsorbBonusInk, ItemAbsorbBonusHealthDrop, ComboArmorRepair, ShopItemBuyHealthDrop,
     OnPackageOpenRandomBonus, RandomFreeItemInShop, AcidInk, ElementalInkBonus, MaxHpAfterKillsWithoutHit,
     MaxHpAfterKills, ElementalCriticalBonus, ReduceChapelCost, IncreaseChapelChance, HealthDropBottle, ComboLock,
     SuperPiercingBullets, FreezingMelee, IgniteMelee, PoisonMelee, BonusInkMelee, BonusHealthDropMelee,
     EnemyMeleeExplosion, ComboMeleeDamage, BurningMeleeInstantKill, DamageEvasionChance, ResurrectionDeathAnkh,
     DevilPernamentInk, DevilBiggerHealthDrop, DevilItemAbsorbHealthDrop, DevilBonusEliteGold, DevilBonusGold,
     DevilMaxHpAfterKills, DevilBossArmorRepair, DevilInstantGold, DarkEnergyShockOnDeath, SoulSkull,
     ElectricShockOnDamage, ElectricShockOnDeath, LaserDamageOverDistance, StreamBonusHealthChance, StreamBonusCritical,
     StreamBonusLegendaryLuck, StreamBonusBossLessHp, StreamBonusBonusGold, StreamBonusChallengeNoHealing,
     StreamBonusChallengeMoreHpBosses, StreamBonusChallengeEveryRoomEilte, StreamBonusChallengeMoreChaos,
     StreamBonusChallengeFasterEnemies, NumModifiers)

struct ModifierRule {
    // What a property does beside adding to its place in the table.
    enum class Effect {
        // What a rule gets that names no effect: the property's whole work is then its sum in the
        // table.
        None,
        // With 20 and 50, the second takes half of the missing 80, which makes 60. The order
        // doesn't matter, and shares of up to 100 never pass 100 together.
        Camouflages, // doesn't add, but takes a share of what is missing: 50 and 50 make 75
        RevealsMap,
        BurnsInDash,
        FreezesInDash,
        Ricochets, // the last three work as properties of the gun
        Pierces,
        PiercesAll
    };

    // Repeats the row's own position, so FireRate, second in the enum, belongs in row 1.
    Modifier modifier;
    float defaultValue; // of an item that is given the property by chance
    // A single value, so a property can have one special effect at most.
    Effect effect = Effect::None;
};
// The size comes from the enum, so a row too many doesn't compile. A row too few does: the array's
// end is then filled with rules whose modifier and value are zero and whose effect is None.
extern const std::array<ModifierRule, Index(Modifier::NumModifiers)> kModifierRules; // by Modifier
