/*
 * Defines the vocabulary for items: what sort an item is, how rare it is, which group it is
 * unlocked with, and which sprites it puts on the hero. The enums are independent lists, and
 * nothing here ties a group to a type. Some names, such as Other, occur in more than one of them,
 * so write the enum's name in front.
 */
#pragma once
#include "engine/data/fields.h"
#include "engine/render/sprite.h"

// The last entry of each enum here is no real value but the number of those before it: NumTypes is
// 15 and NumRarities is 4. Add new values before it, or the count will be wrong.
ENUM(ItemType, Helmet, Body, Gloves, Shoes, Shoulder, Other, Firearm, Grenade, Consumable, SuperPower, Resurrection,
     Melee, Blessing, DevilsBlessing, StreamBlessing, NumTypes)
ENUM(ItemRarity, Common, Rare, Epic, Legendary, NumRarities)
// Items are unlocked a group at a time, by a blueprint.
ENUM(ItemGroup, Firearm_Smg, Firearm_Shotguns, Firearm_Pistols, Firearm_Snipers, Firearm_Bazookas, Firearm_Revolvers,
     Firearm_Rifles, Firearm_Miniguns, Firearm_GranadeLaunchers, Firearm_Flamethrowers, Firearm_ImpulseGuns,
     Firearm_Lasers, Firearm_Railguns, Firearm_SfRockets, Firearm_DarkEnergyGuns, Firearm_AcidGuns, Firearm_Crossbows,
     Firearm_SawGuns, Firearm_ShardGuns, Firearm_BlasterPistols, Firearm_BlasterGuns, Firearm_PlasmaGuns,
     Firearm_NailGuns, Firearm_HyperGuns, Firearm_SwarmGuns, Firearm_WaveGuns, Firearm_StormGuns, Firearm_TeslaLasers,
     Firearm_ProtonLasers, Firearm_StickBomb, Firearm_IceGuns, Firearm_TeslaRiffles, Firearm_ChargeGuns,
     Firearm_SoulGuns, Firearm_ToxicGuns, Grenades_, Grenades_Fire, Grenades_Ice, Grenades_LifeDrain, Grenades_Cluster,
     Grenades_ClusterFire, Grenades_ClusterIce, Grenades_Shrapnel, Grenades_ShrapnelFire, Grenades_ShrapnelIce,
     Superpower_Drones, Superpower_Turrets, Superpower_Rages, Superpower_BulletTime, Superpower_IceBlasts,
     Armor_Barbarian, Armor_Future, Armor_Medival, Armor_Mercenary, Armor_Police, Armor_Pirate, Gloves_Lucky,
     Gloves_Gunslinger, Gloves_Magnetic, Gloves_Knight, Hat_Mafia, Hat_Cyber, Hat_Warrior, Hat_Viking, Hat_Solider,
     Hat_Alchemist, Hat_SkullBlack, Hat_SkullBlood, Shoulder_Knight, Shoulder_Armored, Shoulder_Fire, Shoulder_Ice,
     Shoes_Crush, Shoes_Medic, Shoes_Jumper, Shoes_Knight, Shoes_Pyro, Shoes_Armored, Bp_Compass, Bp_GoldCoin,
     Bp_BloodStone, Bp_PortalChanger, Bp_Teleport, Bp_Alchemist, Bp_Grenades, Melee_Unholy, Melee_Fireaxe,
     Melee_SkullMace, Melee_Blessed, Melee_FryingPan, Resurrection_Ankh, Other, Melee_Default, NumGroups)

// The picture that one part of the hero's figure shows while an item is worn.
struct ToSwapSprite {
    // The part is given by name and not by reference, so renaming a part of the figure means
    // changing this text too.
    std::string name; // of the part
    Asset<Sprite> sprite;
    FIELDS(name, sprite)
};
