#pragma once
#include "npcs/item_info.h"

class Firearm;
class InventoryItem;
class PlatformerCharacter2D;
class PlayerWeaponController;
class SoundTrigger;

// One hero's items, and the table of modifiers that they add up to. Guns, grenades and potions are kept elsewhere but
// count in the table. Wear, Remove and Clear bring it up to date; call RecalculateModifiers after any other change.
class Inventory : public Component {
public:
    std::vector<float> modifiers;                   // by Modifier; empty until first computed
    std::vector<Ref<InventoryItem>> inventoryItems; // in pick-up order; one of each type, except Other
    Ref<PlatformerCharacter2D> player;
    std::string readInventoryJson; // a saved inventory that waits to be restored
    Ref<SoundTrigger> triggerArmorLightEquipped, triggerArmorMediumEquipped, triggerArmorHeavyEquipped;
    FIELDS(modifiers, inventoryItems, player, readInventoryJson, triggerArmorLightEquipped, triggerArmorMediumEquipped,
           triggerArmorHeavyEquipped)

    float operator[](Modifier modifier) const { return modifiers.empty() ? 0 : modifiers.at(Index(modifier)); }
    void RecalculateModifiers();
    static float GetDefaultValueForItem(Modifier modifier); // the value of a randomly added property

    // Puts the item on, in place of the one of its type. `startItem`: starting gear, not found in this run.
    void Wear(const Ref<InventoryItem>& item, bool startItem);
    void Clear(bool leaveBlessings);
    void Remove(const Ref<SceneObject>& item);            // also destroys the item
    void RemoveDouble(const Ref<InventoryItem>& newItem); // removes the item that `newItem` replaces

    // These return the first match, or none.
    Ref<InventoryItem> GetInventoryItemByType(ItemInfo::ItemType type) const;
    Ref<SceneObject> GetItemByType(ItemInfo::ItemType type) const; // the gun and the grenade, too
    Ref<SceneObject> GetItemByProperty(Modifier modifier) const;
    std::vector<Ref<SceneObject>> GetAllItemsOfTypeOther() const;
    // Lists an item once for each matching property.
    std::vector<Ref<SceneObject>> GetItemsByProperty(Modifier modifier) const;
    bool CheckIfFullLoaded() const; // wears all five pieces of armour

    int GetTotalArmor() const { return int((*this)[Modifier::Armor]); }
    // The armour that is not worn down.
    int GetArmor() const { return GetTotalArmor() - int((*this)[Modifier::ArmorDamage]); }
    void RepairArmor();
    void RepairArmor(int repairValue);

    // These colour a gun's light by the element of its bullets.
    void ElementalColorGunlight(const Ref<Firearm>& firearm, const PlayerWeaponController& weapons) const;
    static void ElementalPotionColorGunlight(Modifier bonus, const Ref<Firearm>& firearm,
                                             const PlayerWeaponController& weapons);

    // Rewards and ends the hero's stream challenges. Returns false when there were none.
    static bool OnGoToNextWorldFinishStreamBonus(const Ref<PlatformerCharacter2D>& player);

    // As a part of a stored run. The routine lets a hero that is being reset finish first.
    std::string ActualItemsToJson() const;
    static void GetInventoryValuesFromJsonString(std::string_view jsonString, const Ref<PlatformerCharacter2D>& hero);
    static std::string ExcludedByMode(std::string_view jsonString, PlatformerCharacter2D& hero);
    static Ref<SceneObject> CreateItemFromParsedItem(const Ref<PlatformerCharacter2D>& hero,
                                                     const Ref<SceneObject>& original,
                                                     const ItemInfo::ParsedItem& parsedItem);
    static Routine GetParsedInventoryNextFrame(std::string jsonString, Ref<PlatformerCharacter2D> hero);

    void Start() override { RecalculateModifiers(); }

private:
    void Add(Modifier modifier, float value) { modifiers.at(Index(modifier)) += value; }
    void AddWornItems();
    void AddGunInHand();
    void FitAmmunitionToGun() const;
    void ColorGunlight(const Ref<Firearm>& firearm, const PlayerWeaponController& weapons) const;
    void AddPotions();
    void ColorGuns();
    void ShowArmorOnHud() const;
};
