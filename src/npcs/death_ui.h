#pragma once
#include "common/types/damage_info.h"
#include "core/game_data.h"

// The window in which Death offers a dying hero a challenge. A hero who wins it lives on.
// TODO: the window and starting the challenge.
class DeathUI : public Component {
public:
    Ref<PlatformerCharacter2D> player;
    std::vector<GameData::ChallengeType> relatedChallenges;
    int chosenIdx = 0;
    DamageInfo lastDamageInfo; // what struck the hero down
    FIELDS(relatedChallenges)

    void Open(const Ref<PlatformerCharacter2D>& hero, const DamageInfo& info);
    void ChooseChallenge(int index) { chosenIdx = index; }
};
