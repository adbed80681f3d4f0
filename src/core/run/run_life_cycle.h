#pragma once

class PlatformerCharacter2D;

constexpr bool kAsHeWas = true, kAsNew = false; // for ResetPlayer: a hero who is restored keeps what he had

// How a run begins, begins anew and ends for everybody concerned.
namespace GameplayTools {
// Takes the heroes into a comic book. `cleanSession` begins a run there, and keeps nothing of the previous one.
void RestartGame(int worldIndex, bool cleanSession);
void RestartGameCutScene(int worldIndex, bool cleanSession); // shows the first page while its rooms are loaded
// Resets the world and the heroes to the start of a run.
void CleanGame();
// How a run ends for good, or until it is continued. Every way but Death's portal passes EndRun.
enum class RunEnd { Over, GivenUp, SavedForLater };
void EndRun(RunEnd how);
void StoreRecordsOfRun();
void SettleInkAndRecords(); // also when the program ends before the run does
void GiveUpStoredRun();     // on the title: what it has earned stays, as with any other end
// What a last will keeps: written when a run is over, read when the next begins.
void WriteLastWills();
void WriteStoredLastWills(); // of the heroes of the stored run
void GiveThingsOfLastWill(PlatformerCharacter2D& hero);
void UseUpLastWill(PlatformerCharacter2D& hero); // once the run is stored in which he has the things
void CompleteGame();
void CompleteGameIfWon(); // for who is torn away before the last page
int FindBookToBegin();    // when the player plays again
// Ends the run. `shouldSave` is false when it has been stored already to be continued.
void QuitGameAndGotoMenu(bool destroyEverything, bool shouldSave);
// Sets the difficulty values for the chosen mode.
void SetGlobalValues();
void SetLocalPlayerID();
void RemoveStoredRun();            // nobody can continue it any more; also stores the profile
void StoreProfileWithoutRun();     // a run that is still stored goes from the save file
void CheckEpilogueDeaths();        // counts a death, where deaths are part of the story
void SetupMPClientCustomization(); // gives the local player's looks to the second hero, on a client
}
