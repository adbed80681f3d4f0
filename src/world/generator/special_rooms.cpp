#include "common/current.h"
#include "common/odds.h"
#include "common/prefab_reference.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "engine/log.h"
#include "hero/platformer_character_2d.h"
#include "npcs/challenges/package_challenge.h"
#include "npcs/inventory.h"
#include "world/generator/room_names.h"
#include "world/world.h"
#include "world/world_generator.h"

namespace {
// Percentages of pages that have such a room.
constexpr int kSecretChance = 66, kGoldChance = 8, kGeneralChance = 80, kChaosChance = 12;
constexpr int kTriesForARoom = 1000;
constexpr int kPageBeforeMainBoss = kMainBossPage - 1;
constexpr float kChallengeColumn = 2; // where the General and the chaos monster wait
constexpr int kMostSecretDraws = 502;

float MoreChaosOf(const Ref<PlatformerCharacter2D>& hero) {
    return (*hero->inventory)[Modifier::StreamBonusChallengeMoreChaos];
}

// Returns the chance in percent that the monster comes. Heroes who have asked for more chaos raise it.
int ChanceOfChaosMonster() {
    int chance = kChaosChance;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        chance += std::max(0, int(MoreChaosOf(hero)));
    return chance;
}

// Lists the General's challenges that the player hasn't completed. He keeps the speed course for last.
std::vector<GameData::ChallengeType> ChallengesLeftForGeneral() {
    using enum GameData::ChallengeType;
    std::vector<GameData::ChallengeType> left;
    for (const auto& offer : PrefabReference::GetInstance()->packageGeneral->relatedChallenges)
        if (!offer.Record().isCompleted) left.push_back(offer.challenge);
    if (left.size() > 1) std::erase(left, SpeedChallenge2);
    return left;
}

// Draws a secret room, not the book's last one or the third of a kind in a row. After too many draws any will do.
int DrawSecretNumber(int worldIndex) {
    const GameData& profile = *GameData::FindInstance();
    for (int draws = 1;; ++draws) {
        const int number = Random(1, kSecretsOfABook + 1);
        const bool wasLast = number == profile.secretLevelsLastVisitedInWorldsIndex.at(worldIndex);
        const bool wouldBeThirdOfKind = profile.CheckLastSecretTypes(GameData::GetSecretType(number));
        const bool suits = !wasLast && !wouldBeThirdOfKind;
        if (suits || draws == kMostSecretDraws) return number;
    }
}

template <class T> void EraseAt(std::vector<T>& list, int index) {
    list.erase(list.begin() + index);
}

// Decides whether the secret entrance is in the right or the left wall. Rooms drawn for both leave that to chance.
bool RollsRightWall(LevelDescription::SecretsAvailable drawnFor) {
    using enum LevelDescription::SecretsAvailable;
    if (drawnFor == SecretsBoth) return Random(0, 2) == 0;
    return drawnFor == SecretsRight;
}

// Returns the last entrance that the room has on that side; -1 if there is none.
int LastEntranceAt(Direction side, const Level& room) {
    const std::vector<Direction>& sides = room.description.entrancesDirections;
    int entrance = int(sides.size()) - 1;
    while (entrance >= 0 && sides[entrance] != side) --entrance;
    return entrance;
}

// Takes an entrance out of the room: each of these lists has a line for it. The description is the room's own copy.
void RemoveEntrance(Level& room, int entrance) {
    EraseAt(room.description.entrancesDirections, entrance);
    EraseAt(room.description.entrancesPositions, entrance);
    EraseAt(room.areEntrancesDisabled, entrance);
    EraseAt(room.entrancesCastOntoGridPositions, entrance);
    EraseAt(room.numAttemptsToMatchEntrance, entrance);
}

// Returns where a piece of the story is told: beside the start room, or in the lower right or lower left corner.
Vec2 CellOfStory(GameData::PlaceOnPage place, const World& page) {
    switch (place) {
    case GameData::PlaceOnPage::Beginning: return {1, float(page.worldHeight - 1)};
    case GameData::PlaceOnPage::End: return {float(page.worldWidth - 1), 0};
    default: return {0, 0};
    }
}

// The player has something to unlock, and neither carries a blueprint nor has brought one home.
bool IsBlueprintDue(const World& page) {
    return GameData::HasSomethingToUnlock(page.worldIndex + 1) && !GameData::HasBlueprint() &&
           !GameData::HasBlueprintDelivered();
}

// Returns whether the room is small, and nothing else happens in it.
bool CanBecomeSketchTrap(const Level& room, Vec2 startCell) {
    const bool isSmall = room.gridSize.x <= 2 && room.gridSize.y < 2; // one cell, or two side by side
    const bool isTaken = room.hasNPC != NPCType::None || room.isSketchTrapLevel || room.hasSecretEntrance ||
                         room.isDarkLevel || room.HasBoss();
    return isSmall && !isTaken && room.gridPosition != startCell;
}

// Returns how many sketch traps the page gets. Each hero who has asked for more chaos brings another one.
int CountSketchTraps() {
    int count = 1;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        if (MoreChaosOf(hero) > 0) ++count;
    return count;
}

// Returns how many rooms of a page are to be dark: 1 to 5, but none on half the pages.
int RollDarkRooms() {
    const bool hasDarkness = Random(0, 2) != 0;
    return hasDarkness ? Random(1, 6) : 0;
}

bool MayBeDark(const Level& room, int firstColumn) {
    const bool isStage = room.hasNPC == NPCType::General || room.hasNPC == NPCType::MrScrivo || room.isSketchTrapLevel;
    return !isStage && room.gridPosition.x >= float(firstColumn);
}

// Asks whether the next page is that of the main boss. On a trade show a book has one page before it.
bool LeadsToMainBoss(const World& page) {
    return page.worldSubIndex == kPageBeforeMainBoss || GameData::FindInstance()->BuildVersion()->isExpoBuild;
}

// Rolls whether the monster that pretends to be a package comes to this page. A book has it once at most, and players
// who have never died are spared.
bool RollsChaosMonster(const World& page) {
    const bool isRolled = Rolls(ChanceOfChaosMonster());
    const bool hasNeverDied = GameData::FindInstance()->heroStats.GetDeaths() < 1;
    const bool wasInThisBook = page.chaosMonsterWorld == page.worldIndex;
    return isRolled && !hasNeverDied && !wasInThisBook;
}

// Rolls whether the General comes to a page on which he may. He stays away from the harder modes.
bool RollsGeneral() {
    return Rolls(kGeneralChance) && GameData::FindInstance()->IsPersistentUpgradesMode();
}

// The author, MrScrivo, tells a piece of the story in this room. It is drawn in pencil meanwhile.
void PutAuthorInto(Level& room) {
    room.isMrScrivoStoryLevel = true;
    room.isSketchPossible = true;
    room.hasNPC = NPCType::MrScrivo;
}

// The General's first speed challenge has no room in which it could be won, and others wait for it. So it counts as won
// as soon as he wants to come with any challenge.
void CompleteChallengeWithoutRoom() {
    HeroStats::CompleteChallenge(int(GameData::ChallengeType::SpeedChallenge), /*challengedPlayer=*/{});
}

// The first page, the rhythm mode and a friend's device have no sketch traps.
bool HasSketchTraps(const World& page) {
    const bool isFirstPage = page.worldSubIndex == 0;
    const bool isClient = TorvexMultiplayer::Get()->isOnlineMultiplayer && TorvexMultiplayer::IsClient();
    return !isFirstPage && !IsRhythmGame() && !isClient;
}

void LogAdded(std::string_view role, const Level& room) {
    Log("Adding ", role, " Level ", room.description.name, " at (", room.gridPosition.x, ", ", room.gridPosition.y,
        ")");
}
}

