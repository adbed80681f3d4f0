#pragma once
#include "common/array2d.h"
#include "core/profile/game_data.h"
#include "world/level.h"
#include "world/level_description.h"

class DamageableObjectEnemy;
class InteractableItem;
class LevelColorReplacements;
class LevelEntrance;
class PlatformerCharacter2D;
class SoundEventEmitter;
class WorldGenerator;
class WorldMap;

// The run's comic book: which page is played, its rooms, and the one that the heroes are in.
//
// A page is a grid of rooms. Its first room replaces all scenes; the others are then loaded one a frame, set up and put
// to sleep. All lie at the same place, so going next door only puts one scene to sleep and wakes another.
//
//     world.cpp          start-up, the frame, look-ups
//     world_loading.cpp  loading the rooms of a page and setting them up
//     world_rooms.cpp    from room to room, and the rooms outside the grid
//     world_arrival.cpp  where the heroes stand when they come in
//     world_pages.cpp    from page to page
//     world_record.cpp   the page as a part of a stored run
class World : public Component {
public:
    using Room = std::shared_ptr<Level>;

    // Where the run is.
    int worldIndex = 0;         // 0 to 2 are the comic books, 3 is the epilogue
    int worldSubIndex = 0;      // the page, counted from 0; 3 is the main boss's
    int startingWorldIndex = 0; // where the run began
    int initialWorldIndex = 0;  // the book that follows the tutorial
    bool isTutorial = false;
    bool worldLoadedFromSave = false; // this page was read, not generated
    bool isCheatedLevel = false;      // the next page is a developer's test of this boss:
    DamageSource cheatedChosenBoss = DamageSource::NotSet;

    // The page. Cell [0, 0] is its lower left corner; a room of several cells stands in each of them.
    std::vector<LevelDescription> levelDescriptions; // the catalogue of all rooms
    std::shared_ptr<WorldGenerator> worldGenerator;
    Ref<WorldMap> worldMap;
    int worldWidth = 4, worldHeight = 6;
    CommonTools::Array2DWrapper<Room> levelsGrid;
    CommonTools::Array2DWrapper<bool> wasLevelFragmentVisited; // cells in which a living hero has stood
    int loadedWorldArea = 0;                                   // cells that have a room
    Room initialLvl;                                           // where the page begins
    Room secretLevel, storyLevel, mrScrivoLevel;               // outside the grid; a page may lack each
    std::vector<Room> benchmarkLevel;                          // outside the grid, in developer builds

    // What the generator remembers from page to page.
    bool hasGeneral = false, lastPageHasChallenge = false;
    int chaosMonsterWorld = -1; // where the chaos monster hides
    GameData::ChallengeType lastChosenPageChallengeType = GameData::ChallengeType::None;

    // The room of the heroes.
    Room currentLevel;                            // none in the menu
    float levelTimer = 0, levelTimerRealtime = 0; // seconds since the heroes came in
    Vec2 enteredEntranceWorldPosition{-100, 0};   // on the page; the heroes arrive at the closest opening
    bool placeAtClosestEntrance = false;          // false when a page begins: then the spawn point is used
    Room beforeSecretLevel, beforeStoryLevel;     // the way back from a room outside the grid
    Vec2 playerPositionBeforeSecret, playerPositionBeforeStory;
    Vec2 lastLevelBeforeSaveGridPosition;                   // where a stored run goes on
    Vec2 loadLevelOverride{-1, -1};                         // nobody changes it, but stored runs have it
    Vec2 toForceGameplaySettingLevelGridPosition{100, 100}; // the room whose settings the host has sent ahead
    bool isSketchbook = false;                              // the room is drawn in pencil
    int lightingValueSet = 0;                               // the light quality that the room's materials match
    int foregroundsSet = -1;                                // the option that its foregrounds match
    float vampireRuneSpawnTimer = 0;                        // shared, so that vampires take turns

    // Loading.
    static inline bool additiveElementsLoaded = false; // the scenes that all rooms of a page share
    bool needToLoadLevels = true, canStartLoading = true, isDoneLoading = false;
    bool IsPageLoading() const { return needToLoadLevels && canStartLoading && !isDoneLoading; }
    Room currentlyLoadedLevel;      // the room whose scene is being loaded
    Ref<Scene> recentlyLoadedScene; // that room's scene, until it is put to sleep

    // The end of a page.
    bool waitingForRewardsCollection = false;
    bool goingToNextWorld = false;     // the page is being turned
    bool isWaitingForKeyInput = false; // the new page is made, and still to be opened
    bool autoSkipCutscene = false;     // it is opened in the frame in which it is made

