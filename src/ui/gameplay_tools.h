#pragma once
#include "engine/objects/component.h"

// Helpers for screens.
namespace GameplayTools {
// Shows or hides parts of the HUD without deactivating them. `general` is everything except the health bars and the
// ink.
void InGameUI(bool general, bool health, bool ink);
inline void InGameUI(bool active) {
    InGameUI(active, active, active);
}

bool IsFadeRunning(); // one of those below
// Fades the screen to a colour, calls `action`, and fades back. Input is blocked meanwhile. Does nothing while another
// fade runs. Start it on an object that outlives the action.
Routine FadeOutAndInvokeMethod(std::function<void()> action, Color fadeColor);
// The same in white, for a change of rooms, which must not be lost: it waits for the end of another fade, and only
// gives up when that one has changed the room. Start it on the world.
Routine FadeIntoOtherRoom(std::function<void()> changeRooms);
// The same in black, after any fade that is running now. This is no routine: it starts one on the run's session.
void FadeOutSoonAndInvoke(std::function<void()> action);

// Returns a puppet of each active hero, in the heroes' order; the caller destroys them. Both face the same way unless
// `flipSecondPlayer` is set.
std::vector<Ref<SceneObject>> CreatePuppets(bool motionless, bool faceing, float scale, bool flipSecondPlayer);

// Shows a speech bubble beside `where`. `text` is a key under "TextCloud.".
Ref<SceneObject> DisplayComicCloud(const std::string& text, const Ref<SceneObject>& where, bool autoDestroy);

// Raises a beaten boss's drops: twice the ink when no hero was hit, and more when the fight was a challenge.
void RaiseBossDrops(const Ref<SceneObject>& killedBoss, bool flawless, bool hasBeenChallenged);
void ShowVictoryBanner(bool flawless);
void DisplayBossVictoryUI(const Ref<SceneObject>& killedBoss, bool flawless, bool hasBeenChallenged); // both

int GetCustomHeadCustomizableIdx(); // the index of the player-made head, after the standard ones

void HighlightFirstButton(const Ref<SceneObject>& parent);
Routine HighlightButtonNextFrame(Ref<SceneObject> buttonToHighlightParent);
}
