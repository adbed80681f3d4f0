/*
 * Generates pages of the world from many seeds and checks the rules that each must keep, whatever
 * the seed: that it can be walked, how many bosses it has and who may live on it. Generate puts
 * the session and the world back to the state of a new run, then builds one page with a fresh
 * generator. The tests change the profile or the list of rooms before that call and inspect the
 * world's grid after it. The last test needs no game and only parses a room catalogue.
 */
#include "common/current.h"
#include "core/run/session_data.h"
#include "engine/random.h"
#include "expected_errors.h"
#include "game_bench.h"
#include "world/generator/room_names.h"
#include "world/world.h"
#include "world/world_generator.h"

#include <gtest/gtest.h>

namespace {
struct PageKind {
    int book, page;
};

class GeneratorTest : public testing::Test {
protected:
    GameBench game;
    Ref<World> world;
    Ref<GameData> profile;

    void SetUp() override {
        game.StartRun();
        world = World::FindInstance();
        profile = GameData::FindInstance();
    }

    // Generates the page as the first one of a new run, and returns how many attempts it took.
    int Generate(PageKind kind, int seed) {
        // Seeding comes first, so that a seed named in a failure makes the same page again.
        SeedRandom(uint64_t(seed));
        // The bosses, the devil and the chaos monster of the page before would otherwise influence
        // this one, since a test generates many pages in one session.
        SessionData::FindInstance()->generatedBosses.clear();
        SessionData::FindInstance()->wasDevilInWorld = false;
        world->chaosMonsterWorld = -1;
        world->worldSubIndex = kind.page;
        world->currentLevel = nullptr;
        // The first three books have five possible first rooms, chosen by the seed: book 0 with
        // seed 7 gives 7 % 5 + 1 = 3 and so W01_Room_11_00_03.
        WorldGenerator::initialLevel =
            kind.book == 3 ? "W04_Room_12_00_01" : Join("W0", kind.book + 1, "_Room_11_00_0", seed % 5 + 1);
        world->worldGenerator = std::make_shared<WorldGenerator>(*world);
        world->worldGenerator->Generate();
        return world->worldGenerator->attempts;
    }

    int CountRooms(const std::function<bool(const Level&)>& holds) const {
        return int(std::ranges::count_if(world->RoomsOfGrid(), [&](auto& room) { return holds(*room); }));
    }
    int CountNpcs(NPCType type) const {
        return CountRooms([&](const Level& room) { return room.hasNPC == type; });
    }

