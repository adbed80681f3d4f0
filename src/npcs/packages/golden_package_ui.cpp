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

void GoldenPackageUI::SetDisplayedPackage(const Ref<InteractableItem>& item, int playerIndex) {
    OfferUI::SetDisplayedPackage(item, playerIndex);
    GenerateItems();
    SelectItem(0);
}

// The box has made the first offer as it opened.
void GoldenPackageUI::GenerateItems() {
    const Item first = package->instantiated;
    const Item second = RollOfferUnlike(first, *package);
    itemsInPackage = {first};
    if (second) itemsInPackage.push_back(second);
    package->instantiated = itemsInPackage.back(); // not an offer that was rolled in vain
    areOffersSettled_ = TorvexMultiplayer::IsHost();
}

// Shows the host's offers in place of those that this device has rolled meanwhile.
void GoldenPackageUI::ChangeContent(const std::string& json) {
    areOffersSettled_ = true;
    package->jsonContent = json;
    package->overwrittenValues = true; // or the offers would get random properties besides the host's
    std::vector<Item> offers;
    for (const std::string& entry : CommonTools::Split(json, '|')) {
        if (offers.size() == itemsButtons.size()) break;
        if (const Item offer = package->CreateShopItemFromString(entry, package->player)) offers.push_back(offer);
    }
    if (offers.empty()) return LogWarning("The host's golden box holds nothing readable");

    const std::vector<Item> standIns = itemsInPackage;
    itemsInPackage = offers;
    for (const Item& standIn : standIns) DestroyNow(standIn);
    package->instantiated = itemsInPackage.back();
    SelectItem(0);
    if (IsOurs()) GameplayTools::HighlightFirstButton(Object());
}

void GoldenPackageUI::SelectItem(int itemIdx) {
    selectedItem = itemIdx;
    ShowOffer();
}

void GoldenPackageUI::OnMouseClickSelect(int itemIdx) {
    if (IsOurs() && itemIdx != selectedItem && itemIdx < std::ssize(itemsInPackage)) SelectItem(itemIdx);
}

void GoldenPackageUI::RefreshUI() {
    for (size_t i = 0; i < itemsButtons.size(); ++i) {
        itemsButtons[i]->Object().SetActive(i < itemsInPackage.size());
        if (i >= itemsInPackage.size()) continue;
        itemsButtons[i]->SetBool("Selected", int(i) == selectedItem);
        itemsInterfacePictures.at(i)->SetDisplayedObject(itemsInPackage[i], DisplayedHero());
    }
    var1Description->SetDisplayedObject(Offer(), DisplayedHero());
    var1Description->DisplayName(Offer());
    const Vec3 scale = chooseRewardArrow->LocalScale();
    chooseRewardArrow->SetLocalScale({std::abs(scale.x) * (selectedItem == 1 ? -1.f : 1.f), scale.y, scale.z});
}

void GoldenPackageUI::Update() {
    if (const float push = CurrentController()->RawAxis("HorizontalMenu"); std::abs(push) > kStickPushed)
        OnMouseClickSelect(push < 0 ? 0 : 1);
    OfferUI::Update();
}

void GoldenPackageUI::RemoteActionTaken(int actionIndex, const std::string& json) {
    if (actionIndex == kAbsorbAction) doChooseInk();
    if (actionIndex == kTwoItemsAction && TorvexMultiplayer::IsClient()) ChangeContent(json);
    if (actionIndex != kAcceptAction) return;
    const std::optional<int> taken = ParseIndex(json, int(itemsInPackage.size()));
    if (!taken) return LogWarning("The other player took an offer that does not exist");
    selectedItem = *taken;
    doAccept();
}
COMPONENT(GoldenPackageUI)
