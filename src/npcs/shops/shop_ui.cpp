#include "npcs/shops/shop_ui.h"

#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "engine/log.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "npcs/item_info.h"
#include "npcs/shops/package_shop.h"
#include "npcs/windows/confirm_prompt.h"
#include "presentation/sound/sound_trigger.h"
#include "progression/tutorial_ui.h"
#include "ui/items/item_icon.h"
#include "ui/items/item_ui.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"
#include "world/world.h"

namespace {
constexpr int kRerollImage = 3, kRerollActionId = 12; // of the prompt
constexpr float kSoldPriceAlpha = 0.5f;
constexpr int kNoSlot = -1;
}

// Called when the shop's window opens.
void ShopUI::Enabled() {
    SessionData::FindInstance()->player->ResetRecentlyConsumedInk(); // pays him the ink of his last combo
    PayingUI::Enabled();
    const bool isPlayersFirstShop = !TutorialUI::WasFollowed(TutorialUI::Hint::Shop);
    SetShown(tutorial, ExplainsGold() && isPlayersFirstShop);
    selectedItem = kNoSlot;
    // Whoever leaves a shop there without a choice doesn't get another one. So no key may close it unread.
    const bool opensOnlyOnce = World::FindInstance()->worldIndex >= kEpilogue;
    if (opensOnlyOnce && !OpensUnasked()) IgnorePressesFor(kGlance);
}

std::string_view ShopUI::GreetingKey() const {
    return currency == Currency::GoldenInk ? "NPC.Inkmaster.GreetingShop" : "NPC.Vlad.GreetingShop";
}

// Called when the window opens for a shop. It has a shopkeeper and a greeting for each currency.
void ShopUI::SetDisplayedPackage(const Ref<InteractableItem>& shop, int playerIndex) {
    PayingUI::SetDisplayedPackage(shop, playerIndex);
    package = shop->GetComponent<PackageShop>();
    package->player = DisplayedHero();
    for (size_t i = 0; i < shopmasterObjects.size(); ++i) shopmasterObjects[i]->SetActive(i == Index(currency));
    inkMasterText->text = LocalizedText(GreetingKey());
    ShowWares();
}

void ShopUI::ShowWares() {
    ShopState();
    selectedItem = kNoSlot;
    StartRoutine(SelectFirstForSale());
}

// Shows all wares, with what they cost the window's hero. Called when the window opens or is handed over, and after
// each purchase. What he pays has to be settled before the slots show it.
void ShopUI::ShopState() {
    LowerPricesFor(*DisplayedHero());
    const bool takesCoins = IsGeneralStore() && !IsInEpilogue();
    OfferGoldCoins(takesCoins);
    for (int i = 0; i < std::ssize(slots); ++i) ShowSlot(i);
}

// Some heroes pay less, and some get one of the wares for nothing. The shop keeps the best discount that it has given.
void ShopUI::LowerPricesFor(const PlatformerCharacter2D& hero) {
    package->LowerPrices(ItemValue(hero, Modifier::LowerShopPrices));
    const bool isLucky = IsGeneralStore() && ItemValue(hero, Modifier::RandomFreeItemInShop) > 0;
    randomFreeItem = isLucky ? package->LuckySlot() : kNoSlot;
}

// Shows a ware on its button, with its price. One that is sold stays there, but can't be selected.
void ShopUI::ShowSlot(int itemIndex) {
    const Slot& slot = slots[size_t(itemIndex)];
    const bool hasWare = itemIndex < std::ssize(package->itemsInShop);
    slot.button->Object().SetActive(hasWare);
    if (!hasWare) return;
    const bool isForSale = package->IsForSale(itemIndex);
    slot.button->interactable = isForSale && IsOurs();
    slot.icon->SetDisplayedObject(package->itemsInShop[size_t(itemIndex)], DisplayedHero());
    if (!isForSale) slot.icon->DeactivateDisplayedValue();
    const bool marksSold = IsGeneralStore() || !IsInEpilogue();
    slot.sold->SetActive(!isForSale && marksSold);
    ShowPriceIn(slot, itemIndex);
}

