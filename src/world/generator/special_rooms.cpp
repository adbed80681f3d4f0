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
        const bool wasLast = number == profile.secretLevelsLastVisitedInWorldsIndex.at(size_t(worldIndex));
        if (!wasLast && !profile.CheckLastSecretTypes(GameData::GetSecretType(number))) break;
        number = Random(1, kSecretsOfABook + 1);
    }
    return number;
}

void LogAdded(std::string_view role, const Level& room) {
    Log("Adding ", role, " Level ", room.description.name, " at (", room.gridPosition.x, ", ", room.gridPosition.y,
        ")");
}
}

// The order decides who gets a cell that two of them want.
void WorldGenerator::PlaceSpecialRooms() {
    GameData& profile = *GameData::FindInstance();
    const bool isExpo = profile.BuildVersion()->isExpoBuild;
    const bool isPageOfBook = IsComicBook() && !world.isTutorial;

    for (const GameData::StoryFragmentPlacement& fragment : profile.storyFragmentsList) {
        const bool isHere =
            fragment.worldIndex == world.worldIndex + 1 && fragment.worldSubIndex == world.worldSubIndex + 1;
        if (isPageOfBook && !isExpo && isHere && !fragment.visited) GenerateMrScrivoLevel(fragment);
    }
    if (isPageOfBook && Rolls(kSecretChance) && profile.gameMode != GameData::GameMode::RhythmBased)
        GenerateSecretEntrance();
    if (isPageOfBook && Rolls(kGoldChance)) GenerateGoldLevel();
    if (IsComicBook() && (world.worldSubIndex == kPageBeforeMainBoss || isExpo)) GenerateExitLevel();

    neededBosses = world.worldSubIndex;
    if (!world.isTutorial) GenerateBosses();

    const std::vector<GameData::ChallengeType> challenges = OpenChallengesOfGeneral();
    world.hasGeneral = false;
    if (isPageOfBook && world.worldIndex == kJungle && !challenges.empty() && Rolls(kGeneralChance) &&
        profile.IsPersistentUpgradesMode())
        GenerateGeneralLevel(RandomOf(challenges));

    if (isPageOfBook && Rolls(ChaosChance()) && profile.heroStats.GetDeaths() >= 1 &&
        world.chaosMonsterWorld != world.worldIndex)
        GenerateChaosPackageMonsterLevel();
}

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
    std::vector<Direction>& sides = start.description.entrancesDirections; // the room's own copy
    const auto lastDown = std::find(sides.rbegin(), sides.rend(), Direction::Down);
    if (lastDown == sides.rend()) return;

    const auto erase = [index = sides.rend() - lastDown - 1](auto&... lists) {
        (lists.erase(lists.begin() + index), ...);
    };
    erase(sides, start.description.entrancesPositions, start.areEntrancesDisabled, start.entrancesCastOntoGridPositions,
          start.numAttemptsToMatchEntrance);
    start.isBeforeStoryInitialLevelClosedDown = true;
}

// The secret entrance is in an outer wall, so its room stands at the left or right edge of the page.
void WorldGenerator::GenerateSecretEntrance() {
    using enum LevelDescription::SecretsAvailable;
    const Descriptions candidates = PoolWhere([](auto& room) { return room.secretsAvailable != SecretsNone; });
    if (candidates.empty()) return LogWarning("Unable to generate secret");

    const LevelDescription& description = *RandomOf(candidates);
    const Vec2 size = description.RoundedSize();
    const int rowsToSpare = world.worldHeight - Round(size.y);
    const Room room = PlaceWhereItFits(kTriesForARoom, [&] {
        const bool isRight = description.secretsAvailable == SecretsRight ||
                             (description.secretsAvailable == SecretsBoth && Random(0, 2) == 0);
        return CreateLevel(description, isRight ? Vec2{float(world.worldWidth) - size.x, float(Random(1, rowsToSpare))}
                                                : Vec2{0, float(Random(0, rowsToSpare - 1))});
    });
    if (!room) return Log("The page has no place for its secret entrance");
    room->hasSecretEntrance = true;
}

void WorldGenerator::GenerateGoldLevel() {
    const auto found =
        std::ranges::find(world.levelDescriptions, kGoldRoomByBook[world.worldIndex], &LevelDescription::name);
    if (found == world.levelDescriptions.end()) return;

    const Room room = PlaceWhereItFits(kTriesForARoom, [&] { return CreateLevel(*found, RandomGridPosition()); });
    if (!room) return Log("The page has no place for its gold room");
    room->isDarkLevel = room->isGoldLevel = true;
    LogAdded("Gold", *room);
}

