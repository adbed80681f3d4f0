/*
 * Puts moving, crumbling and throwing platforms near a hero, lets game frames run, and checks
 * where he or the platforms end up. The single-platform tests share the arena and hero of
 * FightTest. They set a platform's fields right after placing it and before the next frames run.
 * The last test has a bench of its own: it loads whole rooms one after another, with no hero
 * about, and watches the enemies standing in them. Distances are world units relative to the
 * hero's starting position.
 */
#include "common/current.h"
#include "core/profile/game_data.h"
#include "enemies/machines/shooting_state_machine.h"
#include "engine/physics/terrain_path.h"
#include "fight_test.h"
#include "hazards/platforms/moving_platform.h"
#include "hazards/platforms/moving_platform_path_definition.h"
#include "world/variants/choose_variant.h"
#include "world/world.h"

namespace {
using PlatformsTest = FightTest;
using Stream = MovingPlatformPathDefinition;

// Runs each floor through one cycle: it bears the hero, gives way, and is enabled again. The hero
// is dropped from 0.2 units above the floor so that he really lands on it, since landing is what
// starts the countdown here.
TEST_F(PlatformsTest, FloorsGoAwayUnderAHeroAndComeBack) {
    const Vec3 home = hero->Position();
    for (const auto& [name, lasts] :
         {std::pair{"JungleCrumble", 0.8f}, {"HiveCrumble", 0.8f}, {"JungleBlinker", 3.f}}) {
        const auto floor = game.Put<TerrainPath>(name, Vec2(home) + Vec2(0, 5));
        Fall(home + Vec3(0, 5.2f));
        // Stops 0.2 seconds short of the floor's span. For a span of 0.8 he has stood for about
        // 0.6 seconds and must still be near the floor's height of 5. Within the next second he
        // must be below 1.
        game.Seconds(lasts - 0.2f);
        EXPECT_GT(Feet(), home.y + 4.8f) << name;
        EXPECT_TRUE(game.Until([&] { return Feet() < home.y + 1; }, 1)) << name;
        EXPECT_TRUE(game.Until([&] { return floor->IsEnabled(); }, 2.5f)) << name;
        // Removes the whole object from its root, so that the next floor is put in the same place
        // with nothing left there to catch the hero.
        Destroy(floor->Object().Root());
    }
}

TEST_F(PlatformsTest, APadThrowsAHeroTwiceAsHighAsAJump) {
    game.Put("JunglePad", hero->Position());
    game.Frames(3);
    game.Press("Jump");
    EXPECT_GT(Rise(1), 12);
}

// Both heroes are moved to the same spot after the second one has joined, so that they stand on
// one pad and jump in the same frame.
TEST_F(PlatformsTest, APadThrowsBothHeroesWhoJumpOnIt) {
    const Vec3 home = hero->Position();
    game.Put("JunglePad", home);
    GameMaster::SetCoopActive(true, {}, false);
    game.Seconds(0.5f);
    const auto& heroes = SessionData::FindInstance()->players;
    for (const auto& each : heroes) each->SetPosition(home);
    game.Frames(3);
    for (int player : {0, 1}) game.Hold("Jump", 1, player);
    std::array<float, 2> highest{};
    for (int frame = 0; frame < 60; ++frame) {
        game.Frames(1);
        // The peaks are kept apart because the two may reach them in different frames. Taking the
        // lower peak at the end means that one hero thrown high can't hide a friend who was not.
        for (size_t i : {0, 1}) highest[i] = std::max(highest[i], heroes[i]->Position().y - home.y);
    }
    EXPECT_GT(std::min(highest[0], highest[1]), 12);
}

TEST_F(PlatformsTest, AStreamIsFullAtOnceHarmlessAndTheSameAfterAReturn) {
    const auto stream = game.Put<Stream>("JungleStream", Vec2(hero->Position()) + Vec2(-12, 6));
    // The way is 25 units long, as 20 and 15 are the sides of a right angle. With platforms at 0,
    // 10 and 20 units, three fit, which is the count expected below right after the start and
    // after each return.
    stream->Points[1]->SetLocalPosition({20, 15}); // aslant; they are ten units apart
    stream->moveDirection = Stream::MovingDirection::Random;
    stream->possibleSequencesList = {"1"};
    // Searches anew on each call, because the platforms vanish when the stream is switched off and
    // a kept list would be out of date. Inactive ones count too, so an empty result means that
    // they are gone and not merely hidden.
    const auto platforms = [&] { return stream->GetComponentsInChildren<MovingPlatform>(kInactiveToo); };
    game.Frames(3);
    // The random direction is drawn once. It is remembered here to show that switching the stream
    // off and on doesn't draw again.
    const Direction drawn = stream->direction;
    for (int visit = 0; visit < 3; ++visit) {
        EXPECT_EQ(platforms().size(), 3u);
        EXPECT_EQ(stream->direction, drawn);
        for (const auto& platform : platforms()) {
            EXPECT_FALSE(platform->isDangerous);
            const Vec2 way = platform->Position() - stream->Position();
            // Holds for points on the line to (20, 15). A platform ten units along is at (8, 6),
            // and 8 * 15 equals 6 * 20, both 120. The tolerance allows for small offsets.
            EXPECT_NEAR(way.x * 15, way.y * 20, 1);
        }
        game.Seconds(4);
        stream->Object().SetActive(false);
        EXPECT_TRUE(platforms().empty());
        stream->Object().SetActive(true);
        game.Frames(3);
    }
}

TEST_F(PlatformsTest, APlatformThatEndsThrowsNobodyFromTheStartOfItsStream) {
    const Vec3 start = hero->Position() + Vec3(0, 4);
    const auto stream = game.Put<Stream>("JungleStream", start);
    stream->Points[1]->SetLocalPosition({6, 0}); // one platform ends before the next begins
    for (int frame = 0; frame < 300; ++frame) {
        // The hero is put back above the start before every frame, so each check measures what a
        // single frame does to him. Were he carried along when a platform's journey ends, his x
        // would jump by much more than 1.
        hero->SetPosition(start + Vec3(0, 0.2f));
        game.Frames(1);
        ASSERT_NEAR(hero->Position().x, start.x, 1);
    }
}

TEST_F(PlatformsTest, AShuttleCarriesTheHazardOfItsSequence) {
    // Each case pairs a list of sequences with whether the lift's hazard is to be on. An empty
    // list must give a harmless lift.
    const std::pair<std::vector<std::string>, bool> cases[] = {{{}, false}, {{"x1"}, true}, {{"01"}, false}};
    for (const auto& [sequences, isDangerous] : cases) {
        const auto lift = game.Put<Stream>("JungleRiskyLift", Vec2(hero->Position()) + Vec2(4, 6));
        lift->possibleSequencesList = sequences;
        game.Frames(3);
        EXPECT_EQ(lift->Object().FindChild("Hazard")->IsActive(), isDangerous);
    }
}

// Makes a lift in a fresh run and then one in the same place in a continued run, and compares the
// sequences they choose. Eight rounds make a chance match unlikely: with two sequences to choose
// from, luck alone would pass once in 256 times.
TEST_F(PlatformsTest, AStoredRunFindsEachLiftAsDangerousAsItWas) {
    for (int lift = 0; lift < 8; ++lift) {
        int drawn[2];
        for (const bool isContinuing : {false, true}) {
            GameData::FindInstance()->continuingLastGame = isContinuing;
            const auto made = game.Put<Stream>("JungleRiskyLift", Vec2(hero->Position()) + Vec2(4, 6));
            game.Frames(2);
            // The flag serves as the index: false, the fresh run, fills drawn[0] first, and true
            // fills drawn[1].
            drawn[isContinuing] = made->chosenSequenceIndex;
            // The first lift must be gone at once, because the second is put in exactly the same
            // place.
            DestroyNow(made->Object());
        }
        EXPECT_EQ(drawn[0], drawn[1]);
    }
}

TEST_F(PlatformsTest, ALiftBringsItsGunnerOnlyIntoANewRoomAndNoPageWaitsForHim) {
    for (const bool isStored : {false, true}) {
        CurrentRoom()->restoredEnemies = isStored;
        const auto lift = game.Put<Stream>("FactoryGunLift", Vec2(hero->Position()) + Vec2(4, 8));
        game.Frames(3);
        EXPECT_EQ(lift->Object().FindChild("Gunner")->IsActive(), !isStored);
        // The gunner must not enter the page's counts in either case, even when he is active.
        // Otherwise the page would count an enemy whom the heroes need not meet.
        EXPECT_EQ(Stat(StatsNames::OnPageEnemiesMet) + Stat(StatsNames::OnPageInvisibleEnemiesAlive), 0);
        DestroyNow(lift->Object());
    }
}

// A floor that slides down on somebody presses him into the ground in every second frame.
TEST(PlatformsInRoomsTest, NobodyStandsWhereAStreamComesDown) {
    constexpr std::string_view kRooms[] = {"W04_Room_11_25_05", "W04_Room_11_27_05", "W04_Room_11_29_01"};
    GameBench game;
    game.StartRun(kEpilogue);
    World& world = *World::FindInstance();
    // Neither the hero nor the objects of the starting room may take part, since only the enemies
    // of the rooms loaded below are observed.
    SessionData::FindInstance()->player->Object().SetActive(false);
    world.currentLevel->loadedScene->SetRootsActive(false);
    Scenes::WhenPlacing().Add(world, [](Scene& scene) { Scenes::SetActive(scene); });
    int standing = 0;
    for (const LevelDescription& description : World::ReadLevelDescriptions()) {
        if (std::ranges::find(kRooms, description.name) == std::end(kRooms)) continue;
        for (int variant = 0; variant < 3; ++variant) {
            const World::Room room = world.currentLevel = std::make_shared<Level>(description, Vec2(), Vec2(1, 1));
            room->loadedScene = Scenes::Add(description.name);
            Scenes::SetActive(room->loadedScene);
            // The remainder keeps the index within the chooser's children. With two children, the
            // variants 0, 1 and 2 pick child 0, 1 and 0 again.
            for (const Ref<ChooseVariant>& chooser : FindAllIn<ChooseVariant>(*room->loadedScene))
                chooser->testVariant = variant % chooser->Object().ChildCount();
            room->areEntrancesDisabled.assign(description.entrancesPositions.size(), false);
            room->forceNoEnemies = true; // lifts the enemy budget; the variants are chosen already
            world.FirstSetupLevel(room);
            // Enemies get a second to settle on the ground before their heights are taken as the
            // measure.
            game.Seconds(1);
            std::vector<std::pair<Ref<ShootingStateMachine>, float>> heights;
            // Enemies who ride on a platform are left out, because their height changes with it by
            // design.
            for (const auto& enemy : FindAllIn<ShootingStateMachine>(*room->loadedScene))
                if (!enemy->GetComponentInParent<MovingPlatform>(kInactiveToo))
                    heights.emplace_back(enemy, enemy->Position().y);
            for (int frame = 0; frame < 360; ++frame) {
                game.Frames(1);
                for (const auto& [enemy, height] : heights)
                    ASSERT_NEAR(enemy->Position().y, height, 0.1f) << description.name << ", variant " << variant;
            }
            standing += int(heights.size());
            // Clears the room before the next variant is loaded, so that the search for enemies
            // and the platforms in motion belong to one room only.
            for (const Ref<SceneObject>& root : room->loadedScene->Roots()) DestroyNow(root);
        }
    }
    // Without this the test would pass even if no enemy had been found. The sum runs over all
    // rooms and variants.
    EXPECT_GT(standing, 6);
}
}