// A ware that is sold keeps its price, but pale.
void ShopUI::ShowPriceIn(const Slot& slot, int itemIndex) {
    const int price = GetPrice(package->itemsInShop[size_t(itemIndex)]);
    const bool isForSale = package->IsForSale(itemIndex);
    const bool isTooDear = isForSale && !CanPay(price);
    ShowPrice(*slot.price, *slot.currencyIcon, price, isTooDear);
    if (itemIndex == randomFreeItem) slot.price->text = LocalizedText("ShopUI.FreeItem");
    slot.price->GetComponentInParent<CanvasGroup>(kInactiveToo)->alpha = isForSale ? 1 : kSoldPriceAlpha;
}

// Returns 0 for the ware that a lucky hero gets for nothing, and for what isn't sold here.
int ShopUI::GetPrice(const Item& item) {
    const auto place = std::ranges::find(package->itemsInShop, item);
    const bool isSoldHere = place != package->itemsInShop.end();
    const auto itemIndex = place - package->itemsInShop.begin();
    if (!isSoldHere || itemIndex == randomFreeItem) return 0;
    return package->itemsPrices.at(size_t(itemIndex));
}

// Selects and describes the first ware that isn't sold yet. When all are sold, the description disappears.
Routine ShopUI::SelectFirstForSale() {
    co_await EndOfFrame();
    const auto first = std::ranges::find(package->isItemAvaiable, true);
    const bool isAllSold = first == package->isItemAvaiable.end();
    const int itemIndex = isAllSold ? 0 : int(first - package->isItemAvaiable.begin());
    if (package->IsForSale(itemIndex) && IsOurs()) slots.at(size_t(itemIndex)).button->Select();
    DescribeAnew(itemIndex);
}

// Describes a ware, even if it is the one that is described already.
void ShopUI::DescribeAnew(int itemIndex) {
    selectedItem = kNoSlot;
    ShowDesription(itemIndex);
}

// Called when a ware is selected. It is described, and compared with what the hero has, unless it is sold.
void ShopUI::ShowDesription(int itemIndex) {
    if (itemIndex == selectedItem) return;
    selectedItem = itemIndex;
    var1Destription->Object().SetActive(package->IsForSale(itemIndex));
    if (!package->IsForSale(itemIndex)) return HideComparison();
    ShowComparison(package->itemsInShop[size_t(itemIndex)], DisplayedHero());
    RefreshUI();
}

// Describes the selected ware for the hero whose window it is.
void ShopUI::RefreshUI() {
    if (!package || !package->IsForSale(selectedItem)) return;
    const Item item = package->itemsInShop[size_t(selectedItem)];
    var1Destription->SetDisplayedObject(item, DisplayedHero());
    var1Destription->DisplayName(item);
    for (int i = 0; i < std::ssize(slots); ++i) ShowSlot(i);
}

// The window goes on for the other hero, for whom prices and comparisons may be different.
void ShopUI::SwapPlayer() {
    PayingUI::SwapPlayer();
    ShopState();
    DescribeAnew(selectedItem);
}

// Called when the player wants to buy a ware. He is refused when it is sold or too dear.
void ShopUI::doAccept(int itemIndex) {
    const bool isWare = size_t(itemIndex) < package->itemsInShop.size();
    if (!Object().IsActive() || !isWare) return;
    const int price = GetPrice(package->itemsInShop[size_t(itemIndex)]);
    const bool canBuy = package->IsForSale(itemIndex) && CanPay(price);
    if (canBuy) {
        TellPeer(kAcceptAction, std::to_string(itemIndex));
        TakeMoney(price);
        BuyItem(itemIndex);
    } else {
        ReportSale(price); // also what somebody would have liked to buy
        Refuse(*slots.at(size_t(itemIndex)).price);
    }
}

// The hero pays for a ware, with a gold coin if he has one.
void ShopUI::TakeMoney(int price) {
    SoundTrigger::PlayUISound("event:/UserInterface/Shop/Buy", kTillVolume);
    if (!TakesCoinFor(price)) NoteSale(price); // coins don't count in the statistics
    Pay(price);
}

void ShopUI::NoteSale(int price) const {
    ReportSale(price);
    if (currency == Currency::GoldenInk) CountGoldSpent(price);
}

// Hands over a ware that is paid for. The window stays open for the others.
void ShopUI::BuyItem(int itemIndex) {
    package->DropHealthByChance();
    if (itemIndex == randomFreeItem) package->wasFreeItemTaken = true; // or ShowWares would make another one free
    package->Accept(itemIndex);
    InteractableItem::AssignUIControl(DisplayedHero()); // the shop has let both players steer again
    ShowWares();
    IgnorePressesFor(kDoubleClick); // or a quick second press would buy the ware that is selected now
}

