#pragma once
#include "core/profile/game_data.h"
#include "ui/hud/in_game_ui.h"

class Animator;
class Label;
class SkillboxButton;
class SkillCard;

// Returns the text "Challenge.<name><suffix>" with `value` in place of [#V].
std::string ChallengeText(const GameData::Challenge& challenge, std::string_view suffix, std::string_view value = "");
std::string ChallengeTask(const GameData::Challenge& challenge); // its description, with the required value
// Returns "Win <its giver>'s challenge: <what>". Pass its title or its task.
std::string ChallengeToWin(const GameData::Challenge& challenge, std::string_view what);

// A slot of the HUD for a running challenge. InGameUI::StartChallengeUI binds it, and it closes by itself when the
// record is completed or locked.
class ChallengeProgresUi : public Component {
public:
    Ref<Label> progressText, alternativeProgressText;
    Ref<Image> progressBarImage, challengeNpcIcon;
    std::vector<InGameUI::NPCIcon> npcIconsList;
    Ref<SceneObject> locked; // shown in rooms where challenges don't count
    FIELDS(progressText, alternativeProgressText, progressBarImage, challengeNpcIcon, npcIconsList, locked)
    NEEDS("states: Hidden", "parameters: Visible")

    Ref<Animator> animator;
    GameData::Challenge* currentlyDisplayedChallenge = nullptr;
    bool isActive = false;
    bool externalProgressSource = false; // the running challenge calls ShowCount or ShowTime itself

    void ShowCount(const GameData::Challenge& challenge) const; // "3/10"
    void ShowTime(Label& label, float secondsLeft, float secondsInAll) const;

    void Start() override;
    void Update() override;

private:
    void GiveSlotBack();
    Routine DisableAfterAnim();
};

// A row of the list of challenges in the statistics.
class ChallengeListButton : public Component {
public:
    Ref<Label> nameText, descriptionText, rewardText, progresText, completedText;
    Ref<Image> progresBarImage, completeMarkerImage, npcIcon;
    FIELDS(nameText, descriptionText, rewardText, progresText, completedText, progresBarImage, completeMarkerImage,
           npcIcon)
    OPERATIONS(RefreshProgress)

    GameData::Challenge* relatedChallenge = nullptr;

    void FillTextFields();
    void RefreshProgress();
    void Start() override { FillTextFields(); }

private:
    void ShowProgress();
};

// The lock on a skill that a challenge brings: grey until the challenge is offered, red while it runs, green once won.
class ChallengeLockButton : public Component {
public:
    GameData::ChallengeType relatedChallengeType{};
    Ref<Image> lockImage;
    Ref<SkillboxButton> unlockButton; // the skill that opens the challenge, if there is one
    FIELDS(relatedChallengeType, lockImage, unlockButton)

    GameData::Challenge& Challenge() const {
        return GameData::FindInstance()->challenges.at(Index(relatedChallengeType));
    }
    void RefreshChallengeLock();
    void ChallengeDescription(SkillCard& card) const; // in place of the skill's own

private:
    void UnlockIfSkillIsBought() const;
};
