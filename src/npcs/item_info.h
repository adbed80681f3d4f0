#pragma once
#include "combat/damage_source.h"
#include "engine/objects/component.h"
#include "engine/render/sprite.h"
#include "npcs/modifier.h"

// What the rest of the game needs to know of an item without knowing its kind.
class ItemInfo : public Component {
public:
    CLASS_ENUM(ItemType, Helmet, Body, Gloves, Shoes, Shoulder, Other, Firearm, Grenade, Consumable, SuperPower,
               Resurrection, Melee, Blessing, DevilsBlessing, StreamBlessing, NumTypes)
    CLASS_ENUM(ItemRarity, Common, Rare, Epic, Legendary, NumRarities)
    CLASS_ENUM(ItemGroup, Firearm_Smg, Firearm_Shotguns, Firearm_Pistols, Firearm_Snipers, Firearm_Bazookas,
               Firearm_Revolvers, Firearm_Rifles, Firearm_Miniguns, Firearm_GranadeLaunchers, Firearm_Flamethrowers,
               Firearm_ImpulseGuns, Firearm_Lasers, Firearm_Railguns, Firearm_SfRockets, Firearm_DarkEnergyGuns,
               Firearm_AcidGuns, Firearm_Crossbows, Firearm_SawGuns, Firearm_ShardGuns, Firearm_BlasterPistols,
               Firearm_BlasterGuns, Firearm_PlasmaGuns, Firearm_NailGuns, Firearm_HyperGuns, Firearm_SwarmGuns,
               Firearm_WaveGuns, Firearm_StormGuns, Firearm_TeslaLasers, Firearm_ProtonLasers, Firearm_StickBomb,
               Firearm_IceGuns, Firearm_TeslaRiffles, Firearm_ChargeGuns, Firearm_SoulGuns, Firearm_ToxicGuns,
               Grenades_, Grenades_Fire, Grenades_Ice, Grenades_LifeDrain, Grenades_Cluster, Grenades_ClusterFire,
               Grenades_ClusterIce, Grenades_Shrapnel, Grenades_ShrapnelFire, Grenades_ShrapnelIce, Superpower_Drones,
               Superpower_Turrets, Superpower_Rages, Superpower_BulletTime, Superpower_IceBlasts, Armor_Barbarian,
               Armor_Future, Armor_Medival, Armor_Mercenary, Armor_Police, Armor_Pirate, Gloves_Lucky,
               Gloves_Gunslinger, Gloves_Magnetic, Gloves_Knight, Hat_Mafia, Hat_Cyber, Hat_Warrior, Hat_Viking,
               Hat_Solider, Hat_Alchemist, Hat_SkullBlack, Hat_SkullBlood, Shoulder_Knight, Shoulder_Armored,
               Shoulder_Fire, Shoulder_Ice, Shoes_Crush, Shoes_Medic, Shoes_Jumper, Shoes_Knight, Shoes_Pyro,
               Shoes_Armored, Bp_Compass, Bp_GoldCoin, Bp_BloodStone, Bp_PortalChanger, Bp_Teleport, Bp_Alchemist,
               Bp_Grenades, Melee_Unholy, Melee_Fireaxe, Melee_SkullMace, Melee_Blessed, Melee_FryingPan,
               Resurrection_Ankh, Other, Melee_Default, NumGroups)

    struct Property {
        Modifier modifier = Modifier::Armor;
        float modifierValue = 0;
        FIELDS(modifier, modifierValue)
    };

    std::string nameOfItem; // the shown name is the text of "Item." + this
    int numberComicOrigin = 0;
    bool editorOnly = false;
    Asset<Sprite> interfaceImage;
    int inkValue = 10;
    ItemRarity itemRarity = ItemRarity::Common;
    ItemType itemType = ItemType::Other;
    bool availableInTimeShiftMode = true, availableInRhythmBasedMode = false;
    ItemGroup itemGroup = ItemGroup::Other;
    int worldAssignment = 4; // the lowest world in which it may be rolled; 4 is never
    DamageSource requiredBoss = DamageSource::NotSet;
    bool isStackable = false;
    std::vector<Property> properties;
    int itemGoldPrice = 0, itemBloodPrice = 0; // in the shops, rolled as the item comes into being
    FIELDS(nameOfItem, numberComicOrigin, editorOnly, interfaceImage, inkValue, itemRarity, itemType,
           availableInTimeShiftMode, availableInRhythmBasedMode, itemGroup, worldAssignment, requiredBoss, isStackable,
           properties, itemGoldPrice, itemBloodPrice)

    int GetPrice(bool npcPrice) const { return npcPrice ? inkValue : itemGoldPrice; }
    int GetBloodPrice() const { return itemBloodPrice; }
    void GeneratePrices();
    int GetAbsorbInkValue() const;            // what a package pays in place of the item
    Property* GetProperty(Modifier modifier); // the first one; none is nullptr
    int GetPropertyIndex(Modifier modifier);  // 0 when there is none, too
    bool ComparableItemTypes() const;         // shown side by side with what the hero wears
    static bool CheckIfPropertyIsStreamChallenge(const Property& property);
    Asset<Sprite> GetInterfaceImage() const { return interfaceImage; }
    void SetInterfaceImage(const Asset<Sprite>& imageSprite) { interfaceImage = imageSprite; }
    void SetName(const std::string& name) { nameOfItem = name; }

    void Created() override { // a copy of an item that somebody has costs the same
        if (itemGoldPrice == 0) GeneratePrices();
    }
};
