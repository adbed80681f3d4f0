#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// The end of a run: what the heroes did, and their ink turned into hero levels.
class GameOverPanel : public Component {
public:
    Ref<PlatformerCharacter2D> player;   // who died last
    bool notEnoughInkForLevelUp = false; // nothing more to turn

    void InstantlyCalculateAllSkillPoints();
};
