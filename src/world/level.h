#pragma once
#include "common/types/npc_type.h"
#include "engine/scenes/scene.h"
#include "presentation/gore/blood_stain.h"
#include "world/level_description.h"
#include "world/persistent_object.h"

#include <map>
#include <optional>

class Collider;
class DamageableObjectEnemy;
class FlightMap;
class InteractableItem;
class LevelEntrance;
class RunesShootingVampireStateMachine;
class SecretEntrance;
class SpriteRenderer;
class SyncedObject;
class W02Door;

// One room of the page: where it lies, what the generator put into it, and what has happened there.
//
// Its scene is never moved: `position` says where the scene's origin would lie on the page. The scene is loaded and set
// up once a page, in this order, while the room is World::currentLevel and its scene the active one:
//
//     ProcessEntrances    which openings are wall                            rooms/level_entrance.cpp
//     RestoreSceneState   a layout within the enemy budget, package, boss    rooms/level_state.cpp, level_dressing.cpp
//     ProcessBlockades    the walls are cut and coloured, enemies swapped    rooms/level_colors.cpp, level_enemies.cpp
//     GenerateEnemiesList, ApplyStatus, SetComicBorderTransform, PlaceComicBorderDecorations
//
// From then on the scene sleeps whenever the heroes are elsewhere, so that its objects keep their state by themselves.
struct Level {
    using NPCType = ::NPCType;
    CLASS_ENUM(EpilogueSetting, Vampire, Demon, Viking)

    struct Bounds {
        Vec3 m_Center, m_Extent; // the extent is half the size
        FIELDS(m_Center, m_Extent)
        bool Contains(Vec2 point) const { // its edges count as inside
            return std::abs(point.x - m_Center.x) <= m_Extent.x && std::abs(point.y - m_Center.y) <= m_Extent.y;
        }
    };
    struct ReplacedEnemy {
        int objectID = 0;             // of the enemy or the place that the scene had
        Ref<SceneObject> replacement; // none if that one stayed
        DamageSource replacementIndex = DamageSource::NotSet;
    };
    // Where the scene has an enemy that follows a path or a wall.
    struct MovingEnemyPosition {
        DamageSource source;
        Vec3 position;
        Rotation rotation;
    };
    struct LyingConsumable {
        std::string name; // of its template
        Vec2 position;
        FIELDS(name, position)
    };
    // What the heroes know of its package. The map goes on showing it once that is used up.
    struct PackageMark {
        NPCType npc = NPCType::None;
        Vec3 place;    // in the map's frame; none before they have been there
        int price = 0; // of a chest that they have looked at
        FIELDS(npc, place, price)
    };
    // A shot that stays with the room while the heroes are away. Making the record locks a shot to the room.
    struct DisabledOnExitGameObjectFromPool {
        DisabledOnExitGameObjectFromPool(const Ref<SceneObject>& t_gameObject, int t_poolListIdx);
        void ReturnToPool(bool isActive) const;
        Ref<SceneObject> gameObjectFromPool;
        int poolListIdx; // its line in the default pool group
    };
    // The host's number for an object that the client hasn't found yet.
    struct ObjectIDPendingAssignment {
        int objectID = -1;
        Vec2 objectPosition;
        int prefabID = -1;
    };

    // Its place on the page. Cells count from the lower left corner.
    LevelDescription description;
    Vec2 position;                     // world units
    Vec2 gridPosition, gridSize{1, 1}; // its lower left cell, and how many it covers
    Bounds bounds;                     // world units
    int levelFamily = 0;               // rooms of one family don't lie side by side

    // Its openings, in the order of the description.
    std::vector<bool> areEntrancesDisabled;           // walled up; filled by the generator
    std::vector<int> numAttemptsToMatchEntrance;      // how often a neighbour didn't fit there
    std::vector<Vec2> entrancesCastOntoGridPositions; // in cells, to the nearest half
    bool isBeforeStoryInitialLevelClosedDown = false; // the only way out is to the right