// Places the rooms that have a role on this page. A cell that two of them want goes to the one that comes first here.
void WorldGenerator::PlaceSpecialRooms() {
    world.hasGeneral = false;
    if (!IsComicBook()) {
        GenerateEpilogueBosses();
        return;
    }
    const bool hasOnlyLessons = world.isTutorial;
    if (!hasOnlyLessons) PlaceStoryAndTreasure();
    if (LeadsToMainBoss(world)) GenerateExitLevel();
    if (!hasOnlyLessons) PlaceFights();
}

void WorldGenerator::PlaceStoryAndTreasure() {
    GameData& profile = *GameData::FindInstance();
    if (!profile.BuildVersion()->isExpoBuild) PlaceStoryFragments();
    const bool hasSecret = Rolls(kSecretChance) && profile.gameMode != GameData::GameMode::RhythmBased;
    if (hasSecret) GenerateSecretEntrance();
    if (Rolls(kGoldChance)) GenerateGoldLevel();
}

// Places the rooms of mini-bosses, of the General with a challenge, and of the monster that pretends to be a package.
void WorldGenerator::PlaceFights() {
    const int neededBosses = world.worldSubIndex; // none on a book's first page, and one more on each that follows
    GenerateBosses(neededBosses);
    PlaceGeneralByChance();
    if (RollsChaosMonster(world)) GenerateChaosPackageMonsterLevel();
}

