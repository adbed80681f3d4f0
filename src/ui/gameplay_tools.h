#pragma once
#include "core/profile/game_data.h"
#include "world/level.h"

class ChallengeReward;
class PlatformerCharacter2D;

// Helpers for screens and for starting and ending runs. The combat helpers are in combat/gameplay_tools.h.
namespace GameplayTools {
// Shows or hides parts of the HUD without deactivating them. `general` is everything except the health bars and the
// ink.
void InGameUI(bool general, bool health, bool ink);
inline void InGameUI(bool active) {
    InGameUI(active, active, active);
}

// Fades the screen to a colour, calls `action`, and fades back. Input is blocked meanwhile. Does nothing while another
// fade runs. Start it on an object that outlives the action.
Routine FadeOutAndInvokeMethod(std::function<void()> action, Color fadeColor);
// The same in white, for a change of rooms, which must not be lost: it waits for the end of another fade, and only
// gives up when that one has changed the room. Start it on the world.
Routine FadeIntoOtherRoom(std::function<void()> changeRooms);

// Returns a puppet of each active hero, in the heroes' order; the caller destroys them. Both face the same way unless
// `flipSecondPlayer` is set.
std::vector<Ref<SceneObject>> CreatePuppets(bool motionless, float puppetRenderSideShift, bool faceing, float scale,
                                            bool flipSecondPlayer, float coopOrthographicSize);

// Shows a speech bubble beside `where`. `text` is a key under "TextCloud.".
Ref<SceneObject> DisplayComicCloud(const std::string& text, const Ref<SceneObject>& where, bool autoDestroy);

// Raises a beaten boss's drops: twice the ink when no hero was hit, and more when the fight was a challenge.
void PayBossVictory(const Ref<SceneObject>& killedBoss, bool flawless, bool hasBeenChallenged);
// Shows the victory banner. With `killedBoss` it also calls PayBossVictory.
void DisplayBossVictoryUI(const Ref<SceneObject>& killedBoss, bool flawless, bool hasBeenChallenged);
inline void DisplayBossVictoryUI(bool flawless, bool hasBeenChallenged) {
    DisplayBossVictoryUI({}, flawless, hasBeenChallenged);
}

// Activates (`state` true) or deactivates a room's foreground decorations, which a low quality setting hides.
void DisableForegrounds(const Ref<Scene>& activeScene, bool state);
int GetCustomHeadCustomizableIdx();    // the index of the player-made head, after the standard ones
Routine EnableSketchAfter(float time); // switches the room between ink and pencil, after seconds of game time

// Starts a run in a comic book. `cleanSession` keeps nothing of the previous run.
void RestartGame(int worldIndex, bool cleanSession);
void RestartGameCutScene(int worldIndex, bool cleanSession); // plays the page-turning cutscene first
// Resets the world and the heroes to the start of a run.
void CleanGame();
// How a run ends for good, or until it is continued. Every way passes EndRun, which has a table of what differs.
enum class RunEnd { Over, Restarted, GivenUp, SavedForLater };
void EndRun(RunEnd how);
int FindBookToBegin(); // when the player plays again
// Ends the run. Pass false for `shouldSave` when the run has already been saved to be continued.
void QuitGameAndGotoMenu(bool destroyEverything, bool shouldSave);
// Gives the hero the reward of `chosenChallenge`, or of the stream challenge when that is null.
Ref<ChallengeReward> GenerateChallengeReward(const Ref<PlatformerCharacter2D>& player, bool legandaryReward,
                                             int goldRewardCount, GameData::Challenge* chosenChallenge);
// Sets the difficulty values for the chosen mode.
void SetGlobalValues();
void SetLocalPlayerID();
void CheckEpilogueDeaths(); // counts a death, where deaths are part of the story
void EpilogueForceSetting(Level::EpilogueSetting setting);
void SetupMPClientCustomization(); // gives the local player's looks to the second hero, on a client

void HighlightFirstButton(const Ref<SceneObject>& parent);
Routine HighlightButtonNextFrame(Ref<SceneObject> buttonToHighlightParent);
}
