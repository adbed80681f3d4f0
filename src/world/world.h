#pragma once
#include "world/level.h"

class SoundEventEmitter;
class WorldMap;
struct WorldGenerator;

// The run's comic book: which page is played, its rooms, and the one the heroes are in.
class World : public Component {
public:
    std::shared_ptr<Level> currentLevel;         // none in the menu
    std::shared_ptr<Level> currentlyLoadedLevel; // while its scene is on the way
    Ref<Scene> recentlyLoadedScene;              // that of this room, before it is put to sleep
    int worldWidth = 4, worldHeight = 6;         // of the page, in cells
    int worldIndex = 0;                          // 0 to 2 are the comic books, 3 is the epilogue
    int worldSubIndex = 0;                       // the page, counted from 0; 3 is the main boss's
    int startingWorldIndex = 0;                  // where the run began
    Ref<WorldMap> worldMap;
    std::shared_ptr<WorldGenerator> worldGenerator;                               // of this page
    bool needToLoadLevels = false, canStartLoading = true, isDoneLoading = false; // the rooms of the page
    bool isTutorial = false;                                                      // the page is the first lesson
    bool autoSkipCutscene = false;                                                // the page turns by itself
    std::shared_ptr<Level> beforeSecretLevel; // while the heroes are in a secret room
    int chaosMonsterWorld = -1;               // where the chaos monster hides
    float levelTimer = 0;                     // seconds since the heroes came into the room
    bool isSketchbook = false;                // the room is drawn in pencil
    std::shared_ptr<Level> secretLevel;       // of this page, if it has one
    bool worldLoadedFromSave = false;
    int inkPoolIdx = -1, healthOrbPoolIdx = -1, bloodDebrisPoolIdx = -1;
    Ref<SoundEventEmitter> soundImpactDirtEventEmitter, soundImpactStoneEventEmitter; // shared by all shots
    static inline bool additiveElementsLoaded = false; // the scenes that all rooms of a page share

    static inline Ref<World> instance;
    static Ref<World> FindInstance();
    static bool IsInRoom() { return Scenes::Active().name.find("Room") != std::string::npos; } // and not in a menu

    // Heroes get a moment to look round in each room.
    bool CanEnemiesAttack() const { return levelTimer > 1 + 0.25f * float(worldIndex); }

    void GoToNextWorld();       // the page of worldIndex and worldSubIndex begins
    void Clean();               // nothing of this page is kept
    void ToggleSecretLevel() {} // into the page's secret room, and back
    void CreateNewWorld();      // so far the page is the room that is loaded next
    void SetupLevel();          // the heroes come in
    void PlacePlayerAtSpawnPoint();
    void CheckIsSketchbook();
    void DeactivateLoadedScene(); // a room that was loaded for later sleeps until the heroes come

    void Created() override;
    void Update() override;
    void Destroyed() override;
};