// Places the pieces of the story that are told on this page, and that the player hasn't seen. The profile has the list,
// in which books and pages count from 1.
void WorldGenerator::PlaceStoryFragments() {
    const int book = world.worldIndex + 1, page = world.worldSubIndex + 1;
    for (const GameData::StoryFragmentPlacement& fragment : GameData::FindInstance()->storyFragmentsList) {
        const bool isHere = fragment.worldIndex == book && fragment.worldSubIndex == page;
        if (isHere && !fragment.visited) GenerateMrScrivoLevel(fragment);
    }
}

// The General may come to the first book with one of the challenges that the player hasn't completed.
void WorldGenerator::PlaceGeneralByChance() {
    const std::vector<GameData::ChallengeType> challenges = ChallengesLeftForGeneral();
    const bool mayCome = world.worldIndex == kJungle && !challenges.empty() && !currentWorldLevels.empty();
    if (!mayCome || !RollsGeneral()) return;
    const GameData::ChallengeType chosen = RandomOf(challenges);
    CompleteChallengeWithoutRoom(); // others wait for that one
    GenerateGeneralLevel(chosen);   // does nothing if it was drawn: then he stays away this time
}

// Places a room in which the author, MrScrivo, tells this piece of the story.
void WorldGenerator::GenerateMrScrivoLevel(const GameData::StoryFragmentPlacement& storyRoom) {
    const Descriptions found =
        PoolWhere([&](auto& room) { return room.name == kFragmentRoomByBook[world.worldIndex]; });
    if (found.empty()) return;

    // First, because whether a room fits depends on its neighbours' entrances. It stays so if the story finds no place.
    const bool isBesideStartRoom = storyRoom.placeOnPage == GameData::PlaceOnPage::Beginning;
    if (isBesideStartRoom) AllowOnlyGoRightOnInitialLevel();

    const Vec2 cell = CellOfStory(storyRoom.placeOnPage, world);
    const Room room = PlaceWhereItFits(kTriesForARoom, [&] { return CreateLevel(*found[0], cell); });
    if (!room) return LogWarning("The page has no place for its story fragment");
    PutAuthorInto(*room);
}

// The heroes mustn't miss a story room to the right of their start room. That is at the top left of the page, so the
// only other way out of it leads down. This removes that way.
void WorldGenerator::AllowOnlyGoRightOnInitialLevel() {
    Level& start = *world.levelsGrid.At(0, world.worldHeight - 1);
    const int wayDown = LastEntranceAt(Direction::Down, start);
    const bool hasWayDown = wayDown >= 0;
    if (!hasWayDown) return;
    RemoveEntrance(start, wayDown);
    start.isBeforeStoryInitialLevelClosedDown = true; // else a stored run would be refused for the missing entrance
}

// Places a room from which a hidden way leads to the page's secret room.
void WorldGenerator::GenerateSecretEntrance() {
    const Descriptions candidates =
        PoolWhere([](auto& room) { return room.secretsAvailable != LevelDescription::SecretsAvailable::SecretsNone; });
    if (candidates.empty()) return LogWarning("Unable to generate secret");

    const LevelDescription& description = *RandomOf(candidates);
    const Room room = PlaceWhereItFits(kTriesForARoom, [&] { return CreateAtOuterWall(description); });
    if (!room) return Log("The page has no place for its secret entrance");
    room->hasSecretEntrance = true;
}

