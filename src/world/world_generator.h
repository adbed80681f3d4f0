#pragma once
#include "core/profile/game_data.h"
#include "world/level_description.h"

class World;
struct Level;

// Puts one page together from the room catalogue and writes it into the World: the grid of rooms, which entrances are
// open, and where bosses, packages and secrets are. It loads no scene. Only the host generates.
//
// Column 0 is at the left and row 0 at the bottom. A page of a comic book begins at the top left and is left at the
// bottom right; the epilogue's begins in the middle.
class WorldGenerator {
public:
    static constexpr std::string_view kTutorialStart = "W00_Room_01_02_01";
    static inline std::string initialLevel; // the name of the page's start room, set before Generate

    explicit WorldGenerator(World& world_) : world(world_) {}

    // Builds the page of World::worldSubIndex. Throws a GameError when the catalogue lacks a room that the page needs.
    void Generate();
    // True when every room within two steps of the heroes has been visited.
    bool IsPlayerInADeadEnd() const;
    bool CanBeFinishedFrom(const std::shared_ptr<Level>& room); // the page, by heroes who are there
    // Writes a room into the cells that it covers, also one that was read from a stored run.
    void AddLevelToWorld(const std::shared_ptr<Level>& level);

    int attempts = 0; // how many layouts the page took until all its rooms were connected

private:
    using Room = std::shared_ptr<Level>;
    using Descriptions = std::vector<const LevelDescription*>;

    // The page: generator/page.cpp
    void TakeBookFromStartRoom() const;
    void GenerateFilledPage();
    void CreateEmptyPage();
    void GenerateTutorial();
    void GenerateCheatBossWorld(const std::string& levelName, DamageSource bossSource);
    Room CreateAtTopLeft(std::string_view name);
    void CollectPool();
    void PlaceFirstRoom();
    void PlaceStartRoom();
    void BeginIn(const Room& room) const;
    void LayOutRooms();
    void CloseEntrancesOffPage(Level& room) const;
    void DestroyLayout();
    void FinishPage();
    void MarkExit() const;
    void RenewRoomsOffGrid();
    void FurnishRooms();
    void CreateGrid(int width, int height);
    const LevelDescription& FindDescription(std::string_view name) const;
    Descriptions PoolWhere(const std::function<bool(const LevelDescription&)>& isWanted) const;
    Room CreateLevel(const LevelDescription& levelDescription, Vec2 gridPosition);
    static void RollEntrances(Level& level);
    void RemoveLevelFromWorld(const Room& level);
    Room RandomCell() const; // the room of any cell; none for an empty one
    Vec2 RandomGridPosition(int firstColumn = 0) const;
    bool IsComicBook() const;

    // Filling the grid and connecting its rooms: generator/placement.cpp
    void Fill();
    float ChanceInFill(const LevelDescription& description) const;
    bool GenerateLevel(int iX, int iY, int maxAttempts);
    bool TryRoomOfPool(int numberInPool, Vec2 cell, Room& room);
    Room PlaceWhereItFits(int tries, const std::function<Room()>& makeCandidate);
    bool AreCellsFree(Vec2 gridPosition, Vec2 gridSize) const;
    bool RespectsPageEdges(const Level& level) const;
    bool CanLevelBePlaced(Level& level);
    bool TryBesideNeighbours(Level& level);
    bool AlignsWithNeighbor(Level& level, int gridX, int gridY);
    Room RoomBehind(const Level& level, int entrance) const; // none behind a closed one
    std::vector<Room> Spread(const Room& from, const std::function<bool(const Level&)>& mayEnter = {});
    bool HasLastSearchReached(const Level& room) const;
    bool TestReachability();
    bool ConnectRooms();
    Room SearchForCutOffRoom();
    bool TryOpenLevel();
    bool OpenWayInto(Level& cutOff) const;
    std::vector<Level*> ListCutOffNeighbours() const;
    void RemoveEpilogueLevels();
    void MarkRoomsThatStay();
    void KeepSideBranches();
    Room DrawEndOfBranch(bool isAtRightEdge) const;
    void CloseEntrancesToRemoved(Level& room) const;
    bool HasUnvisitedNeighbour(const Level& room) const;

    // Rooms with a role: generator/special_rooms.cpp
    void PlaceSpecialRooms();
    void PlaceStoryAndTreasure();
    void PlaceStoryFragments();
    void PlaceFights();
    void PlaceGeneralByChance();
    void GenerateMrScrivoLevel(const GameData::StoryFragmentPlacement& storyRoom);
    void AllowOnlyGoRightOnInitialLevel();
    void GenerateSecretEntrance();
    Room CreateAtOuterWall(const LevelDescription& description);
    void GenerateGoldLevel();
    void GenerateExitLevel();
    Room CreateAtExit(const LevelDescription& description);
    void GenerateGeneralLevel(GameData::ChallengeType challenge);
    void GenerateChaosPackageMonsterLevel();
    Room PlaceChallengeRoom(const LevelDescription& description, NPCType host);
    void CreateRoomsOffGrid();
    Room CreateSecretRoom() const;
    Room CreateArenaOfLastBoss() const;
    Room CreateOffGrid(std::string_view name) const;
    void GenerateBenchmarkLevel();
    void PlaceSketchTrapLevel();
    void PlaceDarkLevels();
    Room DrawRoomToDarken(int firstColumn) const;

    // Packages and NPCs: generator/packages.cpp
    void GeneratePackages();
    void GenerateFirstRoomNpc();

    // Bosses: generator/boss_rooms.cpp
    void GenerateMainBossWorld();
    Room CreateArenaOfMainBoss(std::string_view roomName, int number);
    void GenerateBosses(int neededBosses);
    bool GenerateBoss(DamageSource chosenBoss);
    Room PlaceOneOf(const Descriptions& arenas);
    void GenerateEpilogueBosses();
    void PlaceOnRing(DamageSource boss, float angle);

    World& world;
    Descriptions currentWorldLevels;  // the pool: the ordinary rooms of this book
    std::vector<float> chancesInFill; // for each room of the pool
    int reachabilitySearchID = 0;     // a room that the latest search reached has it in isReachable
};
