// The HUD's slots for running challenges, and the banner that announces how one has ended.
#include "common/button_glyphs.h"
#include "common/colors.h"
#include "common/search.h"
#include "coop/torvex_multiplayer.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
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

// Two heroes read which of them the reward is for.
std::string_view WinnerPrefix(const SessionData::CompletedChallenge& outcome) {
    const size_t winner = size_t(outcome.challengedPlayerIdx);
    const bool isForOneOfTwo = SessionData::FindInstance()->IsCoOp() && outcome.challengeReward;
    return isForOneOfTwo && winner < std::size(kWinnerPrefixes) ? kWinnerPrefixes[winner] : "";
}

// Returns what the banner promises for a challenge that was won, and with which button the hero takes it. Returns
// nothing if there is no reward to take, or while developers hide all that speaks of buttons.
std::string RewardLine(const SessionData::CompletedChallenge& outcome) {
    const GameData::Challenge& challenge = *outcome.challenge;
    if (UIButtons::IsHiddenForDevelopers()) return "";
    if (GameData::FindInstance()->IsOfLentWeapon(challenge)) return LocalizedText("Challenge.Weapon.Reward");
    if (challenge.npcType == NPCType::Death) return ""; // he gives no reward

    std::string line = LocalizedText("Challenge.Reward");
    const std::string prize = ChallengeText(challenge, ".Reward");
    if (!prize.empty()) line += ": " + prize;
    return Join(WinnerPrefix(outcome), line);
}

// Writes what the hero has won, and how to get it: with a button of his own, if he plays on this device.
void WriteReward(const SceneObject& rewardText, const SessionData::CompletedChallenge& outcome) {
    const std::string line = outcome.challengeFailed ? "" : RewardLine(outcome);
    const Ref<PlatformerCharacter2D> hero =
        SessionData::FindInstance()->players.at(size_t(outcome.challengedPlayerIdx));
    const Ref<PlatformerCharacter2D> reader = hero->isLocalPlayer ? hero : TorvexMultiplayer::GetLocalPlayer();
    CommonTools::ShowActionGlyphs(rewardText.GetComponent<Label>(), line, reader);
    rewardText.Parent()->SetActive(!line.empty());
}

bool IsOfType(GameData::ChallengeType type, const GameData::Challenge& challenge) {
    return &challenge == &GameData::FindInstance()->challenges[Index(type)];
}

// Nobody is told that the challenge which a stream's viewers chose was won, only that it was lost.
bool DeservesBanner(const SessionData::CompletedChallenge& outcome) {
    const bool isOfViewers = outcome.challenge->npcType == NPCType::StreamPageChallenge;
    return outcome.challengeFailed || !isOfViewers;
}

// Two challenges have no count in their slot: the first hit loses one, and the General's race writes its time there.
void PrepareProgress(ChallengeProgresUi& slot, const GameData::Challenge& challenge) {
    const bool isLostByFirstHit = IsOfType(GameData::ChallengeType::PageClearWithoutHit, challenge);
    const bool isRace = IsOfType(GameData::ChallengeType::SpeedChallenge2, challenge);
    slot.progressText->Object().SetActive(!isLostByFirstHit);
    slot.externalProgressSource = isRace;
    slot.alternativeProgressText->Object().SetActive(false); // challenges that have a second line switch it on
}

void WriteTitle(ChallengeProgresUi& slot, const GameData::Challenge& challenge) {
    LocalizedTextLabel& title = *slot.GetComponentInChildren<LocalizedTextLabel>(kInactiveToo);
    title.localizedKey = "Challenge." + challenge.name;
    title.UpdateText();
}
}

// Returns the slot that shows the challenge, or a free one; none when all show others.
Ref<ChallengeProgresUi> InGameUI::FindChallengeSlot(const GameData::Challenge& challenge) const {
    Ref<ChallengeProgresUi> firstFree;
    for (const Ref<SceneObject>& object : npcChallengesInteraceObjects) {
        const Ref<ChallengeProgresUi> slot = object->GetComponent<ChallengeProgresUi>();
        if (slot->currentlyDisplayedChallenge == &challenge) return slot;
        if (!firstFree && !slot->isActive) firstFree = slot;
    }
    return firstFree;
}

