#include "npcs/shops/chest_ui.h"

#include "common/current.h"
#include "engine/log.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "npcs/item_info.h"
#include "npcs/shops/package_chest.h"
#include "ui/items/item_icon.h"
#include "ui/items/item_ui.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
void SetCaption(const Button& button, std::string text) {
    button.GetComponentInChildren<Label>(kInactiveToo)->text = std::move(text);
}
}

void ChestUI::SetDisplayedPackage(const Ref<InteractableItem>& package, int playerIndex) {
    PayingUI::SetDisplayedPackage(package, playerIndex);
    packageChest = package->GetComponent<PackageChest>();
}

// Called when the window opens. At first the chest is closed.
void ChestUI::Enabled() {
    PayingUI::Enabled();
    ShowStage(/*isOpen=*/false);
    RefreshLayout(CheckItemGoldCoin());
}

// Called in each frame. Only the player whose window it is can press its buttons.
void ChestUI::Update() {
    acceptButton->interactable = IsOurs();
    denyButton->interactable = IsOurs();
    absorbButton->interactable = IsOurs();
    PayingUI::Update();
    if (!IsOpen() && IsOurs() && WasCancelled()) ExitUI(); // like the button
}

// Shows the closed chest with its price, or what was in it.
void ChestUI::ShowStage(bool isOpen) {
    chestBox->SetActive(!isOpen);
    denyButton->Object().SetActive(!isOpen);
    itemsInfoBox->SetActive(isOpen);
    absorbButton->Object().SetActive(isOpen);
    SetCaption(*acceptButton, LocalizedText(isOpen ? "Package.Button.Equip" : "NPC.Gunlord.Accept"));
    card->SetLocalPosition({0, 0});
}

// Shows what the displayed hero has to pay for the closed chest: with `itemGoldCoin` that is a gold coin.
void ChestUI::RefreshLayout(bool itemGoldCoin) {
    const int price = packageChest->openPrice;
    OfferGoldCoins(itemGoldCoin);
    ShowPrice(*openPriceText, *currencyIcon, price, !CanPay(price));
    NotePriceOnMap(price);
}

// A hero who hasn't enough gold can look on the map where he has to come back, and with how much.
void ChestUI::NotePriceOnMap(int price) {
    CurrentRoom()->packageMark.price = price;
    if (const Ref<WorldMap> map = World::FindInstance()->worldMap) map->UpdateObjectMarkers();
}

// The same button opens the chest, and then takes what is in it.
void ChestUI::OnClickAccept() {
    if (IsOpen())
        DoAccept(packageChest->chosenItem);
    else
        OpenChest();
}

// Called when the hero wants to see what is in the chest. He pays for that.
void ChestUI::OpenChest() {
    if (IsClosing() || IsOpen()) return;
    if (!CanPay(packageChest->openPrice)) return Refuse(*openPriceText);
    packageChest->ChooseItem();
    if (!packageChest->chosenItem) return ExitUI(); // an empty chest costs nothing
    Pay(packageChest->openPrice);
    ShowItem();
    TellPeerOfItem();
}

// The other device opens the chest, too, and takes the item that was rolled here.
void ChestUI::TellPeerOfItem() const {
    TellPeer(kRevealAction, InteractableItem::ActualItemsToJson({packageChest->chosenItem}));
}

// The other device has opened the chest. The hero pays here, too, and gets the item that was rolled there.
void ChestUI::RepeatOpening(const std::string& itemText) {
    if (IsOpen() || itemText.empty() || !CanPay(packageChest->openPrice)) return;
    packageChest->OpenWithPeersItem(itemText);
    if (!packageChest->chosenItem) return;
    Pay(packageChest->openPrice);
    ShowItem();
}

// The chest is open now. Its item is shown in place of the price.
void ChestUI::ShowItem() {
    ShowStage(/*isOpen=*/true); // there is nothing more to pay
    IgnorePressesFor(kGlance);
    OfferGoldCoins(/*areTaken=*/false);
    RefreshUI();
    ShowComparison(packageChest->chosenItem, DisplayedHero());
}

// Shows the item from the open chest. It makes room for the one that the hero has of its type, if they are compared.
void ChestUI::RefreshUI() {
    if (!IsOpen() || IsClosing()) return;
    const Item item = packageChest->chosenItem;
    const bool isCompared = item->GetComponent<ItemInfo>()->ComparableItemTypes();
    card->SetLocalPosition({isCompared ? besideComparison : 0, 0});
    itemPanel->SetDisplayedObject(item, DisplayedHero());
    itemPanel->DisplayName(item);
    itemIcon->SetDisplayedObject(item, DisplayedHero());
    SetCaption(*absorbButton, AbsorbText(packageChest->AbsorbValueOf(item)));
}

// The window goes on for the other hero, who may have less to pay with, and wears other things.
void ChestUI::SwapPlayer() {
    PayingUI::SwapPlayer();
    if (!IsOpen()) return RefreshLayout(CheckItemGoldCoin()); // the other hero's health may not be enough
    RefreshUI();
    if (!IsClosing()) ShowComparison(packageChest->chosenItem, DisplayedHero());
}

// Called when the hero wants the item.
void ChestUI::DoAccept(const Item& chosenItem) {
    if (IsClosing() || !IsOpen()) return;
    TellPeer(kAcceptAction);
    packageChest->Accept(chosenItem);
    ExitUI();
}

// Called when the hero wants ink in place of the item.
void ChestUI::DoChooseInk() {
    if (IsClosing() || !IsOpen()) return;
    TellPeer(kAbsorbAction);
    packageChest->ChooseInk();
    ExitUI();
}

// Repeats in this window what the other device has done in its own.
void ChestUI::RemoteActionTaken(int actionIndex, const std::string& json) {
    PayingUI::RemoteActionTaken(actionIndex, json);
    if (IsClosing()) return;
    if (actionIndex == kAcceptAction) DoAccept(packageChest->chosenItem);
    if (actionIndex == kAbsorbAction) DoChooseInk();
    if (actionIndex == kRevealAction) RepeatOpening(json);
    if (actionIndex == kPriceAction && !IsOpen()) TakeHostsPrice(json);
}

// The host has rolled what the chest costs.
void ChestUI::TakeHostsPrice(const std::string& text) {
    const int price = ParseIndex(text, INT_MAX).value_or(0);
    if (!packageChest->IsPossiblePrice(price)) return LogWarning("Dropped a price that no such chest has");
    packageChest->openPrice = price;
    RefreshLayout(CheckItemGoldCoin());
}

// In an automated run the item is taken without being paid for.
void ChestUI::DoDefaultTestAction() {
    if (!IsOpen()) packageChest->ChooseItem();
    if (!packageChest->chosenItem) return ExitUI();
    ShowItem();
    TellPeerOfItem();
    DoAccept(packageChest->chosenItem);
}
COMPONENT(ChestUI)