bool ShopUI::CanReroll() const {
    if (!IsGeneralStore() || SessionData::FindInstance()->IsCoOp() || package->isGoingToBeDestroyed) return false;
    return IsForTrailers() || (!package->rerolled && ItemValue(DisplayedHero(), Modifier::RerollShop) > 0);
}

// Replaces all wares by others, which some heroes may do once in each shop.
void ShopUI::RerollShop() {
    if (!CanReroll()) return;
    package->rerolled = true;
    package->overwrittenValues = false; // or a continued shop would read its old wares again
    RenewWares();
    IgnorePressesFor(kDoubleClick);
}

void ShopUI::RenewWares() {
    package->GenerateNewItems();
    HideComparison();
    ShowWares();
}

// Called in each frame. A hero who plays alone has nobody to whom he could hand the window over. If he may exchange the
// wares, that has its prompt where the other one would be.
void ShopUI::UpdateSwapButton(int place) {
    if (!CanReroll()) return PayingUI::UpdateSwapButton(place);
    const Ref<SceneObject> prompt = buttons->LeftButtons.at(size_t(place));
    if (!prompt->IsActiveSelf())
        buttons->Offer(prompt, {"Reroll", kRerollImage, kRerollActionId}, *this, [this] { RerollShop(); });
}

// Shows the prompt that buys the selected ware, as long as there is any.
void ShopUI::RefreshSideUIButtons() {
    const Ref<SceneObject> prompt = buttons->RightButtons.at(0);
    if (!IsOurs() || package->emptyShop) return buttons->DeactivateButton(prompt);
    if (prompt->IsActiveSelf()) return;
    const char* const action = IsInEpilogue() ? "Select" : "Buy"; // the epilogue's shops give presents
    ShowConfirmPrompt(*this, action, [this] { doAccept(selectedItem); });
}

// A click beside the slots clears the selection, but the player still looks at the same ware.
void ShopUI::KeepSelection() const {
    const bool looksAtWare = IsOurs() && package->IsForSale(selectedItem);
    if (looksAtWare && EventSystem::IsNothingSelected()) slots.at(size_t(selectedItem)).button->Select();
}

// Called in each frame while the window is open.
void ShopUI::Update() {
    KeepSelection();
    const Ref<InputPlayer> buyer = IsOurs() ? CurrentController() : nullptr;
    PayingUI::Update(); // may close the window, or hand it over to the other hero
    const bool hasClosed = !Object().IsActive();
    if (hasClosed) return;
    RefreshSideUIButtons();
    const bool isStillHis = buyer && buyer == CurrentController();
    if (isStillHis) ListenForKeys(); // the press that hands the window over does nothing else
}

void ShopUI::ListenForKeys() {
    if (WasPressed("Submit")) doAccept(selectedItem);
    if (WasPressed("MenuAdditionalAction2")) RerollShop();
}

// Closes the window at once, on both devices.
void ShopUI::ExitShop() {
    if (!Object().IsActive()) return;
    TellPeer(kLeaveShopAction);
    Object().SetActive(false);
    if (ExplainsGold()) TutorialUI::SetFollowed(TutorialUI::Hint::Shop);
    package->RestoreUIControl();
    ReturnToPlay();
}

// Does what the other device has done in this shop.
void ShopUI::RemoteActionTaken(int actionIndex, const std::string& json) {
    PayingUI::RemoteActionTaken(actionIndex, json);
    if (actionIndex == kLeaveShopAction) ExitShop();
    if (actionIndex == kWaresAction) TakeHostsWares(json);
    if (actionIndex == kAcceptAction) {
        const std::optional<int> bought = ParseIndex(json, int(slots.size()));
        if (bought) doAccept(*bought);
    }
}

// A client has rolled wares of its own, which the host's replace.
void ShopUI::TakeHostsWares(const std::string& json) {
    if (TorvexMultiplayer::IsHost() || json.empty()) return LogWarning("Dropped wares that are not the host's");
    package->jsonItemsString = json;
    package->overwrittenValues = true; // so that the text is read, instead of rolling again
    RenewWares();
}

void ShopUI::DoDefaultTestAction() {
    if (package->IsForSale(0)) BuyItem(0);
    ExitShop();
}
COMPONENT(ShopUI)
