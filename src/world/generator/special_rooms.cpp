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
constexpr int kMostSecretRedraws = 501;
constexpr size_t kBenchmarkSlots = 20;

float MoreChaosOf(const Ref<PlatformerCharacter2D>& hero) {
    return (*hero->inventory)[Modifier::StreamBonusChallengeMoreChaos];
}

int ChaosChance() {
    int chance = kChaosChance;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        chance += std::max(0, int(MoreChaosOf(hero)));
    return chance;
}

// The General's challenges that the profile has not completed. He keeps the speed course for last.
std::vector<GameData::ChallengeType> OpenChallengesOfGeneral() {
    using enum GameData::ChallengeType;
    std::vector<GameData::ChallengeType> open;
    for (const auto& offer : PrefabReference::GetInstance()->packageGeneral->relatedChallenges)
        if (!offer.Record().isCompleted) open.push_back(offer.challenge);
    if (open.size() > 1) std::erase(open, SpeedChallenge2);
    return open;
}

// Draws a secret room that is neither the book's last one nor the third of one kind in a row.
int DrawSecretNumber(int worldIndex) {
    const GameData& profile = *GameData::FindInstance();
    int number = Random(1, kSecretsOfABook + 1);
    for (int redraws = 0; redraws < kMostSecretRedraws; ++redraws) {
        const bool wasLast = number == profile.secretLevelsLastVisitedInWorldsIndex.at(worldIndex);
        const bool wouldBeThirdOfKind = profile.CheckLastSecretTypes(GameData::GetSecretType(number));
        if (!wasLast && !wouldBeThirdOfKind) break;
        number = Random(1, kSecretsOfABook + 1);
    }
    return number;
}

template <class T> void EraseAt(std::vector<T>& list, int index) {
    list.erase(list.begin() + index);
}

// A sketch trap needs a small room in which nothing else happens.
bool CanBecomeSketchTrap(const Level& room, Vec2 startCell) {
    const bool isSmall = room.gridSize.Length() < 2.3f && room.gridSize.y < 2; // one cell, or two side by side
    const bool isTaken = room.hasNPC != NPCType::None || room.isSketchTrapLevel || room.hasSecretEntrance ||
                         room.isDarkLevel || room.HasBoss();
    return isSmall && !isTaken && room.gridPosition != startCell;
}

// Each hero who has asked for more chaos brings another one.
int CountSketchTraps() {
    int count = 1;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        if (MoreChaosOf(hero) > 0) ++count;
    return count;
}

bool MayBeDark(const Level& room, int firstColumn) {
    const bool isStage = room.hasNPC == NPCType::General || room.hasNPC == NPCType::MrScrivo || room.isSketchTrapLevel;
    return !isStage && room.gridPosition.x >= float(firstColumn);
}

void LogAdded(std::string_view role, const Level& room) {
    Log("Adding ", role, " Level ", room.description.name, " at (", room.gridPosition.x, ", ", room.gridPosition.y,
        ")");
}
}

// Places the rooms that have a role on this page. The order decides who gets a cell that two of them want.
void WorldGenerator::PlaceSpecialRooms() {
    GameData& profile = *GameData::FindInstance();
    const bool isExpo = profile.BuildVersion()->isExpoBuild;
    const bool isPageOfBook = IsComicBook() && !world.isTutorial;

    if (isPageOfBook) {
        if (!isExpo) PlaceStoryFragments();
        const bool hasSecret = Rolls(kSecretChance) && profile.gameMode != GameData::GameMode::RhythmBased;
        if (hasSecret) GenerateSecretEntrance();
        if (Rolls(kGoldChance)) GenerateGoldLevel();
    }
    const bool leadsToMainBoss = world.worldSubIndex == kPageBeforeMainBoss || isExpo;
    if (IsComicBook() && leadsToMainBoss) GenerateExitLevel();

    const int wantedBosses = world.worldSubIndex; // none on the first page, and one more on each that follows
    if (isPageOfBook) GenerateBosses(wantedBosses);
    if (!IsComicBook() && !world.isTutorial) GenerateEpilogueBosses();

    world.hasGeneral = false;
    if (!isPageOfBook) return;
    PlaceGeneralByChance();
    const bool hasChaosMonster = Rolls(ChaosChance()) && profile.heroStats.GetDeaths() >= 1;
    if (hasChaosMonster && world.chaosMonsterWorld != world.worldIndex) GenerateChaosPackageMonsterLevel();
}

