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
#include "hero/platformer_2d_user_control.h"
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
}

void ShopUI::Enabled() {
    SessionData::FindInstance()->player->ResetRecentlyConsumedInk();
    PayingUI::Enabled();
    SetShown(tutorial, ExplainsGold() && !TutorialUI::WasFollowed(TutorialUI::Hint::Shop));
    selectedItem = -1;
    // Whoever leaves a shop there without a choice doesn't get another one. So no key may close it unread.
    const bool opensOnlyOnce = World::FindInstance()->worldIndex >= kEpilogue;
    if (opensOnlyOnce && !OpensUnasked()) IgnorePressesFor(kGlance);
}

std::string_view ShopUI::GreetingKey() const {
    return currency == Currency::GoldenInk ? "NPC.Inkmaster.GreetingShop" : "NPC.Vlad.GreetingShop";
}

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
    selectedItem = -1;
    StartRoutine(SelectFirstForSale());
}

// Shows the shop as it is for the displayed hero: his discount, the ware that he gets for nothing, and gold coins.
void ShopUI::ShopState() {
    const Ref<PlatformerCharacter2D> hero = DisplayedHero();
    package->LowerPrices(ItemValue(hero, Modifier::LowerShopPrices));
    const bool isLucky = IsGeneralStore() && ItemValue(hero, Modifier::RandomFreeItemInShop) > 0;
    randomFreeItem = isLucky ? package->LuckySlot() : -1;

    const bool takesCoins = IsGeneralStore() && !IsInEpilogue();
    OfferGoldCoins(takesCoins && CheckItemGoldCoin());
    for (int i = 0; i < std::ssize(slots); ++i) ShowSlot(i);
}

void ShopUI::ShowSlot(int itemIndex) {
    const Slot& slot = slots[size_t(itemIndex)];
    const bool isStocked = itemIndex < std::ssize(package->itemsInShop), isForSale = package->IsForSale(itemIndex);
    slot.button->Object().SetActive(isStocked);
    if (!isStocked) return;
    const Item item = package->itemsInShop[size_t(itemIndex)];
    slot.button->interactable = isForSale && IsOurs();
    slot.icon->SetDisplayedObject(item, DisplayedHero());
    if (!isForSale) slot.icon->DeactivateDisplayedValue();
    slot.sold->SetActive(!isForSale && (IsGeneralStore() || !IsInEpilogue()));

    const int price = GetPrice(item);
    ShowPrice(*slot.price, *slot.currencyIcon, price, isForSale && !CanPay(price));
    if (itemIndex == randomFreeItem) slot.price->text = LocalizedText("ShopUI.FreeItem");
    slot.price->GetComponentInParent<CanvasGroup>(kInactiveToo)->alpha = isForSale ? 1 : kSoldPriceAlpha;
}

int ShopUI::GetPrice(const Item& item) {
    const auto place = std::ranges::find(package->itemsInShop, item);
    const auto itemIndex = place - package->itemsInShop.begin();
    if (place == package->itemsInShop.end() || itemIndex == randomFreeItem) return 0;
    return package->itemsPrices.at(size_t(itemIndex));
}

Routine ShopUI::SelectFirstForSale() {
    co_await EndOfFrame();
    const auto first = std::ranges::find(package->isItemAvaiable, true);
    const int itemIndex = first == package->isItemAvaiable.end() ? 0 : int(first - package->isItemAvaiable.begin());
    if (package->IsForSale(itemIndex) && IsOurs()) slots.at(size_t(itemIndex)).button->Select();
    selectedItem = -1;
    ShowDesription(itemIndex);
}

void ShopUI::ShowDesription(int itemIndex) {
    if (std::exchange(selectedItem, itemIndex) == itemIndex) return;
    var1Destription->Object().SetActive(package->IsForSale(itemIndex));
    if (!package->IsForSale(itemIndex)) return HideComparison();
    ShowComparison(package->itemsInShop[size_t(itemIndex)], DisplayedHero());
    RefreshUI();
}

void ShopUI::RefreshUI() {
    if (!package || !package->IsForSale(selectedItem)) return;
    const Item item = package->itemsInShop[size_t(selectedItem)];
    var1Destription->SetDisplayedObject(item, DisplayedHero());
    var1Destription->DisplayName(item);
    for (int i = 0; i < std::ssize(slots); ++i) ShowSlot(i);
}

void ShopUI::SwapPlayer() {
    PayingUI::SwapPlayer();
    ShopState();
    ShowDesription(std::exchange(selectedItem, -1));
}

