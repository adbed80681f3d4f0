#pragma once
#include "core/game_data.h"
#include "world/level.h"

class ChallengeReward;
class PlatformerCharacter2D;

// What many screens and things of the game do alike. What fighters do stands in combat/gameplay_tools.h.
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

// A copy of each active hero for a screen, in the order of the heroes; the caller destroys them. Both look the same way
// unless the second one is flipped.
std::vector<Ref<SceneObject>> CreatePuppets(bool motionless, float puppetRenderSideShift, bool faceing, float scale,
                                            bool flipSecondPlayer, float coopOrthographicSize);

// Says a text below TextCloud beside the anchor.
Ref<SceneObject> DisplayComicCloud(const std::string& text, const Ref<SceneObject>& where, bool autoDestroy);

// What a beaten boss drops: twice the ink when no hero was hit, and more when the fight was a challenge.
void PayBossVictory(const Ref<SceneObject>& killedBoss, bool flawless, bool hasBeenChallenged);
// The banner over him; with the boss, that pay as well.
void DisplayBossVictoryUI(const Ref<SceneObject>& killedBoss, bool flawless, bool hasBeenChallenged);
inline void DisplayBossVictoryUI(bool flawless, bool hasBeenChallenged) {
    DisplayBossVictoryUI({}, flawless, hasBeenChallenged);
}

// What stands before the heroes in a room, which small machines do without.
void DisableForegrounds(const Ref<Scene>& activeScene, bool state);
int GetCustomHeadCustomizableIdx();    // of the head that a player made: it follows the others
Routine EnableSketchAfter(float time); // switches the room between ink and pencil, after seconds of game time

// A run begins in a comic book; a clean one with nothing of the run before.
void RestartGame(int worldIndex, bool cleanSession);
void RestartGameCutScene(int worldIndex, bool cleanSession); // the page turns first
// Puts the run's world and its heroes back to how a run begins.
void CleanGame();
// Ends the run. Without shouldSave nothing is stored: that has been done, and the run can be taken up again.
void QuitGameAndGotoMenu(bool destroyEverything, bool shouldSave);
// Gives the hero the reward of a challenge; without one, of that which the audience sets.
Ref<ChallengeReward> GenerateChallengeReward(const Ref<PlatformerCharacter2D>& player, bool legandaryReward,
                                             int goldRewardCount, GameData::Challenge* chosenChallenge);
// How hard the run is in the chosen mode.
void SetGlobalValues();
void SetLocalPlayerID();
void CheckEpilogueDeaths(); // counts one, where deaths are part of the story
void EpilogueForceSetting(Level::EpilogueSetting setting);
void SetupMPClientCustomization(); // on a client the player's looks are worn by the second hero

void HighlightFirstButton(const Ref<SceneObject>& parent);
Routine HighlightButtonNextFrame(Ref<SceneObject> buttonToHighlightParent);
}
