#include "npcs/blessings/package_monk.h"

#include "common/odds.h"
#include "core/run/session_data.h"
#include "engine/log.h"
#include "engine/objects/component_records.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "npcs/windows/npc_action_horizontal_button.h"
#include "ui/gameplay_tools.h"
#include "ui/widgets/localized_text_label.h"

namespace {
constexpr int kLeastCriticalChance = 31; // percent: below it, more critical damage would be of little use

// What a donation can bring. A player who has donated less than `beginnersGold` in all is spared the worst.
enum Outcome { kNothing, kNormalBlessing, kLargeBlessing, kLargestBlessing, kOutcomes };
struct DonationOdds {
    std::array<int, kOutcomes> weights;
    Outcome worst;
    int beginnersGold;
};
constexpr DonationOdds kDonationOdds[] = {
    {{10, 20, 10, 5}, kNothing, 100}, {{2, 10, 20, 10}, kNormalBlessing, 200}, {{0, 5, 10, 20}, kNormalBlessing, 300}};

// Returns how likely each outcome of a donation is. The worst one is impossible until the player has donated enough.
std::array<int, kOutcomes> OddsOf(const DonationOdds& donation) {
    std::array<int, kOutcomes> weights = donation.weights;
    const int donatedBefore = GameData::FindInstance()->heroStats[StatsNames::InkUsedForBlessings];
    const bool isBeginner = donatedBefore < donation.beginnersGold;
    if (isBeginner) weights[donation.worst] = 0;
    return weights;
}

std::array<float, 3> GradesOf(const PackageBlessing::BlessingProperty& entry) {
    return {entry.modifierValue, entry.largeModifierValue, entry.largestModifierValue};
}

// Lists what each `Outcome` gives of a blessing.
std::array<PackageMonk::Blessing, kOutcomes> OutcomesOf(const PackageBlessing::BlessingProperty& entry) {
    const auto [normal, large, largest] = GradesOf(entry);
    const auto graded = [&](float value) { return ItemInfo::Property{entry.modifier, value}; };
    return {std::nullopt, graded(normal), graded(large), graded(largest)};
}
}

// A blessing has to do something for the hero. One that he has already is only raised up to a limit.
bool PackageMonk::CanGive(const BlessingProperty& entry) const {
    GameData& profile = *GameData::FindInstance();
    const bool isForCriticalHits = entry.modifier == Modifier::CriticalDamage;
    if (isForCriticalHits && profile.CalculateBaseCriticalChance(player) < kLeastCriticalChance) return false;
    const bool isForSpeed = entry.modifier == Modifier::ReloadSpeed || entry.modifier == Modifier::FireRate;
    if (isForSpeed && profile.gameMode == GameData::GameMode::RhythmBased) return false; // the music sets the pace

    const ItemInfo::Property* owned = OwnedBlessing(entry.modifier, *player);
    if (!owned) return true;
    const float highestAfter = owned->modifierValue + entry.largestModifierValue;
    return highestAfter <= float(entry.maxBlessingValue);
}

// Draws what a donation of that size brings: nothing, or a blessing that suits the hero, in one of three grades.
PackageMonk::Blessing PackageMonk::ChooseProperty(int sizeOfBlessing) const {
    const std::array<int, kOutcomes> odds = OddsOf(kDonationOdds[sizeOfBlessing]);
    std::vector<Blessing> outcomes;
    std::vector<int> weights; // of each outcome
    for (const BlessingProperty& entry : blessingProperties) {
        if (!CanGive(entry)) continue;
        const std::array<Blessing, kOutcomes> ofBlessing = OutcomesOf(entry);
        outcomes.insert(outcomes.end(), ofBlessing.begin(), ofBlessing.end());
        weights.insert(weights.end(), odds.begin(), odds.end());
    }
    if (outcomes.empty()) return {};
    return outcomes.at(size_t(GameplayTools::ChooseFromOddsTable(weights)));
}

// Reads which blessing the other device has drawn, if any. Throws when the monk never gives such a one.
PackageMonk::Blessing PackageMonk::ReadBlessing(std::string_view json) const {
    if (json.empty()) return {};
    ItemInfo::Property blessing;
    FromJson(blessing, json);
    for (const BlessingProperty& entry : blessingProperties) {
        const bool isKnown =
            entry.modifier == blessing.modifier && std::ranges::count(GradesOf(entry), blessing.modifierValue) > 0;
        if (isKnown) return blessing;
    }
    throw GameError("the monk has no such blessing");
}

// Called for each donation. Sets `chosenProperty`, which is what it brings: a blessing or nothing. The device of the
// hero who gives draws that. The other one has got it as `json`, which is empty for nothing.
void PackageMonk::GetChosenBlessing(int sizeOfBlessing, std::optional<std::string_view> json) {
    const bool wasDrawnByPeer = json.has_value();
    chosenProperty = wasDrawnByPeer ? ReadBlessing(*json) : ChooseProperty(sizeOfBlessing);
    const bool wasGenerous = sizeOfBlessing != Small;
    if (wasGenerous) SessionData::FindInstance()->wasMonkPaidLastTime = true; // he is then likelier to come again
}

