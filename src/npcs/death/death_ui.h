#pragma once
#include "common/types/damage_info.h"
#include "core/profile/game_data.h"
#include "npcs/death/death_window.h"

class Label;

// Death's bargain: a hero who accepts a challenge comes back, and lives on by winning it. One who refuses dies now.
class DeathUI : public DeathWindow {
public:
    struct RelatedChallenge {
        GameData::ChallengeType challenge{};
        int customChallengeValue = 0; // 0 keeps the challenge's own
        float inkPenaltyPercent = 0;  // of the profile's ink, lost with the challenge
        FIELDS(challenge, customChallengeValue, inkPenaltyPercent)
    };

    std::vector<RelatedChallenge> relatedChallenges;
    Ref<Label> challengeText, penaltyText;
    Ref<Button> rejectButton;
    FIELDS(relatedChallenges, challengeText, penaltyText, rejectButton)
    OPERATIONS(StartChallenge, BackButton)

    int chosenIdx = 0;
    RelatedChallenge chosenRelatedChallenge;
    GameData::Challenge* chosenChallenge = nullptr; // the profile's record
    DamageInfo lastDamageInfo;                      // what struck the hero down
    bool started = false;

    void Open(const Ref<PlatformerCharacter2D>& hero, const DamageInfo& info);
    void ChooseChallenge(int relatedChallengeIndex);
    void ReceiveChoice(const std::string& json); // the peer's draw may come before the window is shown here
    void RefreshDisplayedChallenge();
    void StartChallenge();
    void DoResurrectWithChallenge();
    void BackButton();

    void ExitUI() override;
    void RemoteActionTaken(int actionIndex, const std::string& json) override;
    void DoDefaultTestAction() override;
    void Update() override;

private:
    int DrawChallenge() const;
    void TellPeerOfChoice() const;
};