    // What all rooms share.
    struct LevelEntrancePositionListByLevelSize {
        std::string sizeOfLevel;
        std::vector<Vec3> enterancesPositions;
        FIELDS(sizeOfLevel, enterancesPositions)
    };
    std::vector<LevelEntrancePositionListByLevelSize> comicBorderEntrancesPositionsList,
        epilogueBorderEntrancesPositionsList;
    Ref<SceneObject> comicBorderEntrance, comicBorderCorner, epilogueBorderEntrance; // templates
    Ref<LevelColorReplacements> levelColorReplacements, sketchMaterialReplacements;
    Ref<SceneObject> BackgroundsRoot;
    Ref<SoundEventEmitter> soundImpactDirtEventEmitter, soundImpactStoneEventEmitter;
    int bloodDebrisPoolIdx = -1, inkPoolIdx = -1, healthOrbPoolIdx = -1;

    FIELDS(enteredEntranceWorldPosition, worldMap, placeAtClosestEntrance, loadLevelOverride, worldWidth, worldHeight,
           worldIndex, worldSubIndex, startingWorldIndex, isTutorial, levelTimer, levelTimerRealtime,
           levelColorReplacements, sketchMaterialReplacements, isCheatedLevel, cheatedChosenBoss, initialWorldIndex,
           loadedWorldArea, comicBorderEntrancesPositionsList, epilogueBorderEntrancesPositionsList,
           comicBorderEntrance, comicBorderCorner, epilogueBorderEntrance, lastLevelBeforeSaveGridPosition,
           lastPageHasChallenge, chaosMonsterWorld, lastChosenPageChallengeType)

    static inline Ref<World> instance;
    static Ref<World> FindInstance();
    static constexpr const char* LevelDescriptionsResourceName = "levelDescriptions";
    static constexpr char LevelDescriptionSeparatorCharacter = '*';
    static std::vector<LevelDescription> ReadLevelDescriptions();

    // Questions.
    static bool IsInRoom() { return Scenes::Active().name.find("Room") != std::string::npos; } // and not in a menu
    bool HasGrid() const { return levelsGrid.sizeX > 0 && levelsGrid.sizeY > 0; }
    Room GetLevelFromGridPosition(Vec2 cell) const;   // none outside the page
    Room GetLevelFromWorldPosition(Vec2 place) const; // the same, in world units from the page's lower left corner
    std::vector<Room> RoomsOfGrid() const;            // each once: column by column, from the bottom
    float GetLoadingProgress() const;                 // 0 to 1
    // Heroes get a moment to look round in each room, and a longer one in later books.
    bool CanEnemiesAttack() const {
        const float secondsToLookRound = 1 + 0.25f * float(worldIndex);
        return levelTimer > secondsToLookRound;
    }
    // For the lobby. Books and pages count from 1 here; the menu gives 0 and an empty text.
    int GetCurrentSessionWorldIdx() const;
    int GetCurrentSessionPageIdx() const;
    std::string GetCurrentSessionProgress() const;

    // From book to book.
    bool IsPageOver() const; // the heroes have left it, and with the next one the dead come back
    void EndComic();         // its main boss's page is over: from here on the stored run goes on with the next book
    void NextComic();        // begins that book

    // From page to page, in this order.
    static void CheckGeneralPageChallenge(); // completes those that are about the page, if they are won
    void IncrementWorldSubIndex();
    void InitGoToNextWorld();              // begins the cutscene that turns the page
    void GoToNextWorld();                  // begins the page of worldIndex and worldSubIndex; calls the next three
    static void OnGoToNextWorld();         // counts the finished page and clears it away
    void CreateNewWorld();                 // generates the page and its map; throws if there can be none
    void FinishGoingToNextWorld();         // loads the first room
    Routine EnableDisableAfterAnimation(); // shows the new page
    void Clean();                          // drops the grid
    static void DestroyEnviroParticles();
    static void ResurrectCoOpDeadPlayerIfNeeded();
    static void MatchHPWithOtherPlayer(const Ref<PlatformerCharacter2D>& platformerCharacter2D);

    // Setting rooms up.
    void BeginInActiveScene();               // for a program started in a room: builds a page around it
    void DeactivateLoadedScene();            // puts a room to sleep that was just loaded and set up
    void FirstSetupLevel(const Room& level); // once a page: walls, layout, enemies
    void SetupLevel();                       // runs whenever the heroes enter a room
    void ApplyLightsOption();
    void FollowForegroundsOption();
    void OnFirstVisitLevel(const Room& nextLevel);
    void CheckIsSketchbook();
    static void ReplaceSpritesDefaultInCurrentLevel(); // chooses materials for the room's look and lights
    static void ReplaceSpritesDefaultInTiledSRContainer();