// Shows a running challenge from now on, and returns its slot; none when all slots are taken.
Ref<ChallengeProgresUi> InGameUI::StartChallengeUI(GameData::Challenge& challenge) {
    const Ref<ChallengeProgresUi> slot = FindChallengeSlot(challenge);
    const bool isShownAlready = slot && slot->currentlyDisplayedChallenge == &challenge;
    if (slot && !isShownAlready) FillChallengeSlot(*slot, challenge);
    return slot;
}

// Shows the challenge in a free slot, which then follows it by itself until it is over.
void InGameUI::FillChallengeSlot(ChallengeProgresUi& slot, GameData::Challenge& challenge) {
    slot.Object().SetActive(true);
    slot.isActive = true;
    slot.currentlyDisplayedChallenge = &challenge;
    challenge.uiActive = true;
    WriteTitle(slot, challenge);
    ShowIconOf(challenge.npcType, slot.npcIconsList, *slot.challengeNpcIcon);
    PrepareProgress(slot, challenge);
}

// Called in each frame: a banner tells how a challenge has ended. The next one waits until it is closed.
void InGameUI::AnnounceChallenges() {
    const bool isBannerOpen = displayedLastFrameChallengeToBeRewarded.has_value();
    if (isBannerOpen) return CloseChallengeBannerWhenDone();
    const auto& outcomes = SessionData::FindInstance()->activeChallengeRewards;
    if (outcomes.empty() || !challengeCompleteGui) return;
    if (DeservesBanner(outcomes.back())) OpenChallengeBanner(outcomes.back());
}

// The banner stays until the reward is taken, or for some seconds when there is none.
void InGameUI::CloseChallengeBannerWhenDone() {
    const bool hasReward = bool(displayedLastFrameChallengeToBeRewarded->challengeReward);
    if (!hasReward) bannerTimeLeft_ -= Time::Delta();
    const bool wasRead = bannerTimeLeft_ <= 0;
    if (wasRead || ChallengeRewardReceived()) CloseChallengeBanner();
}

// Announces how a challenge has ended, won or lost.
void InGameUI::OpenChallengeBanner(const SessionData::CompletedChallenge& outcome) {
    displayedLastFrameChallengeToBeRewarded = outcome; // until the banner is closed
    bannerTimeLeft_ = outcome.challengeFailed ? kFailureBannerTime : kSuccessBannerTime;
    challengeCompleteGui->SetActive(true);
    WriteChallengeBanner(outcome);
    challengeCompleteGui->GetComponentInChildren<Animator>(kInactiveToo)->SetBool("Visible", true);
}

// Hides the banner. An outcome with a reward stays in the session until that is taken; any other is forgotten.
void InGameUI::CloseChallengeBanner() {
    const SessionData::CompletedChallenge shown = *displayedLastFrameChallengeToBeRewarded;
    displayedLastFrameChallengeToBeRewarded.reset();
    ForceHideChallangeCompleteGui();
    if (!shown.challengeReward)
        std::erase_if(SessionData::FindInstance()->activeChallengeRewards,
                      [&](const SessionData::CompletedChallenge& outcome) { return IsSameOutcome(outcome, shown); });
}

// Returns whether the open banner is out of date: its reward was taken, or another challenge has ended since.
bool InGameUI::ChallengeRewardReceived() const {
    const auto& outcomes = SessionData::FindInstance()->activeChallengeRewards;
    return outcomes.empty() || !IsSameOutcome(outcomes.back(), *displayedLastFrameChallengeToBeRewarded);
}

// Writes how a challenge has ended.
void InGameUI::WriteChallengeBanner(const SessionData::CompletedChallenge& outcome) const {
    const auto part = [this](const char* name) { return CommonTools::FindInHierarchy(challengeCompleteGui, name); };

    ShowIconOf(outcome.challenge->npcType, npcChallengeCompleteIconsList, *part("NPC")->GetComponent<Image>());
    Label& title = *part("Txt_Title")->GetComponent<Label>();
    title.text = LocalizedText(outcome.challengeFailed ? "Challenge.Failed" : "Challenge.Completed");
    title.color = outcome.challengeFailed ? kFailureTitle : CommonTools::uiYellowColor;
    WriteReward(*part("Txt_Reward"), outcome);
}

void InGameUI::ForceHideChallangeCompleteGui() const {
    if (challengeCompleteGui)
        challengeCompleteGui->GetComponentInChildren<Animator>(kInactiveToo)->SetBool("Visible", false);
}