// The profile knows on which page each piece of the story is told, and which ones the player has seen.
void WorldGenerator::PlaceStoryFragments() {
    for (const GameData::StoryFragmentPlacement& fragment : GameData::FindInstance()->storyFragmentsList) {
        const bool isHere =
            fragment.worldIndex == world.worldIndex + 1 && fragment.worldSubIndex == world.worldSubIndex + 1;
        if (isHere && !fragment.visited) GenerateMrScrivoLevel(fragment);
    }
}

// The General comes to the first book only, while he still has a challenge for the player.
void WorldGenerator::PlaceGeneralByChance() {
    const std::vector<GameData::ChallengeType> challenges = OpenChallengesOfGeneral();
    if (world.worldIndex != kJungle || challenges.empty()) return;
    const bool comes = Rolls(kGeneralChance) && GameData::FindInstance()->IsPersistentUpgradesMode();
    if (comes) GenerateGeneralLevel(RandomOf(challenges));
}

// Places the room in which the author tells a piece of the story.
void WorldGenerator::GenerateMrScrivoLevel(const GameData::StoryFragmentPlacement& storyRoom) {
    const Descriptions found =
        PoolWhere([&](auto& room) { return room.name == kFragmentRoomByBook[world.worldIndex]; });
    if (found.empty()) return;

    Vec2 cell{0, 0};
    if (storyRoom.placeOnPage == GameData::PlaceOnPage::End) cell.x = float(world.worldWidth - 1);
    if (storyRoom.placeOnPage == GameData::PlaceOnPage::Beginning) {
        AllowOnlyGoRightOnInitialLevel();
        cell = {1, float(world.worldHeight - 1)};
    }
    const Room room = PlaceWhereItFits(kTriesForARoom, [&] { return CreateLevel(*found[0], cell); });
    if (!room) return LogWarning("The page has no place for its story fragment");
    room->isMrScrivoStoryLevel = room->isSketchPossible = true;
    room->hasNPC = NPCType::MrScrivo;
}