    // Walks the page as a hero would: every open entrance must be answered from the other side.
    testing::AssertionResult CanBeWalked() const {
        // This list is both the queue of the breadth-first search and the record of rooms already
        // found, so a room is added once and loops in the page don't keep the search going.
        std::vector<World::Room> reached{world->currentLevel};
        int exits = 0;
        for (size_t next = 0; next < reached.size(); ++next) {
            // Must be a copy, since push_back below may move the elements of the vector.
            const World::Room room = reached[next];
            for (int i = 0; i < int(room->areEntrancesDisabled.size()); ++i) {
                if (room->areEntrancesDisabled[size_t(i)]) continue;
                const Vec2 target = room->GetEntranceTargetGridPosition(i);
                const World::Room behind = world->GetLevelFromGridPosition(target);
                // The way out of the page lies one cell to the right of the grid in row 0, at the
                // middle of that cell. No room is there, so it has to be recognised before the
                // check for a missing neighbour.
                if (target == Vec2{float(world->worldWidth) + 0.5f, 0.5f})
                    ++exits;
                else if (!behind || !room->FindMatchingEntrance(i, *behind))
                    return testing::AssertionFailure()
                           << "entrance " << i << " of " << room->description.name << " leads nowhere";
                else if (std::ranges::find(reached, behind) == reached.end())
                    reached.push_back(behind);
            }
        }
        // Everything reached is a room of the grid, so equal counts mean that none was left out.
        if (reached.size() != world->RoomsOfGrid().size()) return testing::AssertionFailure() << "a room is cut off";
        // The comparison yields 1 for the first three books and 0 for the last, so it asks for
        // exactly one exit or none.
        if (exits != (world->worldIndex < 3)) return testing::AssertionFailure() << exits << " exits";
        return testing::AssertionSuccess();
    }
};

class EveryPageTest : public GeneratorTest, public testing::WithParamInterface<PageKind> {};

// Tells which rooms chance alone should bring up sooner or later. Those with a special role, with
// bosses or with a name that ends in an underscore are left out, as their absence from many pages
// proves nothing.
bool IsOrdinary(const LevelDescription& room) {
    const bool hasRole = NameHasAny(room.name, {"_00_", "Boss", kChaosRoom, kComboArena, kSpeedCourse});
    return NameHasAny(room.name, {"_Room_11_", "_Room_12_", "_Room_13_", "_Room_21_", "_Room_31_"}) && !hasRole &&
           room.bosses.empty() && !room.name.ends_with('_');
}

// With PAGE_SEEDS=1000 in the environment it makes so many pages, of which nine in ten must close at the first attempt
// and on which every ordinary room must turn up.
TEST_P(EveryPageTest, CanBeWalkedAndHasItsBosses) {
    const PageKind kind = GetParam();
    const char* asked = std::getenv("PAGE_SEEDS");
    // Without the variable a few seeds keep the usual run short.
    const int seeds = asked ? std::atoi(asked) : kind.book == 3 ? 10 : 40;
    profile->heroStats[StatsNames::Deaths] = 1; // the chaos monster comes only after a death
    int atOnce = 0;
    std::set<std::string> seen;
    for (int seed = 1; seed <= seeds; ++seed) {
        atOnce += Generate(kind, seed) == 1;
        ASSERT_TRUE(CanBeWalked()) << "seed " << seed;
        // In the first three books the number of bosses equals the page's index, so page 0 has
        // none and page 2 has two. The single page of the last book has three.
        ASSERT_EQ(CountRooms(&Level::HasBoss), kind.book == 3 ? 3 : kind.page) << "seed " << seed;
        // The area counts cells and not rooms: a room of two by one cells stands in the list
        // twice.
        ASSERT_EQ(world->loadedWorldArea,
                  std::ranges::count_if(world->levelsGrid.array2DAsList, [](auto& room) { return bool(room); }));
        for (const World::Room& room : world->RoomsOfGrid()) seen.insert(room->description.name);
    }
    // So few pages can't be expected to show every room, so the statistics are checked only on
    // request.
    if (!asked) return;
    std::printf("book %d, page %d: %.1f %% closed at the first attempt, %zu different rooms\n", kind.book + 1,
                kind.page + 1, 100.0 * atOnce / seeds, seen.size());
    EXPECT_GE(atOnce, seeds * 9 / 10);
    for (const LevelDescription& room : world->levelDescriptions)
        if (room.name.starts_with(WorldPrefix(kind.book)) && IsOrdinary(room)) {
            EXPECT_TRUE(seen.contains(room.name)) << room.name << " never turned up";
        }
}
INSTANTIATE_TEST_SUITE_P(Generator, EveryPageTest,
                         testing::ValuesIn(std::vector<PageKind>{
                             {0, 0}, {0, 1}, {0, 2}, {1, 0}, {1, 1}, {1, 2}, {2, 0}, {2, 1}, {2, 2}, {3, 0}}));

TEST_F(GeneratorTest, ABookBeginsWithPlainPackagesInTheLight) {
    for (int seed = 1; seed <= 40; ++seed) {
        Generate({0, 0}, seed);
        EXPECT_GE(CountRooms(&Level::hasPackage), 4) << "seed " << seed;
        for (const World::Room& room : world->RoomsOfGrid()) {
            // The promise covers the two leftmost columns, and a story room there may have its
            // guest.
            if (room->gridPosition.x >= 2 || room->isMrScrivoStoryLevel) continue;
            EXPECT_EQ(room->hasNPC, NPCType::None) << "seed " << seed;
            // Near the start a room is dark exactly when it is a gold room.
            EXPECT_EQ(room->isDarkLevel, room->isGoldLevel) << "seed " << seed;
        }
    }
}

TEST_F(GeneratorTest, APaidMonkComesBackAndRivalsNeverShareAPage) {
    profile->contextualTutorialsStatus.fill(true);
    for (int seed = 1; seed <= 40; ++seed) {
        // Set again for each seed, so that the result doesn't depend on what the generation before
        // did to the flag.
        SessionData::FindInstance()->wasMonkPaidLastTime = true;
        Generate({1, 1}, seed);
        EXPECT_EQ(CountNpcs(NPCType::Monk), 1) << "seed " << seed;
        EXPECT_LE(CountNpcs(NPCType::Inkmaster) + CountNpcs(NPCType::Vlad), 1) << "seed " << seed;
        EXPECT_LE(CountNpcs(NPCType::InkmasterChest) + CountNpcs(NPCType::VampireChest), 1) << "seed " << seed;
        EXPECT_EQ(CountRooms(&Level::isSketchTrapLevel), 1) << "seed " << seed;
    }
}

TEST_F(GeneratorTest, AStoryFragmentAtTheBeginningCannotBeMissed) {
    // The fragment counts book and page from one, while PageKind counts from zero: {1, 2} is the
    // page generated below as {0, 1}.
    profile->storyFragmentsList = {{1, 2, GameData::PlaceOnPage::Beginning, false}};
    for (int seed = 1; seed <= 10; ++seed) {
        Generate({0, 1}, seed);
        EXPECT_EQ(world->levelsGrid.At(1, 3)->hasNPC, NPCType::MrScrivo);
        EXPECT_EQ(std::ranges::count(world->initialLvl->description.entrancesDirections, Direction::Down), 0);
        EXPECT_TRUE(CanBeWalked()) << "seed " << seed;
    }
}

TEST_F(GeneratorTest, BossesThatWereNeverMetOrLostToComeFirst) {
    HeroStats& stats = profile->heroStats;
    // The first main boss was beaten and the third has won against the hero, which leaves the
    // second as the one never met.
    stats.winCount[Index(DamageSource::W03BossMain01)] = stats.lossCount[Index(DamageSource::W03BossMain03)] = 1;
    stats.lossCount[Index(DamageSource::BossSundew02)] = 1;
    for (int seed = 1; seed <= 10; ++seed) {
        profile->bossRandomizationMode = GameData::BossRandomizationMode::FullRandomization;
        Generate({2, 3}, seed);
        // The page with index 3 begins in the boss's room and not in the first room that Generate
        // asked for.
        EXPECT_EQ(world->currentLevel->description.name, "W03_Room_22_MainBoss_02_");

        profile->bossRandomizationMode = GameData::BossRandomizationMode::AlwaysUndefeatedAllBosses;
        Generate({2, 3}, seed);
        // In this mode a boss that the hero lost to goes before one he never met.
        EXPECT_EQ(world->currentLevel->chosenBoss, DamageSource::W03BossMain03);
        Generate({0, 2}, seed);
        // This page has two bosses, and the one that was lost to must be among them exactly once.
        EXPECT_EQ(CountRooms([](auto& room) { return room.chosenBoss == DamageSource::BossSundew02; }), 1);
    }
}

TEST_F(GeneratorTest, APageWithoutBossRoomsIsStillMadeButNotOneWithoutItsStart) {
    std::erase_if(world->levelDescriptions, [](const LevelDescription& room) { return !room.bosses.empty(); });
    Generate({0, 2}, 1);
    EXPECT_TRUE(CanBeWalked());

    // Removes all first rooms of the book, whichever of the five the seed picks; here it would be
    // number 1 % 5 + 1 = 2.
    std::erase_if(world->levelDescriptions, [](auto& room) { return room.name.starts_with("W01_Room_11_00"); });
    EXPECT_THROW(Generate({0, 0}, 1), GameError);
}

TEST_F(GeneratorTest, ADeadEndIsWhereAllWithinTwoStepsWasVisited) {
    Generate({0, 0}, 1);
    EXPECT_FALSE(world->worldGenerator->IsPlayerInADeadEnd());
    // The rule looks at visits alone, so marking the rooms is enough and the hero needn't move.
    for (const World::Room& room : world->RoomsOfGrid()) room->wasVisited = true;
    EXPECT_TRUE(world->worldGenerator->IsPlayerInADeadEnd());
}

TEST(RoomCatalogueTest, ABadLineCostsOnlyItself) {
    ExpectedErrors errors{"Line 2 ", "Line 3 ", "Line 4 "};
    const std::vector<LevelDescription> rooms =
        ParseLevelDescriptions("\xEF\xBB\xBF"
                               "First*0*1*52.5*27*1*0*SecretsLeft*1*Right*17.5*-3*1*BossSpider01*more\r\n"
                               "Short*0*0*35*27*1*0*SecretsNone*2*Right*17.5*0*0\r"
                               "\n\n"
                               "Misspelt*0*0*35*27*1*0*secretsNone*0*0\r"
                               "Last*0*0*87.5*27*0*0*SecretsNone*0*0\n");
    ASSERT_EQ(rooms.size(), 2u);
    EXPECT_EQ(rooms[0].name, "First");
    EXPECT_EQ(rooms[0].entrancesPositions, (std::vector<Vec2>{{17.5f, -3}}));
    EXPECT_EQ(rooms[0].bosses, std::vector{DamageSource::BossSpider01});
    // The widths lie halfway between two sizes: with cells 35 wide, 52.5 gives 1.5 and 87.5 gives
    // 2.5. Both become 2, so halves go to the even number.
    for (const LevelDescription& room : rooms) EXPECT_EQ(room.RoundedSize(), (Vec2{2, 1}));
}
}
