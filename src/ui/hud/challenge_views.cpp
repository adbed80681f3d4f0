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

// Some challenges count only what happens in this run, the others all that the profile has ever seen.
int CountOf(const GameData::Challenge& challenge) {
    if (challenge.isSessionBased) return ChallengeLife::CountOf(challenge);
    return GameData::FindInstance()->heroStats[challenge.relatedStat];
}

std::string CountText(const GameData::Challenge& challenge) {
    return Join(CountOf(challenge), " / ", challenge.requiredValue);
}

float PartDone(int count, const GameData::Challenge& challenge) {
    return float(count) / float(std::max(1, challenge.requiredValue));
}

// In some rooms challenges rest. Only a hit still loses those that it loses anywhere.
bool CountsInThisRoom(const GameData::Challenge& challenge) {
    return ChallengeComponent::CheckIfChallengeActiveAndUnlocked() || ChallengeLife::IsLostByHit(challenge);
}

Color LockColor(const GameData::Challenge& challenge) {
    if (challenge.isCompleted) return kLockDone;
    return challenge.isUnlocked ? kLockOpen : kLockClosed;
}
}

// Returns one of a challenge's texts, such as ".Description". A number in it is `value`.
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

// Shows the challenge for as long as it runs. In rooms where it doesn't count, the slot has a lock.
void ChallengeProgresUi::Update() {
    const bool hasChallenge = isActive;
    if (!hasChallenge) return;
    const GameData::Challenge& challenge = *currentlyDisplayedChallenge;
    locked->SetActive(!CountsInThisRoom(challenge));
    const bool isProgressShownByChallenge = externalProgressSource;
    if (!isProgressShownByChallenge) ShowCount(challenge);
    const bool isStillRunning = challenge.CanBeCompleted();
    if (isStillRunning)
        animator->SetBool("Visible", true);
    else
        GiveSlotBack();
}

// Called when the challenge is over: the slot disappears, and the next one may take it.
void ChallengeProgresUi::GiveSlotBack() {
    isActive = false;
    animator->SetBool("Visible", false);
    currentlyDisplayedChallenge->uiActive = false;
    currentlyDisplayedChallenge = nullptr;
    externalProgressSource = false;
    StartLastingRoutine(DisableAfterAnim());
}

// Switches the slot off once it has disappeared, unless the next challenge takes it meanwhile.
Routine ChallengeProgresUi::DisableAfterAnim() {
    while (!isActive && !animator->HasPassed("Hidden", 0)) co_await NextFrame();
    Object().SetActive(isActive);
}

// Shows how much of a challenge is done, as "3/10".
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

// Called when the row is first shown: writes what is asked and what is paid, and how far the heroes are with it.
void ChallengeListButton::FillTextFields() {
    const GameData::Challenge& challenge = *relatedChallenge;
    nameText->text = ChallengeText(challenge, "");
    descriptionText->text = ChallengeTask(challenge);
    rewardText->text = ChallengeText(challenge, ".Reward");
    completedText->text = LocalizedText("Challenge.Completed");

    const bool wasWonInThisRun = challenge.hadBeenCompletedThisSession;
    completedText->Object().SetActive(wasWonInThisRun);
    if (wasWonInThisRun)
        progresText->Object().SetActive(false);
    else
        ShowProgress();
}

// Shows how far the heroes are, if the challenge counts something.
void ChallengeListButton::ShowProgress() {
    const bool hasNumber = relatedChallenge->relatedStat != StatsNames::None;
    progresText->Object().SetActive(hasNumber);
    progresBarImage->Object().SetActive(hasNumber);
    RefreshProgress();
}

void ChallengeListButton::RefreshProgress() {
    progresText->text = CountText(*relatedChallenge);
    progresBarImage->fillAmount = PartDone(CountOf(*relatedChallenge), *relatedChallenge);
    completeMarkerImage->Object().SetActive(relatedChallenge->isCompleted);
}
COMPONENT(ChallengeListButton)

// Called whenever the page of skills is brought up to date, because the player may have bought one.
void ChallengeLockButton::RefreshChallengeLock() {
    UnlockIfSkillIsBought();
    lockImage->color = LockColor(Challenge());
}

// The challenge is only offered once the skill that opens it is bought.
void ChallengeLockButton::UnlockIfSkillIsBought() const {
    if (!unlockButton) return;
    const int levelOfSkill = unlockButton->specificParameter().value;
    const bool isBought = levelOfSkill > 0;
    if (isBought && !Challenge().isCompleted) ChallengeLife::Unlock(Challenge());
}

// Fills the skill's card with the challenge that has to be won for it.
void ChallengeLockButton::ChallengeDescription(SkillCard& card) const {
    const GameData::Challenge& challenge = Challenge();
    card.skillName->text = ChallengeText(challenge, "");
    card.description->text = ChallengeToWin(challenge, ChallengeTask(challenge));
    card.currentInfoText->text = CountText(challenge);
    card.nextInfoText->text = ChallengeText(challenge, ".Reward");
    card.costInfoText->text.clear();
}
COMPONENT(ChallengeLockButton)
