#include "ui/items/items_compare_ui.h"

#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/button_glyphs.h"
#include "common/colors.h"
#include "coop/messages/hero_messages.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "devtools/developer_tools.h"
#include "engine/input/input.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "ui/items/item_icon.h"
#include "ui/items/item_ui.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"

namespace {
constexpr const char* kChoosesSlot = "Swap Weapons"; // players may put it on a button that does more in these windows
constexpr int kSlot1 = 1, kSlot2 = 2;                // the second one may be empty

void ShowCard(const Ref<ItemUI>& description, bool isShown) {
    description->Object().Parent()->SetActive(isShown);
}

// Shows a gun's picture, and a mark in the colour of its rarity unless it is a common one.
void ShowLooks(const ItemInfo& gun, Image& picture, Image& rarity) {
    picture.sprite = gun.GetInterfaceImage();
    rarity.Object().SetActive(gun.itemRarity != ItemRarity::Common);
    rarity.color = RarityColor(gun.itemRarity);
}

bool IsSlot(int index) {
    return index == kSlot1 || index == kSlot2;
}

// A hero has two guns at most. So if he doesn't hold the one of this slot, he gets it in hand by a swap.
bool HoldsOtherGun(const PlatformerCharacter2D& hero, int slot) {
    return GunInHand(hero)->slot != slot;
}

// From now on the offered gun replaces the one in this slot. All open windows show that.
void MarkAsChosen(const PlatformerCharacter2D& hero, int slot) {
    hero.playerWeaponController->chosenSlot = slot;
    for (const Ref<IRefreshableUI>& window : UIRoot::Get()->GetComponentsInChildren<IRefreshableUI>())
        window->RefreshUI();
}

// Colours the slot that an offered gun would replace, and greys the other one.
void SetSlotActive(const WeaponSlotColorableUI& slot, bool isChosen) {
    constexpr Color kGrey{0.5f, 0.5f, 0.5f, 1};
    for (const Ref<Graphic>& part : slot.colorableElements) part->color = isChosen ? CommonTools::uiYellowColor : kGrey;
    for (const Ref<Image>& picture : {slot.itemInfoImage, slot.icon})
        if (picture) picture->color = isChosen ? Color() : kGrey;
    slot.obr->SetEnabled(isChosen);
}
}

// Returns the hero whose guns are shown: the first one, until a window names another.
PlatformerCharacter2D* WeaponsComparePanel::ShownHero() {
    if (!platformerCharacter2D) platformerCharacter2D = SessionData::FindInstance()->player;
    return platformerCharacter2D.Get();
}

void WeaponsComparePanel::DisplayWeapon(int slot, const Ref<SceneObject>& weapon, const Hero& player,
                                        const Ref<SceneObject>& offered) {
    platformerCharacter2D = player;
    if (IsSlot(slot)) FillSlot(slot, weapon, offered);
    TellHowToChoose(player);
}

// Shows and describes one of the hero's guns.
void WeaponsComparePanel::FillSlot(int slot, const Ref<SceneObject>& gun, const Ref<SceneObject>& offered) const {
    const Ref<ItemUI>& description = slot == kSlot1 ? slot1 : slot2;
    ShowCard(description, true);
    description->SetDisplayedObject(gun, platformerCharacter2D, offered);
    description->DisplayName(gun);
    const ItemInfo& info = *gun->GetComponent<ItemInfo>();
    if (slot == kSlot1)
        ShowLooks(info, *itemIconSlot1, *rarity1);
    else
        ShowLooks(info, *itemIconSlot2, *rarity2);
}

// Tells how to choose the slot, with the button of the hero's device.
void WeaponsComparePanel::TellHowToChoose(const Hero& player) const {
    const bool isTouched = player->controller && DeviceOf(*player->controller) == InputKind::Touch;
    const char* hint = isTouched ? "ControlMapper.TapSlot" : "ControlMapper.ChangeSlot";
    CommonTools::ShowActionGlyphs(changeSlotTxt, LocalizedText(hint), player);
    if (GameData::FindInstance()->BuildVersion()->GetIsNotPublicBuild())
        changeSlotTxt->Object().SetActive(!DeveloperTools::hidePlatformDependantUI);
}

// Called for a hero with one gun: his second slot is shown as empty, and chosen for the offered gun.
void WeaponsComparePanel::SlotEmpty(const Hero& player) {
    platformerCharacter2D = player;
    ShowCard(slot2, false);
    empty->SetActive(true);
    player->playerWeaponController->chosenSlot = kSlot2;
}