    // What the generator made of it.
    bool isLeftTopLevel = false, isExitLevel = false;                           // where the page begins and ends
    bool isSecretLevel = false, isStoryLevel = false, isBenchmarkLevel = false; // outside the grid
    bool isEditorStartingLevel = false;                                         // the game was started in this room
    bool isMrScrivoStoryLevel = false;                                          // a piece of the story is told here
    bool isDarkLevel = false;                                                   // lit by lamps alone
    bool isGoldLevel = false, enemiesInGoldRoom = false;
    bool isSketchTrapLevel = false;      // it closes, and enemies come in waves
    bool sketchTrapInstantStart = false; // without waiting until its own enemies are dead
    bool forceNoEnemies = false;
    float difficulty = 0;          // for layouts that have none of their own
    int removeTrapsPercentage = 0; // each trap's chance to be left out
    EpilogueSetting chosenEpilogueSetting = EpilogueSetting::Vampire;
    int isReachable = 0;                // the number of the last search that got here
    bool isImportantInEpilogue = false; // it stays when the epilogue's page is thinned out
    Level* reachabilityPath = nullptr;  // the room from which that search came

    // Its package or person.
    bool hasPackage = false; // until it is used up
    NPCType hasNPC = NPCType::None;
    Ref<InteractableItem> visitedPackage; // the one that the heroes opened
    bool removePackages = false;          // the next set-up empties all spots
    bool monsterTrapPackage = false;      // it has turned out to be a monster
    int epiloguePackageCollected = 0;

    // Its boss.
    DamageSource chosenBoss = DamageSource::NotSet; // until it is dead
    bool isMainBossLevel = false;
    DamageSource mainBoss = DamageSource::NotSet;
    bool bossRecentlyKilled = false; // its shots are still being swept up
    int framesSinceBossKilled = 0;

    // The way to the page's secret room.
    bool hasSecretEntrance = false, secretDiscovered = false, secretVisited = false;
    bool secretOpened = false; // by a combo
    Ref<SecretEntrance> secretEntrance;
    int secretLevelIndex = 0; // of a secret room: which one it is

    // The heroes' visits.
    bool wasVisited = false, canFastTravel = false;
    int numTimesWasLeft = 0;
    std::vector<int> numVisitedEntrances;     // how often each was used, in the order of the scene
    bool hasBlockedEnterances = false;        // a fight has closed it: no fast travel, no saving
    bool disablePlacePlayerUntilLeft = false; // the heroes stand where a stored run put them
    std::vector<BloodStain> BloodStainsStructs;
    std::vector<DisabledOnExitGameObjectFromPool> gameObjectsFromPoolList;

    // What the map shows of it already.
    bool haveEntrancesBeenPlacedOnMap = false, packageSeenInGame = false, packagePlacedOnMap = false;
    bool swapedToNpcOnMap = false, bossPlacedOnMap = false, secretPlacedOnMap = false;
    bool ninjaTargetPlacedOnMap = false, epilogueDoorMarkerPlacedOnMap = false;
    bool hadPackage = false; // it was used up before the run was stored
    PackageMark packageMark;

    // Its scene.
    std::shared_ptr<SceneLoad> loadingProgress;
    Ref<Scene> loadedScene; // none until it is loaded
    bool wasSetup = false;
    std::map<std::string, int> chosenVariants;                        // by the name of the chooser's object
    std::optional<std::vector<PersistentObject::Status>> levelStatus; // none before the first set-up
    std::map<int, Ref<PersistentObject>> persistentObjects;           // by the number that the scene gives them
    std::vector<int> toForceGameplaySettingType; // what the host has decided for the room's settings
    bool disableGameplays = false;               // a challenge, the story or a trap has the room
    bool hadLaserVariantChosen = false, replaceLaserTraps = false;

    // Its walls. The numbers are those of corners in the outlines as they were drawn.
    std::vector<int> removedEntranceVerts, removedEntranceBackgroundVerts; // these go, which leaves a wall
    std::vector<int> removedColliderVerts; // these stay drawn, but nobody gets through until the room is opened
    std::vector<Vec2> removedColliderVertsPositions;
    float lowestColliderYPosition = std::numeric_limits<float>::lowest(); // whoever is below it fell out of the room
    std::vector<Ref<Collider>> oneWayPlatformsInLevel;
    bool oneWayPlatformsInLevelGenerated = false;
    Ref<FlightMap> aiMap;