// Buys the ware, or refuses when it is sold or too dear.
void ShopUI::doAccept(int itemIndex) {
    if (!Object().IsActive() || size_t(itemIndex) >= package->itemsInShop.size()) return;
    const int price = GetPrice(package->itemsInShop[size_t(itemIndex)]);
    const bool paysWithCoin = hasFreeItem && price > 0;
    if (package->IsForSale(itemIndex) && CanPay(price)) {
        TellPeer(kAcceptAction, std::to_string(itemIndex));
        SoundTrigger::PlayUISound("event:/UserInterface/Shop/Buy", kTillVolume);
        if (currency == Currency::GoldenInk && !paysWithCoin) CountGoldSpent(price);
        Pay(price);
        BuyItem(itemIndex);
        if (paysWithCoin) return; // no gold was spent that could be reported
    } else {
        Refuse(*slots.at(size_t(itemIndex)).price);
    }
    ReportSale(price); // or that somebody would have liked to buy
    DisplayedHero()->userControl->uiBlockJump = true;
}

void ShopUI::BuyItem(int itemIndex) {
    package->DropHealthByChance();
    package->wasFreeItemTaken |= itemIndex == randomFreeItem;
    package->Accept(itemIndex);
    InteractableItem::AssignUIControl(DisplayedHero()); // the hand-over has given it back to both players
    ShowWares();
    IgnorePressesFor(kDoubleClick);
}

bool ShopUI::CanReroll() const {
    if (!IsGeneralStore() || SessionData::FindInstance()->IsCoOp() || package->isGoingToBeDestroyed) return false;
    return IsForTrailers() || (!package->rerolled && ItemValue(DisplayedHero(), Modifier::RerollShop) > 0);
}

void ShopUI::RerollShop() {
    if (!CanReroll()) return;
    package->overwrittenValues = false; // or a continued shop would read its old wares again
    package->GenerateNewItems();
    package->rerolled = true;
    HideComparison();
    ShowWares();
    IgnorePressesFor(kDoubleClick);
}

// Only who plays alone may reroll, so that prompt takes the place of the one for swapping heroes.
void ShopUI::UpdateSwapButton(int swapButtonNumber) {
    if (!CanReroll()) return PayingUI::UpdateSwapButton(swapButtonNumber);
    const Ref<SceneObject> prompt = buttons->LeftButtons.at(size_t(swapButtonNumber));
    if (!prompt->IsActiveSelf())
        buttons->Offer(prompt, {"Reroll", kRerollImage, kRerollActionId}, *this, [this] { RerollShop(); });
}

void ShopUI::RefreshSideUIButtons() {
    const Ref<SceneObject> buy = buttons->RightButtons.at(0);
    if (!IsOurs() || package->emptyShop)
        buttons->DeactivateButton(buy);
    else if (!buy->IsActiveSelf()) // the epilogue's shops give presents
        ShowConfirmPrompt(*this, !IsInEpilogue() ? "Buy" : "Select", [this] { doAccept(selectedItem); });
}

void ShopUI::Update() {
    const Ref<InputPlayer> controllerBefore = CurrentController();
    const bool wasOurs = IsOurs();
    // A click beside the slots clears the selection, but the player still looks at the same ware.
    if (EventSystem::IsNothingSelected() && wasOurs && package->IsForSale(selectedItem))
        slots.at(size_t(selectedItem)).button->Select();

    PayingUI::Update(); // may close the window, or hand it over to the other hero
    if (!Object().IsActive()) return;
    RefreshSideUIButtons();
    const bool wasHandedOver = controllerBefore != CurrentController();
    if (!wasOurs || wasHandedOver) return;
    if (WasPressed("Submit")) doAccept(selectedItem);
    if (WasPressed("MenuAdditionalAction2")) RerollShop();
}

void ShopUI::ExitShop() {
    if (!Object().IsActive()) return;
    TellPeer(kLeaveShopAction);
    Object().SetActive(false);
    if (ExplainsGold()) TutorialUI::SetFollowed(TutorialUI::Hint::Shop);
    package->RestoreUIControl();
    ReturnToPlay();
}

void ShopUI::RemoteActionTaken(int actionIndex, const std::string& json) {
    PayingUI::RemoteActionTaken(actionIndex, json);
    if (actionIndex == kLeaveShopAction) ExitShop();
    if (actionIndex == kAcceptAction) doAccept(ParseIndex(json, int(slots.size())).value_or(-1));
    if (actionIndex == kWaresAction) {
        if (TorvexMultiplayer::IsHost() || json.empty()) return LogWarning("Dropped wares that are not the host's");
        package->jsonItemsString = json;
        package->overwrittenValues = true;
        package->GenerateNewItems();
        HideComparison();
        ShowWares();
    }
}

void ShopUI::DoDefaultTestAction() {
    if (package->IsForSale(0)) BuyItem(0);
    ExitShop();
}
COMPONENT(ShopUI)