// The player clicks on the slot into which his hero shall put the offered gun.
void WeaponsComparePanel::ActiveSlotOnClick(int slotIndex) {
    const PlatformerCharacter2D* hero = ShownHero();
    const bool mayChoose = hero && hero->isLocalPlayer && IsSlot(slotIndex);
    if (!mayChoose) return;
    const int slotToFill = HasEmptySlot() ? kSlot2 : slotIndex; // an empty slot is filled first, wherever he clicks
    if (HoldsOtherGun(*hero, slotToFill)) {
        hero->playerWeaponController->SwapWeapon();        // he takes the gun in hand that he would give up
        WeaponsCompareSlotChangedMessage::Send(slotIndex); // the other device calls FollowFriendsChoice
    }
    MarkAsChosen(*hero, slotToFill);
}

// A friend has clicked on a slot on his own device, and his hero does here what he does there.
void WeaponsComparePanel::FollowFriendsChoice(int slotIndex) {
    const PlatformerCharacter2D* hero = ShownHero();
    if (!hero || hero->isLocalPlayer || !IsSlot(slotIndex)) return;
    if (HoldsOtherGun(*hero, slotIndex)) hero->playerWeaponController->SwapWeapon();
    MarkAsChosen(*hero, slotIndex);
}

// No slot is shown until a window fills it.
void WeaponsComparePanel::Enabled() {
    empty->SetActive(false);
    ShowCard(slot1, false);
    ShowCard(slot2, false);
}

// "Swap Weapons" has its usual meaning again.
void WeaponsComparePanel::Disabled() {
    for (const Ref<InputPlayer>& player : Input::Players()) player->SetApart(kChoosesSlot, {});
}

// Shows which of the guns an offered one would replace.
void WeaponsComparePanel::Update() {
    const PlatformerCharacter2D* hero = ShownHero();
    if (!hero) return;
    header->SetActive(hero->isLocalPlayer);
    const bool isFirst = hero->playerWeaponController->chosenSlot == kSlot1;
    SetSlotActive(*slot1Colorables, isFirst);
    SetSlotActive(*slot2Colorables, !isFirst);
    SetSlotActive(*emptySlotColorables, !isFirst);
    constexpr float kFaint = 128.f / 255;
    rarity1->color.a = isFirst ? 1 : kFaint;
    rarity2->color.a = isFirst ? kFaint : 1;
}

// Shows the hero's own item.
void InventoryItemsComparePanel::DisplayUsedItem(ItemType itemType, const Ref<PlatformerCharacter2D>& player,
                                                 const Ref<SceneObject>& itemToCompare) const {
    empty->SetActive(false);
    ShowCard(itemUi, true);
    const Ref<SceneObject> item = player->inventory->GetItemByType(itemType);
    itemUi->SetDisplayedObject(item, player, itemToCompare);
    itemUi->DisplayName(item);
    itemIcon->SetDisplayedObject(item, itemToCompare, player);
}

// The hero has no such item yet.
void InventoryItemsComparePanel::SlotEmpty() const {
    ShowCard(itemUi, false);
    empty->SetActive(true);
}

void InventoryItemsComparePanel::Enabled() {
    ShowCard(itemUi, false);
    empty->SetActive(false);
}

// Shows both guns of the hero beside an offered one.
void ItemsCompareUI::DisplayWeapon(const Ref<PlatformerCharacter2D>& player,
                                   const Ref<SceneObject>& toBeCompared) const {
    inventoryItemPanel->Object().SetActive(false);
    weaponPanel->Object().SetActive(true);
    if (player->controller) player->controller->SetApart(kChoosesSlot, {"Submit", "Cancel", "MenuAdditionalAction2"});
    const std::vector<Ref<Firearm>> guns = player->playerWeaponController->GetFirearms();
    for (const Ref<Firearm>& gun : guns) weaponPanel->DisplayWeapon(gun->slot, gun->Object(), player, toBeCompared);
    if (guns.size() < 2)
        weaponPanel->SlotEmpty(player);
    else
        weaponPanel->empty->SetActive(false);
}

// Shows the hero's item of the type that is offered.
void ItemsCompareUI::DisplayInventoryItem(ItemType type, const Ref<PlatformerCharacter2D>& player,
                                          const Ref<SceneObject>& toBeCompared) const {
    weaponPanel->Object().SetActive(false);
    inventoryItemPanel->Object().SetActive(true);
    if (player->inventory->GetItemByType(type))
        inventoryItemPanel->DisplayUsedItem(type, player, toBeCompared);
    else
        inventoryItemPanel->SlotEmpty();
}

// Nothing is shown until the window says what it offers.
void ItemsCompareUI::Enabled() {
    weaponPanel->Object().SetActive(false);
    inventoryItemPanel->Object().SetActive(false);
}

void WeaponsCompareSlotChangedMessage::Process() {
    if (const auto panel = UIRoot::Get()->GetComponentInChildren<WeaponsComparePanel>())
        panel->FollowFriendsChoice(chosenSlotIndex);
}

COMPONENT(WeaponSlotColorableUI)
COMPONENT(WeaponsComparePanel)
COMPONENT(InventoryItemsComparePanel)
COMPONENT(ItemsCompareUI)