    // Its look.
    bool isSketchPossible = false, isSketchActive = false;       // drawn in pencil
    bool isHalfSketchActive = false;                             // pencil creeps in from the edges
    std::vector<Ref<SceneObject>> sketchBookDisabledGameObjects; // hidden while it is drawn in pencil
    Ref<SceneObject> comicBorderTransform, epilogueBorderTransform;
    float entranceAddOffset = 0; // by so much the panel's border was moved outward, left and right

    // Its enemies.
    std::vector<Ref<DamageableObjectEnemy>> enemiesOnLevel; // those that the heroes have to beat here
    std::vector<Ref<DamageableObjectEnemy>> enemiesStartedOnlevelList;
    std::vector<Ref<RunesShootingVampireStateMachine>> vampiresOnLevel;
    std::vector<Ref<W02Door>> doorsOnLevel;
    std::vector<ReplacedEnemy> replacedEnemies;
    std::vector<Vec3> sketchTrapSpawnPointsPositions; // near these its trap sends enemies
    int threatLevel = 0, maxThreatLevel = 15;         // of all of them together
    float sizeThreatModifier = 1;                     // a larger room bears more
    int eliteEnemiesCount = 0;
    bool hasNinjaTarget = false; // one of them is to be killed by hand

    // What both devices of an online game know by the same number.
    std::map<int, Ref<SyncedObject>> syncedObjectsByID;
    std::vector<ObjectIDPendingAssignment> objectIDsPendingAssignment;
    std::vector<Ref<SyncedObject>> tempCandidateSyncedObjects;

    // What a stored run keeps of the scene.
    std::vector<std::string> chosenVariantsStringsList, enemiesStringsList, w02DoorsStringsList;
    std::vector<LyingConsumable> consumablesOnLevel;
    bool restoredEnemies = false; // the enemies come from that list
    bool allEnemiesOnLvlDead = false;
    std::string bloodStainsText; // the stains as the heroes left them, already written

    FIELDS(description, position, gridPosition, gridSize, bounds, areEntrancesDisabled, numAttemptsToMatchEntrance,
           removedEntranceVerts, removedColliderVerts, removedColliderVertsPositions, removedEntranceBackgroundVerts,
           levelFamily, haveEntrancesBeenPlacedOnMap, wasVisited, isLeftTopLevel, numTimesWasLeft, isReachable,
           difficulty, forceNoEnemies, isEditorStartingLevel, entrancesCastOntoGridPositions, hasPackage, hasNPC,
           packageSeenInGame, packagePlacedOnMap, swapedToNpcOnMap, bossPlacedOnMap, secretPlacedOnMap, chosenBoss,
           isMainBossLevel, mainBoss, isSecretLevel, isBenchmarkLevel, hasSecretEntrance, secretDiscovered,
           secretVisited, isDarkLevel, isStoryLevel, isMrScrivoStoryLevel, removeTrapsPercentage, BloodStainsStructs,
           wasSetup, lowestColliderYPosition, secretEntrance, canFastTravel, replaceLaserTraps,
           isBeforeStoryInitialLevelClosedDown, disableGameplays, chosenEpilogueSetting, monsterTrapPackage,
           sketchBookDisabledGameObjects, isSketchTrapLevel, sketchTrapInstantStart, hasNinjaTarget,
           ninjaTargetPlacedOnMap, vampiresOnLevel, chosenVariantsStringsList, enemiesStringsList, doorsOnLevel,
           w02DoorsStringsList, restoredEnemies, allEnemiesOnLvlDead, numVisitedEntrances, enemiesInGoldRoom,
           epiloguePackageCollected, toForceGameplaySettingType, sketchTrapSpawnPointsPositions, consumablesOnLevel,
           secretOpened, isSketchActive, packageMark)

    Level() = default; // to be filled from a record
    // Casts the openings onto the grid, reads the family from the name and rolls how many traps are left out.
    Level(LevelDescription roomDescription, Vec2 worldPosition, Vec2 cell);
    std::string CreateJson(); // the room's part of a stored run
    void UpdateRecord();      // notes what that holds of the scene, while those in it are awake
    static std::shared_ptr<Level> CreateLevelFromJson(std::string_view json);