// Takes the floor entrance out of the start room, so that the heroes can't miss the story room beside it.
void WorldGenerator::AllowOnlyGoRightOnInitialLevel() {
    Level& start = *world.levelsGrid.At(0, world.worldHeight - 1);
    LevelDescription& description = start.description; // the room's own copy
    int floorEntrance = int(description.entrancesDirections.size()) - 1;
    while (floorEntrance >= 0 && description.entrancesDirections[floorEntrance] != Direction::Down) --floorEntrance;
    if (floorEntrance < 0) return;

    // All these lists have a line for each entrance.
    EraseAt(description.entrancesDirections, floorEntrance);
    EraseAt(description.entrancesPositions, floorEntrance);
    EraseAt(start.areEntrancesDisabled, floorEntrance);
    EraseAt(start.entrancesCastOntoGridPositions, floorEntrance);
    EraseAt(start.numAttemptsToMatchEntrance, floorEntrance);
    start.isBeforeStoryInitialLevelClosedDown = true;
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

// A secret entrance is in an outer wall, so its room stands at the left or right edge of the page.
WorldGenerator::Room WorldGenerator::CreateAtOuterWall(const LevelDescription& description) {
    using enum LevelDescription::SecretsAvailable;
    const bool isRight = description.secretsAvailable == SecretsRight ||
                         (description.secretsAvailable == SecretsBoth && Random(0, 2) == 0);
    const Vec2 size = description.RoundedSize();
    const int rowsToSpare = world.worldHeight - Round(size.y);
    if (isRight) return CreateLevel(description, {float(world.worldWidth) - size.x, float(Random(1, rowsToSpare))});
    return CreateLevel(description, {0, float(Random(0, rowsToSpare - 1))});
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

// The last room before the main boss carries a warning sign. It stands in the bottom right corner, if that is free.
void WorldGenerator::GenerateExitLevel() {
    const bool isCornerTaken = bool(world.levelsGrid.At(world.worldWidth - 1, 0));
    if (isCornerTaken) return;
    const Descriptions candidates = PoolWhere([](auto& room) { return room.hasWarningSign > 0; });
    if (candidates.empty()) return LogWarning("Unable to generate exit level");

    const Room room = PlaceWhereItFits(kTriesForARoom, [&] {
        const LevelDescription& description = *RandomOf(candidates);
        const Vec2 size = description.RoundedSize();
        return CreateLevel(description, {float(world.worldWidth) - size.x, size.y - 1});
    });
    if (!room) return LogError("Unable to generate exit level 1000");
    room->isExitLevel = true;
    LogAdded("Exit", *room);
}

// Only two of the General's challenges have a room of their own.
void WorldGenerator::GenerateGeneralLevel(GameData::ChallengeType challenge) {
    using enum GameData::ChallengeType;
    // The first speed challenge has no room, and counts as completed, as later ones wait for it.
    if (!currentWorldLevels.empty()) HeroStats::CompleteChallenge(int(SpeedChallenge), {});
    if (challenge != ComboChallenge && challenge != SpeedChallenge2) return;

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

// The secret room, the final boss's room and the story room are entered through portals, not from a neighbour.
void WorldGenerator::CreateRoomsOffGrid() {
    if (IsComicBook()) {
        const int number = DrawSecretNumber(world.worldIndex);
        world.secretLevel = CreateOffGrid(SecretRoomName(world.worldIndex, number));
        world.secretLevel->secretLevelIndex = number;
        world.secretLevel->isSecretLevel = true;
    } else {
        world.mrScrivoLevel = CreateOffGrid(kFinalBossRoom);
        world.mrScrivoLevel->isMainBossLevel = true;
        world.mrScrivoLevel->chosenBoss = world.mrScrivoLevel->mainBoss = DamageSource::W04FinalBoss;
    }
    world.storyLevel = CreateOffGrid(kStoryRoomByBook[world.worldIndex]);
    world.storyLevel->isStoryLevel = true;
}

// Makes a room that has no place on the page.
WorldGenerator::Room WorldGenerator::CreateOffGrid(std::string_view name) const {
    return std::make_shared<Level>(FindDescription(name), Vec2{-1, -1}, Vec2{-1, -1});
}

// Developers measure the game's speed in these rooms.
void WorldGenerator::GenerateBenchmarkLevel() {
    if (!GameData::FindInstance()->BuildVersion()->isDevBuild) return;
    if (world.worldIndex != kJungle) return; // they are rooms of the first book, whose bundle is closed in the others
    world.benchmarkLevel = {CreateOffGrid(kBenchmarkRooms[0]), CreateOffGrid(kBenchmarkRooms[1])};
    for (const Room& room : world.benchmarkLevel) room->isBenchmarkLevel = true;
    world.benchmarkLevel.resize(kBenchmarkSlots);
}

// Turns some small rooms into traps, in which enemies come in waves. Books have none on their first page.
void WorldGenerator::PlaceSketchTrapLevel() {
    const bool isClient = TorvexMultiplayer::Get()->isOnlineMultiplayer && TorvexMultiplayer::IsClient();
    const bool isRhythm = GameData::FindInstance()->gameMode == GameData::GameMode::RhythmBased;
    if (world.worldSubIndex == 0 || isRhythm || isClient) return;

    const bool offersBlueprint = GameData::HasSomethingToUnlock(world.worldIndex + 1) && !GameData::HasBlueprint() &&
                                 !GameData::HasBlueprintDelivered();
    const Vec2 startCell{0, float(world.worldHeight - 1)};
    int wanted = CountSketchTraps();
    for (int draws = 0; draws < kTriesForARoom && wanted > 0; ++draws) {
        const Room room = RandomCell();
        if (!room || !CanBecomeSketchTrap(*room, startCell)) continue;
        room->isSketchTrapLevel = true;
        room->sketchTrapInstantStart = Random(0, 2) == 1;
        if (offersBlueprint) room->hasNPC = NPCType::FateSketchTrap;
        --wanted;
    }
}

// Half the pages have up to five connected dark rooms. A book's first page keeps its first two columns lit.
void WorldGenerator::PlaceDarkLevels() {
    const int firstColumn = world.worldSubIndex == 0 ? 2 : 0;
    const Room first = FindRoomToDarken(firstColumn);
    const bool hasDarkness = Random(0, 2) != 0;
    const int wanted = hasDarkness ? Random(1, 6) : 0;
    if (!first) return;

    const std::vector<Room> nearest = Spread(first, [&](const Level& room) {
        const bool isStart = &room == world.currentLevel.get();
        return !isStart && MayBeDark(room, firstColumn);
    });
    const int count = std::min(wanted, int(nearest.size()));
    for (int i = 0; i < count; ++i) nearest[i]->isDarkLevel = true;
}

// Draws a room from which darkness can spread; the last one drawn if none suits.
WorldGenerator::Room WorldGenerator::FindRoomToDarken(int firstColumn) const {
    Room drawn;
    for (int draws = 0; draws < kTriesForARoom; ++draws) {
        drawn = world.GetLevelFromGridPosition(RandomGridPosition(firstColumn));
        if (drawn && MayBeDark(*drawn, firstColumn)) break;
    }
    return drawn;
}
