#pragma once
#include "npcs/item_info.h"

class Firearm;
class InventoryItem;
class PlatformerCharacter2D;
class PlayerWeaponController;
class SoundTrigger;

// What one hero wears and holds, and the table of what all of it changes. Guns, grenades and potions are elsewhere, but
// count in the table. Whoever changes anything of it calls RecalculateModifiers.
class Inventory : public Component {
public:
    std::vector<float> modifiers; // by Modifier; empty until first computed
    std::vector<Ref<InventoryItem>>
        inventoryItems; // in the order in which they were taken; one of a type, but for Other
    Ref<PlatformerCharacter2D> player;
    std::string readInventoryJson; // a saved inventory that waits to be restored
    Ref<SoundTrigger> triggerArmorLightEquipped, triggerArmorMediumEquipped, triggerArmorHeavyEquipped;
    FIELDS(modifiers, inventoryItems, player, readInventoryJson, triggerArmorLightEquipped, triggerArmorMediumEquipped,
           triggerArmorHeavyEquipped)

    float operator[](Modifier modifier) const { return modifiers.empty() ? 0 : modifiers.at(Index(modifier)); }
    void RecalculateModifiers();
    static float GetDefaultValueForItem(Modifier modifier); // of a property that an item gets by chance

    void Clear(bool leaveBlessings);
    void Remove(const Ref<SceneObject>& item);            // and destroy it
    void RemoveDouble(const Ref<InventoryItem>& newItem); // whatever this one takes the place of

    // The first that fits, or none.
    Ref<InventoryItem> GetInventoryItemByType(ItemInfo::ItemType type) const;
    Ref<SceneObject> GetItemByType(ItemInfo::ItemType type) const; // the gun and the grenade, too
    Ref<SceneObject> GetItemByProperty(Modifier modifier) const;
    std::vector<Ref<SceneObject>> GetAllItemsOfTypeOther() const;
    std::vector<Ref<SceneObject>> GetItemsByProperty(Modifier modifier) const; // once for each time it has it
    bool CheckIfFullLoaded() const;                                            // wears all five pieces of armour

    int GetTotalArmor() const { return int((*this)[Modifier::Armor]); }
    int GetArmor() const { return GetTotalArmor() - int((*this)[Modifier::ArmorDamage]); } // what is left
    void RepairArmor();
    void RepairArmor(int repairValue);

    // The light of a gun shows which element its bullets have.
    void ElementalColorGunlight(const Ref<Firearm>& firearm, const PlayerWeaponController& weapons) const;
    static void ElementalPotionColorGunlight(Modifier bonus, const Ref<Firearm>& firearm,
                                             const PlayerWeaponController& weapons);

    // Pays for the challenges that the audience had set this hero, and ends them. False when there were none.
    static bool OnGoToNextWorldFinishStreamBonus(const Ref<PlatformerCharacter2D>& player);

    void Start() override { RecalculateModifiers(); }

private:
    void Add(Modifier modifier, float value) { modifiers.at(Index(modifier)) += value; }
    void AddWornItems();
    void AddCarriedGun();
    void ColorGunlight(const Ref<Firearm>& firearm, const PlayerWeaponController& weapons) const;
    void ColorGunsAndDrinkPotions();
    void ShowArmor() const;
};
