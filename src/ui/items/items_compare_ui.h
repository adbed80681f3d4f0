#pragma once
#include "common/types/item_types.h"
#include "engine/objects/component.h"

class Graphic;
class Image;
class ItemIcon;
class ItemUI;
class Label;
class PlatformerCharacter2D;

// A part of a screen that can be told to read its data again.
class IRefreshableUI {
public:
    virtual ~IRefreshableUI() = default;
    virtual void RefreshUI() = 0;
};

// The parts of a weapon slot that show whether it is the chosen one.
class WeaponSlotColorableUI : public Component {
public:
    std::vector<Ref<Graphic>> colorableElements;
    Ref<Image> itemInfoImage, obr, icon; // its paper, its frame, and the gun if it has one
    FIELDS(colorableElements, itemInfoImage, obr, icon)
};

// Shows both guns of a hero beside an offered one, and lets the player choose which of them it replaces.
class WeaponsComparePanel : public Component {
public:
    using Hero = Ref<PlatformerCharacter2D>;

    Ref<ItemUI> slot1, slot2; // each is shown and hidden with its parent
    Ref<SceneObject> empty;   // marks a slot without a weapon
    Ref<Image> itemIconSlot1, itemIconSlot2;
    Ref<SceneObject> header;
    Ref<Label> changeSlotTxt;
    Ref<WeaponSlotColorableUI> slot1Colorables, slot2Colorables, emptySlotColorables;
    Hero platformerCharacter2D; // default: the first hero
    Ref<Image> rarity1, rarity2;
    FIELDS(slot1, slot2, empty, itemIconSlot1, itemIconSlot2, header, changeSlotTxt, slot1Colorables, slot2Colorables,
           emptySlotColorables, rarity1, rarity2)

    void DisplayWeapon(int slot, const Ref<SceneObject>& weapon, const Hero& player, const Ref<SceneObject>& offered);
    void SlotEmpty(const Hero& player);
    void ActiveSlotOnClick(int slotIndex);
    void FollowFriendsChoice(int slotIndex);
    OPERATIONS(ActiveSlotOnClick)

    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    PlatformerCharacter2D* ShownHero();
    bool HasEmptySlot() const { return empty->IsActive(); } // the second one
    void FillSlot(int slot, const Ref<SceneObject>& gun, const Ref<SceneObject>& offered) const;
    void TellHowToChoose(const Hero& player) const;
};

// Shows the hero's item of the type that is offered.
class InventoryItemsComparePanel : public Component {
public:
    Ref<ItemUI> itemUi; // shown and hidden with its parent
    Ref<ItemIcon> itemIcon;
    Ref<SceneObject> empty;
    FIELDS(itemUi, itemIcon, empty)

    void DisplayUsedItem(ItemType itemType, const Ref<PlatformerCharacter2D>& player,
                         const Ref<SceneObject>& itemToCompare) const;
    void SlotEmpty() const;

    void Enabled() override;
};

// Shows a hero's items beside those that a window offers. A window switches it on, then calls one of the two.
class ItemsCompareUI : public Component {
public:
    Ref<WeaponsComparePanel> weaponPanel;
    Ref<InventoryItemsComparePanel> inventoryItemPanel;
    FIELDS(weaponPanel, inventoryItemPanel)

    void DisplayWeapon(const Ref<PlatformerCharacter2D>& player, const Ref<SceneObject>& toBeCompared) const;
    void DisplayInventoryItem(ItemType type, const Ref<PlatformerCharacter2D>& player,
                              const Ref<SceneObject>& toBeCompared) const;

    void Enabled() override;
};
