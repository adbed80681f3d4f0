#include "npcs/packages/golden_package_ui.h"

#include "common/texts.h"
#include "coop/torvex_multiplayer.h"
#include "engine/animation/animator.h"
#include "engine/input/input_player.h"
#include "engine/log.h"
#include "npcs/item_info.h"
#include "npcs/packages/package.h"
#include "ui/gameplay_tools.h"
#include "ui/items/item_icon.h"
#include "ui/items/item_ui.h"

namespace {
constexpr int kMostSecondRolls = 50;
constexpr float kStickPushed = 0.9f;

const std::string& KindOf(const Ref<SceneObject>& item) {
    return item->GetComponent<ItemInfo>()->nameOfItem;
}

// Two equal items would be no choice.
Ref<SceneObject> RollOfferUnlike(const Ref<SceneObject>& first, Package& box) {
    for (int roll = 0; roll < kMostSecondRolls; ++roll) {
        const Ref<SceneObject> second = box.ChooseItem();
        if (!second) continue;
        if (KindOf(second) != KindOf(first)) return second;
        DestroyNow(second);
    }
    return {};
}
}

// Called once each time that a box opens this window, which then rolls what is on offer.
void GoldenPackageUI::SetDisplayedPackage(const Ref<InteractableItem>& item, int playerIndex) {
    OfferUI::SetDisplayedPackage(item, playerIndex);
    GenerateItems();
    SelectItem(0);
}

// Offers a choice of two items. The box has made the first one as it opened, and the second is rolled here. On a client
// they only stand in for those of the host, who hasn't told them yet.
void GoldenPackageUI::GenerateItems() {
    const Item first = package->instantiated;
    itemsInPackage = {first};
    if (const Item second = RollOfferUnlike(first, *package))
        itemsInPackage.push_back(second);
    else
        package->instantiated = first; // in place of the last roll, which is gone
    areOffersSettled_ = TorvexMultiplayer::IsHost();
}

// Makes the items that the text lists, but no more than the window can show.
std::vector<GoldenPackageUI::Item> GoldenPackageUI::ReadOffers(const std::string& json) const {
    std::vector<Item> offers;
    for (const std::string& entry : CommonTools::Split(json, '|')) {
        if (offers.size() == itemsButtons.size()) break;
        if (const Item offer = package->CreateShopItemFromString(entry, package->player)) offers.push_back(offer);
    }
    return offers;
}

// Shows the host's offers in place of those that this device has rolled meanwhile. If they can't be read, those stay.
void GoldenPackageUI::ChangeContent(const std::string& json) {
    areOffersSettled_ = true;
    package->jsonContent = json;
    package->overwrittenValues = true; // or the offers would get random properties besides the host's
    const std::vector<Item> offers = ReadOffers(json);
    if (offers.empty()) return LogWarning("The host's golden box holds nothing readable");
    ReplaceOffers(offers);
    SelectItem(0);
    if (IsOurs()) GameplayTools::HighlightFirstButton(Object());
}

void GoldenPackageUI::ReplaceOffers(const std::vector<Item>& offers) {
    const std::vector<Item> replaced = itemsInPackage;
    itemsInPackage = offers;
    package->instantiated = offers.back();
    for (const Item& offer : replaced) DestroyNow(offer);
}

void GoldenPackageUI::SelectItem(int itemIdx) {
    selectedItem = itemIdx;
    ShowOffer();
}

void GoldenPackageUI::OnMouseClickSelect(int itemIdx) {
    if (IsOurs() && itemIdx != selectedItem && itemIdx < std::ssize(itemsInPackage)) SelectItem(itemIdx);
}

// Shows each offer on its button, and describes the selected one.
void GoldenPackageUI::RefreshUI() {
    for (size_t i = 0; i < itemsButtons.size(); ++i) {
        const bool hasOffer = i < itemsInPackage.size();
        itemsButtons[i]->Object().SetActive(hasOffer);
        if (!hasOffer) continue;
        itemsButtons[i]->SetBool("Selected", int(i) == selectedItem);
        itemsInterfacePictures.at(i)->SetDisplayedObject(itemsInPackage[i], DisplayedHero());
    }
    var1Description->SetDisplayedObject(Offer(), DisplayedHero());
    var1Description->DisplayName(Offer());
    PointArrowAtSelected();
}

// The arrow is drawn for the first item, and mirrored for the second.
void GoldenPackageUI::PointArrowAtSelected() const {
    Vec3 scale = chooseRewardArrow->LocalScale();
    scale.x = std::abs(scale.x);
    if (selectedItem == 1) scale.x = -scale.x;
    chooseRewardArrow->SetLocalScale(scale);
}

// A push to the left selects the first item, and one to the right the second.
void GoldenPackageUI::Update() {
    const float push = CurrentController()->RawAxis("HorizontalMenu");
    if (push < -kStickPushed) OnMouseClickSelect(0);
    if (push > kStickPushed) OnMouseClickSelect(1);
    OfferUI::Update();
}

// Called for each step of the other device in this window, and does the same here. `json` depends on the step.
void GoldenPackageUI::RemoteActionTaken(int actionIndex, const std::string& json) {
    const bool areHostsOffers = actionIndex == kTwoItemsAction && TorvexMultiplayer::IsClient();
    if (areHostsOffers) ChangeContent(json);
    if (actionIndex == kAbsorbAction) doChooseInk();
    if (actionIndex == kAcceptAction) AcceptOfferNumber(json);
}

void GoldenPackageUI::AcceptOfferNumber(const std::string& text) {
    const std::optional<int> number = ParseIndex(text, int(itemsInPackage.size()));
    if (!number) return LogWarning("The other player took an offer that does not exist");
    selectedItem = *number;
    doAccept();
}
COMPONENT(GoldenPackageUI)
