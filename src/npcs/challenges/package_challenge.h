#pragma once
#include "core/profile/game_data.h"
#include "npcs/interactable_item.h"
#include "npcs/interactable_item_ui.h"

class Button;
class ChallengeProgresUi;
class ComboChallengeWaveSystem;
class Label;
class SpeedChallengeMarker;

// Base of the people who offer a challenge instead of an item. It changes the profile's record in place.
class PackageChallenge : public InteractableItem {
public:
    struct RelatedChallenge {
        GameData::ChallengeType challenge{};
        int customChallengeValue = 0; // the required value
        FIELDS(challenge, customChallengeValue)

        GameData::Challenge& Record() const { return GameData::FindInstance()->challenges.at(Index(challenge)); }
    };

    std::vector<RelatedChallenge> relatedChallenges;
    AUTHORED(relatedChallenges)

    GameData::Challenge* chosenChallenge = nullptr;
    GameData::ChallengeType chosenChallengeType{};
    Ref<ChallengeProgresUi> inGameProgresUi;
    bool started = false;

    const RelatedChallenge* GetRelatedChallenge() const; // the first entry of the chosen type, or null
    void SetChosenChallenge(GameData::ChallengeType challenge, int requiredValue);
    virtual void StartChallenge();

    void Start() override;

private:
    void AskForOwnValue() const;
};

// Base of their windows: a greeting, the task, a tip, and the buttons to accept and decline.
class ChallengeUI : public InteractableItemUI {
public:
    Ref<Label> welcomeText, challengeText;
    Ref<Label> challengeText01; // the tip
    Ref<SceneObject> buttonsParentTransform;
    FIELDS(welcomeText, challengeText, challengeText01, buttonsParentTransform)
    OPERATIONS(Accept, Decline)

    std::vector<Ref<Button>> contextButtons;

    using InteractableItemUI::DoAccept;
    virtual void DoAccept() { ExitUI(); }
    virtual void Decline() { ExitUI(); }
    virtual void RefreshDisplayedChallenge() {}
    void Accept() { DoAccept(); } // for the button: content can't name an overloaded operation

    void Created() override;
    void Update() override;
};

// The General in his own room. He closes it, steps aside during the challenge, and allows three attempts.
class PackageGeneral : public PackageChallenge {
public:
    static constexpr int kAttempts = 3, kInkReward = 500;

    Ref<SceneObject> firstChallengeObject; // the first marker, or the arena; inactive until the challenge starts
    Ref<SceneObject> onLevelTipTextObject; // optional
    int numAttempts = 0;
    FIELDS(firstChallengeObject, onLevelTipTextObject, numAttempts)
    NEEDS("states: OpenIdle", "parameters: Hide")

    Ref<Label> onLevelTipText;
    bool isUndecided = false; // an attempt runs; the first outcome clears it, so that no second one follows

    void StartChallengePrepareRoom();
    bool HasChallengerLeft() const; // the challenger has left or died, and the friend goes on

    void ChooseUI() override { UseWindow("GeneralChallengeUI"); }
    void StartChallenge() override;
    void Start() override;

private:
    void ShowTip();
    void SetFriendAside() const;
    void StartChallengeObject();
    void StartRace(SpeedChallengeMarker& firstCheckpoint);
    void StartArena(ComboChallengeWaveSystem& arena);
    void ShutRoom();
    void StepAside();
    Routine DisableAfterDelay(float delay);
};