void PackageMonk::Accept(const Blessing& blessing) {
    EnsureHasBlessingItem();
    if (blessing) Bless(*blessing);
}

void PackageMonk::ChooseUI() {
    chosenProperty.reset();
    UseWindow("MonkUI");
}

std::string PackageMonk::GetBlessingContentJson() {
    return chosenProperty ? ::ToJson(*chosenProperty) : "";
}
COMPONENT(PackageMonk)

// Three donations to choose from, and then what came of it.
class MonkUI : public InteractableItemUI, public OfferListener {
public:
    std::vector<Ref<NpcActionHorizontalButton>> npcActionHorizontalButtons;
    Ref<SceneObject> buttonsPanel, rewardPanel;
    Ref<Label> rewardDescriptionText, rewardText;
    FIELDS(npcActionHorizontalButtons, buttonsPanel, rewardPanel, rewardDescriptionText, rewardText)
    OPERATIONS(OnClickExitButton)

    void SetDisplayedPackage(const Ref<InteractableItem>& package, int playerIndex) override {
        InteractableItemUI::SetDisplayedPackage(package, playerIndex);
        packageMonk = package->GetComponent<PackageMonk>();
        for (int size = 0; const Ref<NpcActionHorizontalButton>& button : npcActionHorizontalButtons) {
            button->ConnectItem({}, LocalizedText(Join("NPC.Monk.Donate", size + 1)),
                                packageMonk->blessingPriceList.at(size_t(size)), size);
            button->itemPrice->text = std::to_string(button->GetPrice()); // nothing, in the epilogue
            ++size;
        }
    }

    void Enabled() override {
        InteractableItemUI::Enabled();
        ShowResult(false);
    }

    void Update() override {
        InteractableItemUI::Update();
        rewardPanel->GetComponentInChildren<Button>(kInactiveToo)->interactable = IsOurs();
    }

    bool TakeOffer(int buttonIndex) override {
        if (IsOurs()) Donate(buttonIndex, {});
        return true;
    }

    // The monk stays for a hero who leaves without a donation.
    void ExitUI() override { HasDonated() ? OnClickExitButton() : InteractableItemUI::ExitUI(); }

    void OnClickExitButton() {
        if (IsClosing()) return;
        InteractableItemUI::ExitUI();
        TellPeer(kLeaveAction);
        packageMonk->Leave();
    }

    void RemoteActionTaken(int actionIndex, const std::string& json) override {
        InteractableItemUI::RemoteActionTaken(actionIndex, json);
        if (actionIndex == kLeaveAction) OnClickExitButton();
        const size_t bar = json.find('|');
        if (actionIndex != kDonateAction || bar == std::string::npos) return;
        if (const std::optional<int> size = ParseIndex(json.substr(0, bar), PackageMonk::kSizes))
            Donate(*size, std::string_view(json).substr(bar + 1));
    }

    void DoDefaultTestAction() override {
        TakeOffer(PackageMonk::Small);
        OnClickExitButton();
    }

private:
    bool HasDonated() const { return rewardPanel->IsActiveSelf(); }

    void Donate(int size, std::optional<std::string_view> peersDraw) {
        SessionData& session = *SessionData::FindInstance();
        const int price = npcActionHorizontalButtons.at(size_t(size))->GetPrice();
        if (HasDonated() || IsClosing() || !session.CanPay(price, RepeatsHost())) return;
        packageMonk->GetChosenBlessing(size, peersDraw);
        TellPeer(kDonateAction, Join(size, '|', packageMonk->GetBlessingContentJson()));
        packageMonk->Accept(packageMonk->chosenProperty);
        ShowResult(true);
        IgnorePressesFor(kGlance);
        ChangePackageContent();
        session.Pay(price, RepeatsHost());
        session.heroStats[StatsNames::InkUsedForBlessings] += price;
        GameData::FindInstance()->heroStats[StatsNames::InkUsedForBlessings] += price;
        GameplayTools::HighlightFirstButton(Object());
    }

    void ShowResult(bool isShown) {
        for (const Ref<NpcActionHorizontalButton>& button : npcActionHorizontalButtons) button->active = !isShown;
        buttonsPanel->SetActive(!isShown);
        rewardPanel->SetActive(isShown);
    }

    void ChangePackageContent() {
        const PackageMonk::Blessing& blessing = packageMonk->chosenProperty;
        rewardDescriptionText->text = LocalizedText(blessing ? "NPC.Monk.BlessingReceived" : "NPC.Monk.NoBlessing");
        rewardText->Object().SetActive(blessing.has_value());
        if (blessing) rewardText->text = PackageBlessing::Describe(*blessing);
    }

    Ref<PackageMonk> packageMonk;
};
COMPONENT(MonkUI)
