// The General in his own room, and his window.
#include "combat/combo_system.h"
#include "common/button_glyphs.h"
#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "engine/animation/animator.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/challenges/package_challenge.h"
#include "progression/combo_challenge_wave_system.h"
#include "progression/speed_challenge_marker.h"
#include "ui/hud/challenge_views.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"
#include "world/level.h"

namespace {
constexpr float kStepsAsideFor = 0.8f; // seconds
}

// When a stored run goes on, the room still names the General who has been used up, but has no package any more.
void PackageGeneral::Start() {
    PackageChallenge::Start();
    const Level& room = *CurrentRoom();
    const bool wasUsedUp = room.hasNPC == NPCType::General && !room.hasPackage;
    if (wasUsedUp) Object().SetActive(false);
}

// Called on the device whose hero has accepted. It shows the tip that his player needs, and does what both devices do
// for an attempt. The hero makes it alone, so his friend is set aside.
void PackageGeneral::StartChallenge() {
    if (started) return;                    // until the attempt has an outcome
    Hud()->ForceHideChallangeCompleteGui(); // that of an earlier attempt
    if (onLevelTipTextObject) ShowTip();
    StartChallengePrepareRoom();
    SetFriendAside();
}

void PackageGeneral::SetFriendAside() const {
    const int friendsIndex = 1 - player->playerIndex;
    SessionData::FindInstance()->SetCoopPlayerTemporarilyActive(friendsIndex, /*active=*/false);
}

// Shows how the challenge is done, with the pictures of the buttons for it.
void PackageGeneral::ShowTip() {
    onLevelTipTextObject->SetActive(true);
    onLevelTipText = onLevelTipTextObject->GetComponentInChildren<Label>();
    CommonTools::ShowActionGlyphs(onLevelTipText, ChallengeText(*chosenChallenge, ".Tip"), player);
    if (UIButtons::IsHiddenForDevelopers()) onLevelTipTextObject->SetActive(false);
}

// Begins an attempt. Called on the device whose hero has accepted, and by its message on the other one. The room is
// shut, and the General steps aside, until the attempt has an outcome.
void PackageGeneral::StartChallengePrepareRoom() {
    if (isUndecided) return; // an attempt runs already
    isUndecided = true;
    ++numAttempts;
    PackageChallenge::StartChallenge(); // as every challenge begins
    StartChallengeObject();
    ShutRoom();
    StepAside();
}

// The room is shut by a component that does so once, in its next update. For a further attempt it has to do it again.
void PackageGeneral::ShutRoom() {
    Ref<RoomClosing> closing = GetComponent<RoomClosing>();
    if (!closing) closing = Object().AddComponent<RoomClosing>();
    closing->hasBlockedEntrance = false; // so it will in this attempt
    closing->challengeBlockade = true;
}

void PackageGeneral::StepAside() {
    GetComponent<Collider>()->SetEnabled(false);
    activeAnimator->SetTrigger("Hide");
    StartRoutine(DisableAfterDelay(kStepsAsideFor));
}

// The room holds what its challenge needs: the checkpoints of a race, or an arena into which enemies are sent.
void PackageGeneral::StartChallengeObject() {
    firstChallengeObject->SetActive(true);
    if (const Ref<SpeedChallengeMarker> checkpoint = firstChallengeObject->GetComponent<SpeedChallengeMarker>())
        StartRace(*checkpoint);
    else if (const auto arena = firstChallengeObject->GetComponent<ComboChallengeWaveSystem>())
        StartArena(*arena);
}

// Hands the race over to its first checkpoint. No combo runs out meanwhile.
void PackageGeneral::StartRace(SpeedChallengeMarker& firstCheckpoint) {
    ComboSystem::Hold(ComboHold::Challenge);
    firstCheckpoint.startingPackage = *this;
    firstCheckpoint.challengeProgresUi = inGameProgresUi;
    firstCheckpoint.challenge = chosenChallengeType;
}

// The hero has to kill so many enemies in one combo. No more are sent.
void PackageGeneral::StartArena(ComboChallengeWaveSystem& arena) {
    const int enemies = chosenChallenge->requiredValue;
    arena.numberOfEnemies = enemies;
    arena.startingPackageGeneral = *this;
    arena.comboSystem = player->comboSystem;
    player->comboSystem->ComboChallengeStart(enemies);
}

Routine PackageGeneral::DisableAfterDelay(float delay) {
    co_await Seconds(delay);
    if (isUndecided || numAttempts >= kAttempts) Object().SetActive(false); // else he is back already
}

bool PackageGeneral::HasChallengerLeft() const {
    return !IsInPlay(player) && !SessionData::FindInstance()->IsNobodyLeft();
}
COMPONENT(PackageGeneral)

class GeneralChallengeUI : public ChallengeUI {
public:
    Ref<Label> challengeRewardText;
    FIELDS(challengeRewardText)

    Ref<PackageGeneral> packageGeneral;

    void SetDisplayedPackage(const Ref<InteractableItem>& package, int playerIndex) override {
        ChallengeUI::SetDisplayedPackage(package, playerIndex);
        packageGeneral = package->GetComponent<PackageGeneral>();
    }

    void Enabled() override {
        ChallengeUI::Enabled();
        const GameData::Challenge& challenge = *packageGeneral->chosenChallenge;
        const Ref<PlatformerCharacter2D> reader =
            IsOurs() ? DisplayedHero() : SessionData::FindInstance()->players.at(size_t(1 - displayedPlayerIndex));
        const bool hasTip = packageGeneral->chosenChallengeType != GameData::ChallengeType::SpeedChallenge2;
        welcomeText->text = LocalizedText("NPC.Greeting1.General");
        challengeText->text = ChallengeTask(challenge);
        CommonTools::ShowActionGlyphs(challengeText01, hasTip ? ChallengeText(challenge, ".Tip") : " \n \n", reader);
        CommonTools::ShowActionGlyphs(challengeRewardText,
                                      LocalizedText("Reward") + ' ' + ChallengeText(challenge, ".Reward"), reader);
    }

    using ChallengeUI::DoAccept;
    void DoAccept() override {
        if (IsClosing()) return;
        packageGeneral->StartChallenge();
        TellPeer(kPrepareRoomAction);
        ChallengeUI::DoAccept();
    }

    void RemoteActionTaken(int actionIndex, const std::string& json) override {
        ChallengeUI::RemoteActionTaken(actionIndex, json);
        if (actionIndex == kPrepareRoomAction) packageGeneral->StartChallengePrepareRoom();
    }
};
COMPONENT(GeneralChallengeUI)
