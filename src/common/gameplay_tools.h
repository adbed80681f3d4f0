#pragma once
#include "core/game_data.h"

class ChallengeReward;
class PlatformerCharacter2D;

// What many screens and things of the game do alike. What fighters do stands in combat_tools.h.
namespace GameplayTools {
// Picks an entry by its weight; -1 when all of them are 0.
int ChooseFromOddsTable(const std::vector<int>& odds);

// Shows or hides the HUD, without switching anything off: all but the bars and the ink, the health bars, the ink.
void InGameUI(bool general, bool health, bool ink);
inline void InGameUI(bool active) {
    InGameUI(active, active, active);
}

// Covers the screen with a colour, acts, and uncovers it. The player can do nothing meanwhile. While another one runs,
// nothing happens at all. Start it on something that outlives the action.
Routine FadeOutAndInvokeMethod(std::function<void()> action, Color fadeColor);

// Puts the run's world and its heroes back to how a run begins.
void CleanGame();
// Ends the run. Without shouldSave nothing is stored: that has been done, and the run can be taken up again.
void QuitGameAndGotoMenu(bool destroyEverything, bool shouldSave);
// Gives the hero the reward of a challenge; without one, of that which the audience sets.
Ref<ChallengeReward> GenerateChallengeReward(const Ref<PlatformerCharacter2D>& player, bool legandaryReward,
                                             int goldRewardCount, GameData::Challenge* chosenChallenge);
// How hard the run is in the chosen mode.
void SetGlobalValues();

void HighlightFirstButton(const Ref<SceneObject>& parent);
Routine HighlightButtonNextFrame(Ref<SceneObject> buttonToHighlightParent);
}