    bool HasBoss() const { return chosenBoss != DamageSource::NotSet; }
    Vec2 getBorders() const; // which edges of the page it touches: -1, 0 or 1 on both axes; 1 if it touches both

    // Fitting rooms together. `entrance` counts the description's openings. None of these allocates.
    void CastEntranceOntoGrid(int entrance);
    // Every opening that leads into `other` meets one there. One that has failed a thousand times is walled up.
    bool AlignsWith(const Level& other, bool checkLevelFamily);
    bool EntranceLeadsToLevel(int entrance, const Level& otherLevel) const;
    bool FindMatchingEntrance(int entrance, const Level& otherLevel) const;
    bool FindMatchingEntrance(int entrance, const Level& otherLevel, Vec2& matchingEntranceWorldPosition) const;
    Vec2 GetEntranceTargetWorldPosition(int entrance) const; // a point behind the opening
    Vec2 GetEntranceTargetGridPosition(int entrance) const;  // the same in cells
    bool IsEntranceClosed(int entrance) const;
    int EntranceAt(Vec2 scenePosition) const; // -1 if the description has no opening there
    void OpenAllEntrances();

    // Its life.
    void StartLoading(); // in the background: see loadingProgress
    void ProcessEntrances();
    void RestoreSceneState();
    void ProcessBlockades();
    void ApplyStatus();     // tells each persistent object what was chosen for it
    void LevelStart();      // the heroes come in
    void StoreSceneState(); // they leave: what moves keeps its speed, and leftovers are cleared away
    void TryToAssignPendingObjectIDs();

    // What the generator has chosen goes to one of the scene's spots.
    void PlacePackages(bool includeInactive);
    void RemovePackages();
    static Ref<InteractableItem> GetReplacedPackage(NPCType npc); // its template, if it has one
    void PlaceBoss();
    void CreateSecretEntrance(const Ref<LevelEntrance>& entrance);
    static void ActivateObjectVariant(const Component& chosenObject); // the layouts above it show it

    // Enemies.
    void ReplaceEnemies(); // others take the place of some, by book and page; those of a stored run come back
    // The template of that kind of enemy, in ink or in pencil as the room is drawn; none if there is no such.
    static Ref<SceneObject> GetReplacementForIndex(DamageSource replacementIndex);
    void GenerateEnemiesList();  // and counts them on the HUD
    void ReplaceSketchEnemies(); // by their twins in pencil
    void GenerateW03Teleports(const std::vector<Ref<DamageableObjectEnemy>>& enemiesAfterReplacements);
    void GenerateW03Shields(const std::vector<Ref<DamageableObjectEnemy>>& enemiesAfterReplacements);
    void CreateTeleport(const Ref<DamageableObjectEnemy>& enemy, bool assignParent); // it waits in there for a hero
    void CreateShieldOnEnemy(const Ref<DamageableObjectEnemy>& enemy, int numberOfDrones); // 0 leaves it to chance
    // Of the enemies and their places, only the first barrel is left.
    static std::vector<Ref<Component>>& DeleteDoubleBarrels(std::vector<Ref<Component>>& replaceableEnemy);

    // Props and traps.
    void CreateDestructibles();
    void CreateSpikes(); // what is drawn as spikes hurts
    void KeepBloodStain(const BloodStain& stain);
    void CreateBloodStains(); // shows those that the room has, or none to players who don't want to see blood
    void RemoveTraps();
    void RemoveAmmo(); // every shot in the air
    void GenerateSketchTrapSpawnPoints();
    void ChooseEpilogueVariants();

    // Finding one's way.
    void NoteLowestRock();
    void GenerateOneWayList();
    void GenerateCollisionRegions(); // grass and rock, for what a shot kicks up
    void CreateAIMap();

    // Colours and darkness.
    void UpdateLevelColor();    // by book and page
    void AddSketchLevelColor(); // the terrain learns how it looks in pencil
    void SketchbookObjectEnable();
    void EnableDarkness();
    static void ReplaceSpritesDefault(SpriteRenderer& spriteRenderer); // lit or plain, as the options say
    static void UpdateWorldMapBackgroundColor();

    // The panel's border.
    void SetComicBorderTransform();
    void PlaceComicBorderDecorations();
};
