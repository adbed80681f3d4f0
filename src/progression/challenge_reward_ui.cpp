#include "engine/log.h"
#include "engine/scenes/scene.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hazards/collectible.h"
#include "hazards/sketch_level_trap.h"
#include "hero/platformer_character_2d.h"
#include "progression/challenge_reward.h"
#include "ui/hud/challenge_views.h"
#include "ui/widgets/localized_text_label.h"

namespace {
std::string TaskOfSecretRoom() {
    const bool hadEnemies = bool(FindFirstIn<SketchLevelTrap>(Scenes::Active()));
    return LocalizedText(hadEnemies ? "UIEvent.Header.Enemies.Task" : "UIEvent.Header.Traps.Task");
}
}

void ChallengeRewardUI::Created() {
    for (const Ref<SceneObject>& box : {mixedRewardBox, inkRewardBox})
        std::ranges::copy(box->GetComponentsInChildren<Button>(kInactiveToo), std::back_inserter(rewardsbuttons));
}

void ChallengeRewardUI::Enabled() {
    InteractableItemUI::Enabled();
    reward = challengeReward->ink ? Reward::Ink : Reward::Mixed;
    ShowAmounts();
    ShowOrigin();
    RefreshButtons();
}

void ChallengeRewardUI::ShowAmounts() const {
    mixedRewardBox->SetActive(reward == Reward::Mixed);
    inkRewardBox->SetActive(reward == Reward::Ink);
    goldValueText->text = Join('+', challengeReward->goldReward);
    healthValueText->text = Join('+', Collectible::HealthFrom(challengeReward->healthReward));
    inkValueText->text = Join('+', challengeReward->inkReward);
    chooseRewardText->text = LocalizedText(reward == Reward::Ink ? "Challenge.YourReward" : "Package.Golden.Title");
    std::ranges::replace(chooseRewardText->text, '\n', ' ');
}

// A reward without a challenge is Fate's, who gives it in secret rooms.
void ChallengeRewardUI::ShowOrigin() const {
    if (const GameData::Challenge* challenge = challengeReward->challenge)
        ShowGiver(challenge->npcType, "Challenge.Completed", ChallengeTask(*challenge));
    else
        ShowGiver(NPCType::FateSketchTrap, "NPC.Fate.Name", TaskOfSecretRoom());
}

void ChallengeRewardUI::ShowGiver(NPCType giver, const std::string& titleKey, const std::string& task) const {
    ShowHeaderOf(npcHeaders, giver);
    titleText->localizedKey = titleKey;
    titleText->UpdateText();
    challengeDescription->text = task;
}

void ChallengeRewardUI::RefreshButtons() const {
    const SessionData::PlayerStats& life = DisplayedHero()->playerData;
    const bool isHurt = life.Health < life.MaxHealth;
    for (const Ref<Button>& button : rewardsbuttons) {
        const bool isOfUse = button != healthButton || isHurt;
        button->interactable = IsOurs() && isOfUse;
    }
}

void ChallengeRewardUI::Update() {
    RefreshButtons();
    InteractableItemUI::Update();
}

// A reward is either ink, or a choice among everything else. After the first choice nothing is on offer any more.
bool ChallengeRewardUI::IsOnOffer(int action) const {
    const bool isInkOffered = reward == Reward::Ink;
    const bool isInkChosen = action == kInkAction;
    return !IsClosing() && isInkChosen == isInkOffered;
}

// The player has chosen. The window closes on both devices, and whoever calls this pays what was chosen.
void ChallengeRewardUI::CloseWithChoice(int action) {
    TellPeer(action); // unless this is the other player's choice, which is only repeated here
    challengeReward->isTaken = true;
    challengeReward->PassTo(DisplayedHero());
    ExitUI();
}

// The hero gets what was chosen. If he won it in a secret room, it drops when the heroes are out of there.
void ChallengeRewardUI::Choose(ChallengeReward::SecretRewardToDropType type, int action) {
    if (!IsOnOffer(action)) return;
    CloseWithChoice(action);
    if (challengeReward->secretReward) {
        challengeReward->secretEnd = true;
        challengeReward->secretRewardToDropType = type;
    } else {
        challengeReward->Drop(type);
    }
}

void ChallengeRewardUI::PackageReward() {
    if (!IsOnOffer(kPackageAction)) return;
    CloseWithChoice(kPackageAction);
    challengeReward->StartLastingRoutine(challengeReward->PackageReward());
}

// The other player has chosen a reward in his copy of the window, and his choice is repeated here.
void ChallengeRewardUI::RemoteActionTaken(int actionIndex, const std::string&) {
    if (actionIndex == kInkAction) DropInk();
    if (actionIndex == kGoldAction) DropGold();
    if (actionIndex == kHealthAction) DropHealth();
    if (actionIndex == kPackageAction) PackageReward();
}
COMPONENT(ChallengeRewardUI)
