#include "npcs/shops/package_chest.h"

#include "engine/random.h"
#include "hero/platformer_character_2d.h"
#include "npcs/shops/chest_ui.h"
#include "npcs/windows/mystery_chests_ui_root.h"
#include "ui/ui_root.h"

namespace {
constexpr std::array kChestPrices{50, 75, 100}; // gold
constexpr int kVampirePrice = 25;               // health

const MysteryChestsUIRoot& ChestWindows() {
    return *UIRoot::Get()->mysteryChestsUiRoot;
}
}

void PackageChest::Start() {
    if (!overwrittenValues) openPrice = RandomOf(kChestPrices);
    InteractableItem::Start();
}

bool PackageChest::IsPossiblePrice(int price) const {
    return std::ranges::count(kChestPrices, price) > 0;
}

void PackageChest::OpenPackage() {
    InteractableItem::OpenPackage();
    if (ui) ui->TellPeer(kPriceAction, std::to_string(openPrice));
}

// Called when a hero has the chest opened. Rolls `chosenItem`, which is in it. An opened chest is used up.
void PackageChest::ChooseItem() {
    const Item rolled = CreateItem(GetChosenItem(kAnyType));
    if (!rolled) return;
    // It is a new item, which gets random properties, even if a stored run has set the chest's price.
    overwrittenValues = false;
    chosenItem = CreateShopItem(rolled);
    RememberOffer(chosenItem);
    ConsumePackage();
}

// Called when the other device has opened the chest, and has sent the item that it rolled. That is in this chest, too.
// An opened chest is used up.
void PackageChest::OpenWithPeersItem(std::string_view text) {
    overwrittenValues = true; // the text lists the item's random properties, too
    const std::string_view firstEntry = text.substr(0, text.find('|'));
    chosenItem = CreateShopItemFromString(firstEntry, player);
    if (chosenItem) ConsumePackage();
}

// Gives the hero ink in place of the item in the open chest.
void PackageChest::ChooseInk() {
    AbsorbDropInk(AbsorbValueOf(chosenItem), chosenItem->name);
    DestroyNow(chosenItem);
    RestoreUIControl();
}

// Called when the chest is opened, and once more when the hero gets its item. It vanishes only once.
void PackageChest::ConsumePackage() {
    if (!isGoingToBeDestroyed) Vanish();
}
COMPONENT(PackageChest)

class InkmasterChest : public PackageChest {
    void ChooseUI() override { UseWindow(ChestWindows().inkmasterChestUI); }
};
COMPONENT(InkmasterChest)

// The doctor's chest always holds a med kit.
class DoctorChest : public PackageChest {
    void ChooseUI() override { UseWindow(ChestWindows().doctorChestUI); }

    Item GetChosenItem(ItemType) override {
        Items kits, others;
        GetNpcItemsLists(Consumable::ConsumableType::MedKit, kits, others);
        return kits.empty() ? nullptr : RandomOf(kits);
    }
};
COMPONENT(DoctorChest)

// The vampire's chest charges health in its window.
class VampireChest : public PackageChest {
    void Start() override {
        PackageChest::Start();
        openPrice = kVampirePrice;
    }
    bool IsPossiblePrice(int price) const override { return price == kVampirePrice; }
    void ChooseUI() override { UseWindow(ChestWindows().vampireChestUI); }
};
COMPONENT(VampireChest)