// Makes a room at the left or right edge of the page, since a secret entrance is in an outer wall. It keeps clear of
// the start room, which is at the top of the left edge, and of the exit at the bottom of the right one.
WorldGenerator::Room WorldGenerator::CreateAtOuterWall(const LevelDescription& description) {
    const bool isAtRightEdge = RollsRightWall(description.secretsAvailable);
    const Vec2 size = description.RoundedSize();
    const int topRow = world.worldHeight - Round(size.y); // in which a room of that size can stand
    if (isAtRightEdge) {
        const int rowAboveExit = Random(1, topRow); // 1 to topRow - 1
        return CreateLevel(description, {float(world.worldWidth) - size.x, float(rowAboveExit)});
    }
    const int rowBelowStart = Random(0, topRow - 1); // 0 to topRow - 2
    return CreateLevel(description, {0, float(rowBelowStart)});
}

// Places the dark room full of gold.
void WorldGenerator::GenerateGoldLevel() {
    const auto found =
        std::ranges::find(world.levelDescriptions, kGoldRoomByBook[world.worldIndex], &LevelDescription::name);
    if (found == world.levelDescriptions.end()) return;

    const Room room = PlaceWhereItFits(kTriesForARoom, [&] { return CreateLevel(*found, RandomGridPosition()); });
    if (!room) return Log("The page has no place for its gold room");
    room->isDarkLevel = room->isGoldLevel = true;
    LogAdded("Gold", *room);
}

// Places the last room before the main boss, which has a sign that warns of him. It stands at the page's exit, in the
// bottom right corner, unless another room is there already.
void WorldGenerator::GenerateExitLevel() {
    const bool isCornerTaken = bool(world.levelsGrid.At(world.worldWidth - 1, 0));
    if (isCornerTaken) return;
    const Descriptions candidates = PoolWhere([](auto& room) { return room.hasWarningSign > 0; }); // it counts them
    if (candidates.empty()) return LogWarning("Unable to generate exit level");
    const Room room = PlaceWhereItFits(kTriesForARoom, [&] { return CreateAtExit(*RandomOf(candidates)); });
    if (!room) return LogError("Unable to generate exit level 1000");
    room->isExitLevel = true;
    LogAdded("Exit", *room);
}

// Makes a room in the bottom right corner of the page. One of several rows comes to stand above the corner.
WorldGenerator::Room WorldGenerator::CreateAtExit(const LevelDescription& description) {
    const Vec2 size = description.RoundedSize();
    return CreateLevel(description, {float(world.worldWidth) - size.x, size.y - 1});
}

// Places the General's room for that challenge. Only two of his challenges have one; with another one he doesn't come.
void WorldGenerator::GenerateGeneralLevel(GameData::ChallengeType challenge) {
    using enum GameData::ChallengeType;
    const bool hasRoom = challenge == ComboChallenge || challenge == SpeedChallenge2;
    if (!hasRoom) return;
    const std::string_view name = challenge == ComboChallenge ? kComboArena : kSpeedCourse;
    const Descriptions found = PoolWhere([&](auto& room) { return room.name == name; });
    if (found.empty()) return;
    const Room room = PlaceChallengeRoom(*found[0], NPCType::General);
    if (!room) return;
    world.hasGeneral = true;
    LogAdded("General", *room);
}

// Places a room whose package turns out to be a monster.
void WorldGenerator::GenerateChaosPackageMonsterLevel() {
    const Descriptions candidates = PoolWhere([](auto& room) { return NameHas(room.name, kChaosRoom); });
    if (candidates.empty()) return;
    const Room room = PlaceChallengeRoom(*RandomOf(candidates), NPCType::ChaosPackageMonster);
    if (!room) return;
    world.chaosMonsterWorld = world.worldIndex; // a book has it only once
    LogAdded("Chaos Package Monster", *room);
}

// Places the room with its host's package in it. Returns none when the page has no place for it.
WorldGenerator::Room WorldGenerator::PlaceChallengeRoom(const LevelDescription& description, NPCType host) {
    const Room room = PlaceWhereItFits(kTriesForARoom, [&] {
        return CreateLevel(description, {kChallengeColumn, float(Random(0, world.worldHeight))});
    });
    if (!room) return nullptr;
    room->hasNPC = host;
    room->hasPackage = true;
    return room;
}

