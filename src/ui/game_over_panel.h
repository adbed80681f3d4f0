#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;
class Text;

// The game-over screen, which offers to play again or go to the main menu. It turns the remaining ink into hero levels.
class GameOverPanel : public Component {
public:
    Ref<PlatformerCharacter2D> player;   // the hero who died last
    bool notEnoughInkForLevelUp = false; // the remaining ink buys no further level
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
