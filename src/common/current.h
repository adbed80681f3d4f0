#pragma once
#include "engine/math.h"
#include "engine/objects/ref.h"

#include <memory>

class InGameUI;
class PlatformerCharacter2D;
struct Level;

constexpr int kJungle = 0, kFactory = 1, kHive = 2, kEpilogue = 3; // the books by their worldIndex
constexpr int kMainBossPage = 3;                                   // the worldSubIndex of the last page of a book

// Shortcuts to the current state of the game. They are safe to call in a menu, where they may return none or false.
Ref<InGameUI> Hud();
std::shared_ptr<Level> CurrentRoom();
bool IsInSecretRoom();
bool IsInEpilogue();
bool IsOnFirstPageOfJungle(); // where players still learn
bool IsSketchRoom();          // true when the room is drawn in pencil
bool IsHardOrHarder();        // the mode of the run
bool IsRhythmGame();          // the mode in which all go by the beat of the music
bool IsDevBuild();            // true in the build for developers
bool IsForTrailers();         // true in both builds for recording trailers: with the HUD, and without it
bool IsTrailerBuild();        // true in the one without it
bool IsPlayedOnline();        // true from hosting or joining on, even while no friend is here
bool IsContinuing();          // true while a stored run is loaded, until the heroes stand in their room

// A hero is in play while he is alive and neither set aside nor gone.
bool IsInPlay(const Ref<PlatformerCharacter2D>& hero);
bool IsHeroWithin(float distance, Vec2 place); // any hero in play
// When `hero` is empty, returns the first hero in play, or hero 1 if nobody is.
Ref<PlatformerCharacter2D> OrFirstHero(const Ref<PlatformerCharacter2D>& hero);