// The last room before the main boss carries a warning sign.
void WorldGenerator::GenerateExitLevel() {
    if (world.levelsGrid.At(world.worldWidth - 1, 0)) return;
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

void WorldGenerator::GenerateGeneralLevel(GameData::ChallengeType challenge) {
    using enum GameData::ChallengeType;
    // The first speed challenge has no room, and counts as completed, as later ones wait for it.
    if (!currentWorldLevels.empty()) HeroStats::CompleteChallenge(int(SpeedChallenge), {});
    if (challenge != ComboChallenge && challenge != SpeedChallenge2) return;

    const std::string_view name = challenge == ComboChallenge ? kComboArena : kSpeedCourse;
    const Descriptions found = PoolWhere([&](auto& room) { return room.name == name; });
    if (found.empty()) return;
    if (const Room room = PlaceChallengeRoom(*found[0], NPCType::General)) {
        world.hasGeneral = true;
        LogAdded("General", *room);
    }
}

void WorldGenerator::GenerateChaosPackageMonsterLevel() {
    const Descriptions candidates = PoolWhere([](auto& room) { return NameHas(room.name, kChaosRoom); });
    if (candidates.empty()) return;
    if (const Room room = PlaceChallengeRoom(*RandomOf(candidates), NPCType::ChaosPackageMonster)) {
        world.chaosMonsterWorld = world.worldIndex;
        LogAdded("Chaos Package Monster", *room);
    }
}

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

WorldGenerator::Room WorldGenerator::CreateOffGrid(std::string_view name) const {
    return std::make_shared<Level>(FindDescription(name), Vec2{-1, -1}, Vec2{-1, -1});
}

void WorldGenerator::GenerateBenchmarkLevel() {
    if (!GameData::FindInstance()->BuildVersion()->isDevBuild) return;
    if (world.worldIndex != kJungle) return; // they are rooms of the first book, whose bundle is closed in the others
    world.benchmarkLevel = {CreateOffGrid(kBenchmarkRooms[0]), CreateOffGrid(kBenchmarkRooms[1])};
    for (const Room& room : world.benchmarkLevel) room->isBenchmarkLevel = true;
    world.benchmarkLevel.resize(kBenchmarkSlots);
}

void WorldGenerator::PlaceSketchTrapLevel() {
    const bool isClient = TorvexMultiplayer::Get()->isOnlineMultiplayer && TorvexMultiplayer::IsClient();
    if (world.worldSubIndex == 0 || GameData::FindInstance()->gameMode == GameData::GameMode::RhythmBased || isClient)
        return;

    const Vec2 startCell{0, float(world.worldHeight - 1)};
    const auto suits = [&](const Level& room) {
        const bool isSmall = room.gridSize.Length() < 2.3f && room.gridSize.y < 2; // one cell, or two side by side
        return isSmall && room.hasNPC == NPCType::None && room.gridPosition != startCell && !room.isSketchTrapLevel &&
               !room.hasSecretEntrance && !room.isDarkLevel && !room.HasBoss();
    };
    const bool offersBlueprint = GameData::HasSomethingToUnlock(world.worldIndex + 1) && !GameData::HasBlueprint() &&
                                 !GameData::HasBlueprintDelivered();

    auto wanted = 1 + std::ranges::count_if(SessionData::FindInstance()->activePlayers,
                                            [](auto& hero) { return MoreChaosOf(hero) > 0; });
    for (int draws = 0; draws < kTriesForARoom && wanted > 0; ++draws) {
        const Room room = RandomCell();
        if (!room || !suits(*room)) continue;
        room->isSketchTrapLevel = true;
        room->sketchTrapInstantStart = Random(0, 2) == 1;
        if (offersBlueprint) room->hasNPC = NPCType::FateSketchTrap;
        --wanted;
    }
}

// Half the pages have up to five connected dark rooms. A book's first page keeps its first two columns lit.
void WorldGenerator::PlaceDarkLevels() {
    const int firstColumn = world.worldSubIndex == 0 ? 2 : 0;
    const auto mayBeDark = [&](const Level& room) {
        return room.hasNPC != NPCType::General && room.hasNPC != NPCType::MrScrivo && !room.isSketchTrapLevel &&
               room.gridPosition.x >= float(firstColumn);
    };
    Room seed;
    for (int draws = 0; draws < kTriesForARoom && !(seed && mayBeDark(*seed)); ++draws)
        seed = world.GetLevelFromGridPosition(RandomGridPosition(firstColumn));
    const int count = Random(0, 2) == 0 ? 0 : Random(1, 6);
    if (!seed) return;

    const std::vector<Room> nearest =
        Spread(seed, [&](const Level& room) { return &room != world.currentLevel.get() && mayBeDark(room); });
    for (size_t i = 0; i < std::min(size_t(count), nearest.size()); ++i) nearest[i]->isDarkLevel = true;
}
