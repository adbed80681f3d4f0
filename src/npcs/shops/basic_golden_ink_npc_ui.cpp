#include "npcs/shops/basic_golden_ink_npc_ui.h"

#include "common/texts.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/ui/event_system.h"
#include "engine/ui/text.h"
#include "npcs/item_info.h"
#include "npcs/shops/basic_npc_package.h"
#include "ui/widgets/localized_text_label.h"

std::string BasicGoldenInkNpcUI::Gauge::TextAfter(int gain) const {
    return Join(std::min(value + gain, most), '/', most);
}

// Shows a button for each kit that is sold. Its text has the key `npcLanguageKey` with 1, 2 or 3 behind it.
void BasicGoldenInkNpcUI::ShowKits(const Ref<InteractableItem>& package, int playerIndex,
                                   std::string_view npcLanguageKey) {
    InteractableItemUI::SetDisplayedPackage(package, playerIndex);
    basicPackage = package->GetComponent<BasicNpcPackage>();
    basicPackage->player = DisplayedHero();
    const std::vector<Item>& kits = basicPackage->basicActionObjects;
    for (size_t i = 0; i < npcActionHorizontalButtons.size(); ++i) {
        NpcActionHorizontalButton& button = *npcActionHorizontalButtons[i];
        button.Object().SetActive(i < kits.size());
        if (i >= kits.size()) continue;
        std::string name = LocalizedText(Join(npcLanguageKey, i + 1));
        CommonTools::ReplaceAll(name, "[#V]", std::to_string(basicPackage->actionValues[i]));
        button.ConnectItem(kits[i], name, GetPrice(kits[i]), int(i));
    }
}

int BasicGoldenInkNpcUI::GetPrice(const Item& item) {
    return item->GetComponent<ItemInfo>()->GetPrice(true);
}

void BasicGoldenInkNpcUI::Enabled() {
    InteractableItemUI::Enabled();
    selectedButton = 0;
}

// Called in each frame. Shows what the hero lacks, and offers only kits that he needs for that.
void BasicGoldenInkNpcUI::Update() {
    if (IsClosing()) return;
    const Gauge gauge = ReadGauge();
    OfferNeededKits(gauge.Missing());
    ShowGauge(gauge);
    InteractableItemUI::Update();
}

// Shows how much health or armour the hero has, and how much he would have with the selected kit.
void BasicGoldenInkNpcUI::ShowGauge(const Gauge& gauge) const {
    const bool isFull = gauge.Missing() <= 0;
    fullAnimator->Object().SetActive(isFull); // a full hero can press no button, so this notice comes by itself
    playerValueText->text = gauge.TextAfter(/*gain=*/0);

    const Ref<EventSystem> events = EventSystem::Current();
    const bool isKitSelected = events && events->Selected();
    newValueText->Object().SetActive(isKitSelected && !isFull);
    const int gainOfKit = basicPackage->actionValues.at(size_t(selectedButton)); // the one that was selected last
    newValueText->text = gauge.TextAfter(gainOfKit);
}

// The kits are sorted by size. One is offered when the next smaller one would not be enough.
void BasicGoldenInkNpcUI::OfferNeededKits(int missing) {
    const auto& sizes = basicPackage->actionValues;
    int smallerKit = 0;
    for (size_t i = 0; i < std::min(sizes.size(), npcActionHorizontalButtons.size()); ++i) {
        const bool isNeeded = smallerKit < missing;
        const bool isForTest = i > 0 && DeveloperTools::automateLoading;
        npcActionHorizontalButtons[i]->active = isNeeded || isForTest;
        smallerKit = sizes[i];
    }
}

// Called when the hero wants to buy a kit. He gets only one, while the window closes, and none if he has no need of it.
void BasicGoldenInkNpcUI::DoAccept(const Item& chosenItem) {
    if (IsClosing()) return;
    const bool isFull = ReadGauge().Missing() <= 0;
    const bool isAutomatedRun = DeveloperTools::automateLoading; // which buys in any case
    if (isFull && !isAutomatedRun) return fullAnimator->SetTrigger("Show");
    textValueAnimator->SetTrigger("Show");
    ExitUI();
    InteractableItemUI::DoAccept(chosenItem);
}

// Each button has a number of its own among the actions. It is pressed here when the other player has pressed it.
void BasicGoldenInkNpcUI::RemoteActionTaken(int actionIndex, const std::string& json) {
    InteractableItemUI::RemoteActionTaken(actionIndex, json);
    for (const Ref<NpcActionHorizontalButton>& button : npcActionHorizontalButtons) {
        const bool isMeant = actionIndex == kFirstButtonAction + button->buttonIndex;
        if (isMeant && button->Object().IsActive()) button->AcceptItem();
    }
}

void BasicGoldenInkNpcUI::DoDefaultTestAction() {
    npcActionHorizontalButtons.at(0)->AcceptItem();
    ExitUI(); // gold may have been short
}
COMPONENT(BasicGoldenInkNpcUI)
