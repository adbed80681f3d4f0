#pragma once
#include "engine/data/fields.h"

// The source of damage, and also the kind of every enemy, boss, trap and destructible object. Profiles and text keys
// hold the names, stored runs and messages the numbers: rename none, and put a new kind right before NumElements.
ENUM(DamageSource, NotSet, Player, FireTrap, Saw, Spikes, Skeleton01, Skeleton03, SkeletonElite, Spider, Sundew01,
     Sundew02, Sundew03, Sundew04, Sundew05, SundewGreen, Wasp01, Wasp04, WaspElite, BossSpider01, BossSpider02,
     BossSpider03, BossSundew01, BossSundew02, BossShamanBlue, BossShamanGreen, BossShamanRed, W01BossMain01,
     W01BossMain02, W01BossMain03, SkeletonElite02, SkeletonFlyingMelee, SkeletonFlyingShooter, W02FireTrap,
     W02AcidTrap, W02ExplosiveBarrel, W02Soldier01, W02SoldierGrenadier, W02GrenadeBox, W02ExplosiveBarrelAcid,
     W02SoldierJetpacker01, W02Officer01, W02AcidPool, W02Spikes, W02Tesla, W02AcidSolider, W02HeavyGunner,
     W02RocketSoldier, W02WallTurret, W02WallTurretLeft, W02WallTurretRight, W02AcidWallTurret, W02AcidWallTurretLeft,
     W02AcidWallTurretRight, W02RocketWallTurret, W02RocketWallTurretLeft, W02RocketWallTurretRight,
     W02WallTurretMoving, W02AcidWallTurretMoving, W02RocketWallTurretMoving, W02Sniper, W02Tank, W02LandMine,
     W02LandAcidMine, W02LandFireMine, W02SpiderBot, PassiveBarrier, W02SoldierJetpacker02, W02BossHeli01,
     W02BossHeli03A, W02BossHeli03B, W02RailBoss01, W02RailBoss02, W02BossHeli02, W02RailBoss03, W02TankBoss01,
     W02TankBoss02, W02BossMain01, W02BossMain02, W02BossMain03, W02FirePool, W03Alien01, W03Alien02, W03AlienElder,
     W03AlienLaser, W03AlienHeavy, W03AlienPsionic, W03ChargeDrone, W03ShieldDrone, W03Spawner, W03SpawnerSmall,
     W03SpiderAll, W03SpiderSolo, W03TopMutant01, W03TopMutant02, W03Spikes, W03Laser, W03BossMain01, W03DroneBoss01,
     W03LaserCannonBoss, W03DroneBoss02, W03Drone02, W03UFO, W03WaspBoss, W03JetpackerBoss, W03BeamTrap,
     W03MutantAlienBoss, W03CentipedeSpiderBoss, W03DuoLaserBoss, W03SmallShieldDrone, W03BossMain02, W03BossMain03,
     W04Demon01, W04DemonFlyingSkull, W04Demon02, W04Vampire01, W04Vampire02, W04Spikes, W04FireTrap, W04HiddenSpikes,
     W04CircleSpikes, W04IceTrap, W04VikingArcher, W04VikingThrowingAxe, W04DemonBoss, W04VampireBoss, W04VikingBoss,
     DestroyableItem, W00PackageMonster, Skeleton03_B, SkeletonElite03, Skeleton01_B, FireTrap02, Saw02, W03BeamTrap02,
     W03Laser02, W01Spider02, Death, W04FinalBoss, W00ChaosMonster, W01BossNest, DestroyableGold, NumElements)
