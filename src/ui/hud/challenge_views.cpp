#include "ui/hud/challenge_views.h"

#include "common/texts.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "progression/challenge_life.h"
#include "progression/skills/skillbox_button.h"
#include "ui/widgets/localized_text_label.h"

namespace {
constexpr Color kLockClosed{0.3f, 0.3f, 0.3f, 1}, kLockOpen{1, 0, 0, 1}, kLockDone{0, 1, 0, 1};

int CountOf(const GameData::Challenge& challenge) {
    return challenge.isSessionBased ? ChallengeLife::CountOf(challenge)
                                    : GameData::FindInstance()->heroStats[challenge.relatedStat];
}

std::string CountText(const GameData::Challenge& challenge) {
    return Join(CountOf(challenge), " / ", challenge.requiredValue);
}

float PartDone(int count, const GameData::Challenge& challenge) {
    return float(count) / float(std::max(1, challenge.requiredValue));
}
}

std::string ChallengeText(const GameData::Challenge& challenge, std::string_view suffix, std::string_view value) {
    std::string text = LocalizedText(Join("Challenge.", challenge.name, suffix));
    CommonTools::ReplaceAll(text, "[#V]", value);
    return text;
}

std::string ChallengeTask(const GameData::Challenge& challenge) {
    return ChallengeText(challenge, ".Description", std::to_string(challenge.requiredValue));
}

std::string ChallengeToWin(const GameData::Challenge& challenge, std::string_view what) {
    return Join(LocalizedText("MainMenu.Handbook.Loadout.Unlock." + NameOf(challenge.npcType)), ' ', what);
}

void ChallengeProgresUi::Start() {
    animator = GetComponentInChildren<Animator>();
}

void ChallengeProgresUi::Update() {
    if (!isActive) return;
    GameData::Challenge& challenge = *currentlyDisplayedChallenge;
    locked->SetActive(!ChallengeComponent::CheckIfChallengeActiveAndUnlocked() &&
                      !ChallengeLife::IsLostByHit(challenge));
    if (!externalProgressSource) ShowCount(challenge);
    isActive = challenge.CanBeCompleted();
    animator->SetBool("Visible", isActive);
    if (isActive) return;
    challenge.uiActive = externalProgressSource = false;
    currentlyDisplayedChallenge = nullptr;
    StartLastingRoutine(DisableAfterAnim());
}

Routine ChallengeProgresUi::DisableAfterAnim() {
    while (!isActive && !animator->HasPassed("Hidden", 0)) co_await NextFrame();
    Object().SetActive(isActive); // the next challenge may have taken the slot meanwhile
}

void ChallengeProgresUi::ShowCount(const GameData::Challenge& challenge) const {
    const int count = ChallengeLife::CountOf(challenge);
    char text[32]; // written in each frame, so without allocating
    std::snprintf(text, sizeof text, "%d/%d", count, challenge.requiredValue);
    progressText->text = text;
    progressBarImage->fillAmount = PartDone(count, challenge);
}

void ChallengeProgresUi::ShowTime(Label& label, float secondsLeft, float secondsInAll) const {
    label.text = CommonTools::GetTimeStringFromFloat(std::max(0.f, secondsLeft), true);
    progressBarImage->fillAmount = secondsInAll > 0 ? secondsLeft / secondsInAll : 0;
}
COMPONENT(ChallengeProgresUi)

void ChallengeListButton::FillTextFields() {
    const GameData::Challenge& challenge = *relatedChallenge;
    nameText->text = ChallengeText(challenge, "");
    descriptionText->text = ChallengeTask(challenge);
    rewardText->text = ChallengeText(challenge, ".Reward");
    const bool isDone = challenge.hadBeenCompletedThisSession, isCounted = challenge.relatedStat != StatsNames::None;
    completedText->text = LocalizedText("Challenge.Completed");
    completedText->Object().SetActive(isDone);
    progresText->Object().SetActive(!isDone && isCounted);
    if (isDone) return;
    progresBarImage->Object().SetActive(isCounted);
    RefreshProgress();
}

void ChallengeListButton::RefreshProgress() {
    progresText->text = CountText(*relatedChallenge);
    progresBarImage->fillAmount = PartDone(CountOf(*relatedChallenge), *relatedChallenge);
    completeMarkerImage->Object().SetActive(relatedChallenge->isCompleted);
}
COMPONENT(ChallengeListButton)

void ChallengeLockButton::RefreshChallengeLock() {
    GameData::Challenge& challenge = Challenge();
    if (unlockButton && unlockButton->specificParameter().value > 0 && !challenge.isCompleted)
        ChallengeLife::Unlock(challenge);
    lockImage->color = challenge.isCompleted ? kLockDone : challenge.isUnlocked ? kLockOpen : kLockClosed;
}

void ChallengeLockButton::ChallengeDescription(SkillCard& card) const {
    const GameData::Challenge& challenge = Challenge();
    card.skillName->text = ChallengeText(challenge, "");
    card.description->text = ChallengeToWin(challenge, ChallengeTask(challenge));
    card.currentInfoText->text = CountText(challenge);
    card.nextInfoText->text = ChallengeText(challenge, ".Reward");
    card.costInfoText->text.clear();
}
COMPONENT(ChallengeLockButton)