// Makes the rooms that are entered through portals, not from a neighbour. Throws if the catalogue lacks one of them.
void WorldGenerator::CreateRoomsOffGrid() {
    if (IsComicBook())
        world.secretLevel = CreateSecretRoom();
    else
        world.mrScrivoLevel = CreateArenaOfLastBoss(); // MrScrivo, the author, is the last boss
    world.storyLevel = CreateOffGrid(kStoryRoomByBook[world.worldIndex]);
    world.storyLevel->isStoryLevel = true;
}

WorldGenerator::Room WorldGenerator::CreateSecretRoom() const {
    const int number = DrawSecretNumber(world.worldIndex);
    const Room secret = CreateOffGrid(SecretRoomName(world.worldIndex, number));
    secret->secretLevelIndex = number;
    secret->isSecretLevel = true;
    return secret;
}

WorldGenerator::Room WorldGenerator::CreateArenaOfLastBoss() const {
    const Room arena = CreateOffGrid(kFinalBossRoom);
    arena->isMainBossLevel = true;
    arena->mainBoss = arena->chosenBoss = DamageSource::W04FinalBoss;
    return arena;
}

// Makes a room that has no place on the page.
WorldGenerator::Room WorldGenerator::CreateOffGrid(std::string_view name) const {
    return std::make_shared<Level>(FindDescription(name), Vec2{-1, -1}, Vec2{-1, -1});
}

// Makes the rooms in which developers measure the game's speed. Players don't get them.
void WorldGenerator::GenerateBenchmarkLevel() {
    if (!GameData::FindInstance()->BuildVersion()->isDevBuild) return;
    if (world.worldIndex != kJungle) return; // they are rooms of the first book, whose bundle is closed in the others
    world.benchmarkLevel = {CreateOffGrid(kBenchmarkRooms[0]), CreateOffGrid(kBenchmarkRooms[1])};
    for (const Room& room : world.benchmarkLevel) room->isBenchmarkLevel = true;
}

// Turns one of the page's small rooms into a trap, in which enemies come in waves; several rooms if the heroes have
// asked for more chaos. Whoever beats such a trap gets a blueprint if one is due.
void WorldGenerator::PlaceSketchTrapLevel() {
    if (!HasSketchTraps(world)) return;
    const bool offersBlueprint = IsBlueprintDue(world);
    const Vec2 startCell{0, float(world.worldHeight - 1)};
    int trapsLeft = CountSketchTraps();
    for (int draws = 0; draws < kTriesForARoom && trapsLeft > 0; ++draws) {
        const Room room = RandomCell();
        if (!room || !CanBecomeSketchTrap(*room, startCell)) continue;
        room->isSketchTrapLevel = true;
        room->sketchTrapInstantStart = Random(0, 2) == 1;
        if (offersBlueprint) room->hasNPC = NPCType::FateSketchTrap; // he comes with the blueprint
        --trapsLeft;
    }
}

// Darkens some connected rooms, around one that is drawn. A book's first page keeps its first two columns lit.
void WorldGenerator::PlaceDarkLevels() {
    const int firstColumn = world.worldSubIndex == 0 ? 2 : 0;
    const Room middle = DrawRoomToDarken(firstColumn);
    const int wanted = RollDarkRooms();
    if (!middle) return;

    const std::vector<Room> nearestFirst = Spread(middle, [&](const Level& room) {
        const bool isStart = &room == world.currentLevel.get();
        return !isStart && MayBeDark(room, firstColumn);
    }); // `middle` itself comes first
    const int count = std::min(wanted, int(nearestFirst.size()));
    for (int i = 0; i < count; ++i) nearestFirst[i]->isDarkLevel = true;
}

// Draws rooms until one may be dark. The thousandth must do, even if it is unsuitable, or none if its cell is empty.
WorldGenerator::Room WorldGenerator::DrawRoomToDarken(int firstColumn) const {
    Room drawn;
    for (int draws = 0; draws < kTriesForARoom; ++draws) {
        drawn = world.GetLevelFromGridPosition(RandomGridPosition(firstColumn));
        if (drawn && MayBeDark(*drawn, firstColumn)) break;
    }
    return drawn;
}
