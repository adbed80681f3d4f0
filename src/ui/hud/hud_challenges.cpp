// The HUD's slots for running challenges, and the banner that announces how one has ended.
#include "common/button_glyphs.h"
#include "common/colors.h"
#include "common/search.h"
#include "coop/torvex_multiplayer.h"
#include "engine/animation/animator.h"
#include "engine/time.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "ui/hud/challenge_views.h"
#include "ui/hud/in_game_ui.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

namespace {
constexpr float kSuccessBannerTime = 9, kFailureBannerTime = 5; // seconds
constexpr Color kFailureTitle{1, 0, 0, 1};
constexpr const char* kWinnerPrefixes[] = {"<color=#FFAE00>P1</color> ", "<color=#54C300>P2</color> "};

void ShowIconOf(NPCType npc, const std::vector<InGameUI::NPCIcon>& icons, Image& image) {
    for (const InGameUI::NPCIcon& entry : icons)
        if (entry.npc == npc) image.sprite = entry.icon;
}

bool IsSameOutcome(const SessionData::CompletedChallenge& a, const SessionData::CompletedChallenge& b) {
    return a.challenge == b.challenge && a.challengeReward == b.challengeReward &&
           a.challengeFailed == b.challengeFailed;
}

std::string RewardLine(const SessionData::CompletedChallenge& outcome) {
    GameData& profile = *GameData::FindInstance();
    const GameData::Challenge* challenge = outcome.challenge;
    if (UIButtons::IsHiddenForDevelopers()) return "";
    if (profile.IsOfLentWeapon(*challenge)) return LocalizedText("Challenge.Weapon.Reward");
    if (challenge->npcType == NPCType::Death) return "";
    std::string line = LocalizedText("Challenge.Reward");
    if (const std::string prize = ChallengeText(*challenge, ".Reward"); !prize.empty()) line += ": " + prize;
    const size_t winner = size_t(outcome.challengedPlayerIdx);
    const bool namesWinner =
        SessionData::FindInstance()->IsCoOp() && outcome.challengeReward && winner < std::size(kWinnerPrefixes);
    return namesWinner ? kWinnerPrefixes[winner] + line : line;
}
}

Ref<ChallengeProgresUi> InGameUI::StartChallengeUI(GameData::Challenge& challenge) {
    Ref<ChallengeProgresUi> slot;
    for (const Ref<SceneObject>& object : npcChallengesInteraceObjects) {
        const Ref<ChallengeProgresUi> each = object->GetComponent<ChallengeProgresUi>();
        if (each->currentlyDisplayedChallenge == &challenge) return each;
        if (!slot && !each->isActive) slot = each;
    }
    if (!slot) return nullptr;

    const auto is = [&](GameData::ChallengeType type) {
        return &challenge == &GameData::FindInstance()->challenges[Index(type)];
    };
    slot->Object().SetActive(true);
    slot->isActive = challenge.uiActive = true;
    slot->currentlyDisplayedChallenge = &challenge;
    slot->progressText->Object().SetActive(!is(GameData::ChallengeType::PageClearWithoutHit));
    slot->alternativeProgressText->Object().SetActive(false);
    slot->externalProgressSource = is(GameData::ChallengeType::SpeedChallenge2);
    slot->GetComponentInChildren<LocalizedTextLabel>(kInactiveToo)->localizedKey = "Challenge." + challenge.name;
    slot->GetComponentInChildren<LocalizedTextLabel>(kInactiveToo)->UpdateText();
    ShowIconOf(challenge.npcType, slot->npcIconsList, *slot->challengeNpcIcon);
    return slot;
}

// The banner shows the newest outcome: until its reward is taken, or for some seconds when it has none.
void InGameUI::AnnounceChallenges() {
    auto& outcomes = SessionData::FindInstance()->activeChallengeRewards;
    auto& shown = displayedLastFrameChallengeToBeRewarded;
    if (shown) {
        if (!shown->challengeReward) bannerTimeLeft_ -= Time::Delta();
        if (bannerTimeLeft_ > 0 && !ChallengeRewardReceived()) return;
        ForceHideChallangeCompleteGui();
        if (!shown->challengeReward)
            std::erase_if(outcomes, [&](const auto& outcome) { return IsSameOutcome(outcome, *shown); });
        shown.reset();
    } else if (!outcomes.empty() && challengeCompleteGui) {
        const SessionData::CompletedChallenge& newest = outcomes.back();
        if (!newest.challengeFailed && newest.challenge->npcType == NPCType::StreamPageChallenge) return;
        shown = newest;
        bannerTimeLeft_ = newest.challengeFailed ? kFailureBannerTime : kSuccessBannerTime;
        challengeCompleteGui->SetActive(true);
        WriteChallengeBanner();
        challengeCompleteGui->GetComponentInChildren<Animator>(kInactiveToo)->SetBool("Visible", true);
    }
}

bool InGameUI::ChallengeRewardReceived() const {
    const auto& outcomes = SessionData::FindInstance()->activeChallengeRewards;
    const auto& shown = displayedLastFrameChallengeToBeRewarded;
    return outcomes.empty() || (shown && !IsSameOutcome(outcomes.back(), *shown));
}

void InGameUI::WriteChallengeBanner() const {
    const SessionData::CompletedChallenge& outcome = *displayedLastFrameChallengeToBeRewarded;
    const auto part = [this](const char* name) { return CommonTools::FindInHierarchy(challengeCompleteGui, name); };
    ShowIconOf(outcome.challenge->npcType, npcChallengeCompleteIconsList, *part("NPC")->GetComponent<Image>());
    Label& title = *part("Txt_Title")->GetComponent<Label>();
    title.text = LocalizedText(outcome.challengeFailed ? "Challenge.Failed" : "Challenge.Completed");
    title.color = outcome.challengeFailed ? kFailureTitle : CommonTools::uiYellowColor;
    const std::string rewardLine = outcome.challengeFailed ? "" : RewardLine(outcome);
    const Ref<PlatformerCharacter2D> winner =
        SessionData::FindInstance()->players.at(size_t(outcome.challengedPlayerIdx));
    const Ref<SceneObject> reward = part("Txt_Reward");
    CommonTools::ShowActionGlyphs(reward->GetComponent<Label>(), rewardLine,
                                  winner->isLocalPlayer ? winner : TorvexMultiplayer::GetLocalPlayer());
    reward->Parent()->SetActive(!rewardLine.empty());
}

void InGameUI::ForceHideChallangeCompleteGui() const {
    if (challengeCompleteGui)
        challengeCompleteGui->GetComponentInChildren<Animator>(kInactiveToo)->SetBool("Visible", false);
}