    // From room to room. Every way there passes GoTo, and every way off the page StoreRunBeforeLeaving.
    void LoadNextLevel(const Ref<LevelEntrance>& enteredEntrance); // through an opening; off the page's edge, turns it
    void GoTo(const Room& next, const std::function<void()>& onceRunIsStored = {},
              const std::function<void()>& onArrival = {});
    void StoreRunBeforeLeaving();      // gives the heroes what is theirs, and stores the run
    void ChangeRoom(const Room& next); // the second half alone, which calls the next two; its scene must be loaded
    void LoadLevel(Room nextLevel);
    void OnEnterLevel();
    void ReturnObjectsDisabledOnExitToPool(bool active, const Room& level);
    void UpdateWasLevelFragmentVisited();
    // Into a room outside the grid, and back from it. One that the page lacks is refused and logged.
    void ToggleSecretLevel();
    void ToggleStoryLevel();
    void ToggleMrScrivoLevel();
    void ToggleBenchmarkLevel(int index);

    // Arriving.
    void PlacePlayer();
    void PlacePlayerAtSpawnPoint();
    void ComeInAgain(PlatformerCharacter2D& hero) const;                    // through the closest opening
    void RemoveDanger(Vec3 position, const Ref<LevelEntrance>& entrance);   // takes away shots near the hero
    void RestoreEnemies(Vec3 position, const Ref<LevelEntrance>& entrance); // heals enemies that were left behind
    bool RestoreMovingEnemyInOriginalState(const Ref<DamageableObjectEnemy>& enemy);

    // The stored run.
    std::vector<std::string> SaveGeneratedWorld(); // this object, the visited cells, then every room
    std::string ToJson();
    std::string PackagesOnLevelsToJson() const;
    static void CheckRecord(std::string_view worldText, std::string_view packages); // throws if they can't be played
    static std::string_view HeadOf(std::string_view worldText);                     // this object's own part
    void GetSavedWorld();
    void GenerateWorldFromJson(std::string_view worldText);
    void GetOverridePackagesFromJson(float x, float y, const Ref<InteractableItem>& interactableItem) const;
    void OnLoadChangeScene(); // back to the room in which the run was stored

    void Created() override;
    void Start() override;
    void Update() override;
    void Destroyed() override;

private:
    // Steps of a frame.
    void LoadNextRoom();
    void BeginPlayWhenReady();
    void AdvanceTimers();
    void TurnPage();
    void UpdateRoom();

    // Turning the page, in this order.
    void LeavePage(const LevelEntrance& exit);
    void TurnPageAtOnce(const LevelEntrance& exit);
    void OpenRewardsThenTurnPage();
    void TurnPageAfterRewards();
    void CloseScreensOfLostRun();
    void MakeNextPageWhenCovered();
    void ReplaceCoveredPage();
    void MakeNextPage();
    void OpenNextPage();
    void BeginPage();
    void BeginStoredPage();
    void BeginNewPage();
    void BeginEmptyPage();
    void LoadFirstRoom();
    Routine WatchFirstRoom(Room room);
    Routine GiveUp(std::string reason);

    // The page's rooms.
    void FindWorldMap();
    void ShowPageOnMap() const;
    void DrawNewPage() const; // its map, as a picture for the cutscene that turns the page
    void MakePageOfOneRoom(const Scene& scene);
    void FinishLoading();
    void LoadInBackground(const Room& room);
    void MakeLoadedRoomCurrent(Scene& scene);
    void FinishLoadedRoom();
    void FurnishLoadedRoom();
    void MakeCurrent(const Room& room);
    void GoOnWithoutLoadingRoom();
    void RemoveFromPage(const Room& lost);
    bool IsOnGrid(const Room& room) const { return GetLevelFromGridPosition(room->gridPosition) == room; }

    void LeaveThrough(LevelEntrance& entrance, int opening);

    // Into a room outside the grid, and back.
    void EnterSecretRoom();
    void LeaveSecretRoom();
    void EnterNarratorsRoom(const Room& room);
    void LeaveNarratorsRoom();
    void GoBack(const Room& room, Vec2 place);

    void PlaceAtWayIn();
    void ArriveThroughOpening();

    Room roomOfHeroes_; // kept here while a loading room is currentLevel
};
