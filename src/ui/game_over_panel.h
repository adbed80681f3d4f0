#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;
class Text;

// The end of a run: again, or back to the title. What is left of the ink is turned into hero levels.
class GameOverPanel : public Component {
public:
    Ref<PlatformerCharacter2D> player;   // who died last
    bool notEnoughInkForLevelUp = false; // nothing more to turn
    Ref<Text> titleText, playerDeathComment;
    Ref<SceneObject> playButton;
    FIELDS(titleText, playerDeathComment, playButton)

    void PlayAgain();
    void QuitToMenu();
    OPERATIONS(PlayAgain, QuitToMenu)

    void PlayAgainAction();
    void QuitToMenuAction();
    void InstantlyCalculateAllSkillPoints();

    void Enabled() override;
};
