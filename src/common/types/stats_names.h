#pragma once
#include "engine/data/fields.h"

// Indices into the table of statistics. The names are used in save files.
ENUM(StatsNames, None, EnemiesKilled, InkCollected, InkDropped, MaxCombo, Deaths, PagesCompleted, PortalsOpened,
     GrenadesUsed, MaxHealth, ActualHealth, CrticalChance, CriticalDamage, CarriedGrenades, SundewsKilled, BossesKilled,
     SniperRifleKills, ShotgunKills, SmgKills, SuperPowerKills, ActivePotions, PotionDropAfter, GrenadesDropAfter,
     LevelsVisited, InkUsedForUpgrades, InkUsedForItems, DamageDealt, SuperpowerUsed, DashesUsed, StompsUsed,
     StompKills, AreaSkipped, HealthOrbsRegen, ItemsAbsorbed, BazookaKills, ComboBreakTimeout, ComboBreakDamage, MaxDps,
     MaxEnemiesKilled, MaxInkCollected, HandbookVersion, ExecutionAfter, MiniBossesKilled, MultiKills, TeleportsUsed,
     KillsWithGrenades, FlawlessVictories, AirKills, UsedSkillPoints, OnPageEnemiesKilled, OnPageAreaVisited,
     OnPageEnemiesMet, OnPagePortalsOpened, OnPagePlacedPortals, EnemiesKilledWithHpModifier, HealthDropBottleVolume,
     MeleeKills, EnemiesInRoom, OnPageInvisibleEnemiesAlive, SpeedMarkers, InkUsedForBlessings,
     ComboChallengeComboValue, SpeedMarkers2, InkCollectedDuringChallenge, DeathChallengeKills, GeneralChallengeKills,
     GeneralChallengeMeleeKills, DevilEnemiesKilledWithHpModifier, MeleeChallengeKills, ContractKills,
     OnPageChallengeMeleeKills, OnPageChallengeStompKills, OnPageMaxCombo, SecretsEntered, SecretsCompleted,
     TimesStartedW1S1, TimesStartedW1S2, TimesStartedW1S3, TimesStartedW1S4, TimesStartedW2S1, TimesStartedW2S2,
     TimesStartedW2S3, TimesStartedW2S4, TimesStartedW3S1, TimesStartedW3S2, TimesStartedW3S3, TimesStartedW3S4,
     TimesStartedW4S1, TimesStartedW4S2, DeathsInEpilogue, EpilogueWorldTeleportUsed, EpilogueGunlordOpened,
     EpilogueDeathOpened, IntrestPointsPlacedOnMap, IntrestPointsDiscovered, GrenadesPacksDestroyed, BarrelsThrown,
     ActualPotionsActiveOnPlayers, MaxComboAnyDifficulty, NumElements)
