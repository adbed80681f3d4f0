/*
 * Plays through the trap that shuts the heroes in a room, turns it to pencil and sends waves of
 * enemies. The tests start a run, walk to a suitable room, kill whoever has appeared until the
 * trap is finished, and look at the walls, the bar, the counters and the reward. The ambush behind
 * a secret wall uses the same trap with two heroes and ends by bringing them back. The last tests
 * need only a drawn room: they check where the trap and a spawner of dependent objects may place
 * things.
 */
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "enemies/doors/w02_spider_door.h"
#include "enemies/spawning/wave_system_spawn_point.h"
#include "engine/data/texts.h"
#include "engine/physics/physics.h"
#include "engine/render/renderer.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "hazards/blockade_wall.h"
#include "hazards/dependent_object_spawner_on_start.h"
#include "hazards/sketch_level_trap.h"
#include "hero/platformer_character_2d.h"
#include "npcs/blueprints/package_blueprint_unlock.h"
#include "npcs/packages/package.h"
#include "progression/challenge_reward.h"
#include "run_tools.h"
#include "ui/ui_root.h"
#include "world/world_map.h"

#include <gtest/gtest.h>

namespace {
// Kills in the name of the first hero, and skips those already gone, dead or still without initial
// health. Callers repeat it while frames pass, so an enemy skipped because he had not started is
// caught in a later round.
void KillStarted(const std::vector<Ref<DamageableObjectEnemy>>& enemies) {
    for (const Ref<DamageableObjectEnemy>& enemy : enemies)
        if (enemy && !enemy->isDead && enemy->initialHealth > 0) enemy->Kill({}, SessionData::FindInstance()->player);
}

// Behind a door or a hatch an enemy waits until a hero is near, and a boss on the way would stop the game with its
// card.
World::Room StartRunWithTrap(GameBench& game, int book) {
    // The search looks at loaded rooms, so it can check their objects as well as their
    // descriptions. Every room on the way is asked about a boss, not just the last one.
    return RunTools::StartRunWithRoom(game, book, 1, [](const World::Room& room) {
        return room->isSketchTrapLevel && room->doorsOnLevel.empty() &&
               FindAllIn<W02SpiderDoor>(*room->loadedScene, Inactive::Include).empty() &&
               std::ranges::none_of(RunTools::WayTo(room), [](const World::Room& each) { return each->HasBoss(); });
    });
}

// The parameter is the book of the run and also picks the course of events. In 0 an enemy shuts
// the room and the trap springs at once, in 1 the hero leaves and returns first, and in 2 he does
// so and a blueprint is waiting as well.
class SketchTrapTest : public testing::TestWithParam<int> {};

TEST_P(SketchTrapTest, ItSpringsInAClearRoomAndLetsGoAfterItsLastEnemy) {
    GameBench game;
    const World::Room room = StartRunWithTrap(game, GetParam());
    const World& world = RunTools::TheWorld();
    // Has to be settled before the hero goes in. Only case 0 turns it on, later and on purpose.
    room->sketchTrapInstantStart = false;
    const bool hasBlueprint = GetParam() == 2, wasLeft = GetParam() >= 1;
    room->hasNPC = hasBlueprint ? NPCType::FateSketchTrap : NPCType::None;
    RunTools::GoTo(game, room);
    if (wasLeft) {
        game.Frames(5);
        RunTools::GoTo(game, RunTools::RoomsNextTo(*room).at(0));
        RunTools::GoTo(game, room);
    }
    if (GetParam() == 0) { // who has just shut the room when an instant trap puts him away must not keep it shut
        // An enemy right beside the hero makes the room shut. The walls must be up before the trap
        // is told to spring, or the case would prove nothing.
        Instantiate(Templates::Find("W01_Skeleton_Elite_03"), SessionData::FindInstance()->player->Position());
        ASSERT_TRUE(game.Until([] { return !FindAllIn<BlockadeWall>(Scenes::Active()).empty(); }));
        room->sketchTrapInstantStart = true;
    }
    game.Frames(5);
    // The trap may still be inactive at this point, so inactive objects are searched too.
    const Ref<SketchLevelTrap> trap = FindFirstIn<SketchLevelTrap>(*room->loadedScene, Inactive::Include);
    ASSERT_TRUE(trap && !trap->waveSystemSpawnPoints.empty());
    EXPECT_EQ(trap->trapActive, room->sketchTrapInstantStart);

    // In cases 1 and 2 the trap waits for a clear room, so the enemies found there are killed
    // until the trap has some of its own. Killing goes on in every round because more may start in
    // the meantime.
    ASSERT_TRUE(game.Until([&] {
        KillStarted(FindAllIn<DamageableObjectEnemy>(Scenes::Active()));
        return !trap->enemiesOnLevel.empty();
    }));
    const Ref<SceneObject> bar = Hud()->Object().FindChild("EnemiesLeft");
    EXPECT_EQ(bar->GetComponent<CanvasGroup>()->alpha, 1);
    EXPECT_GT(bar->Position().y, float(Renderer::Height()) / 2) << "it covers the floor";
    const Rect clock = RectOf(*Hud()->timeText).Bounds();
    EXPECT_LT(bar->GetComponent<UiRect>()->Bounds().Max().x, clock.x) << "the run's clock covers it";
    EXPECT_TRUE(world.isSketchbook);
    EXPECT_FALSE(trap->blockadeWalls.empty());
    // Looks for a point that still has enemies in its queue. The first wave may have emptied some
    // points, and the iterator must be checked before it is read.
    const auto waiting = std::ranges::find_if(trap->waveSystemSpawnPoints,
                                              [](const auto& point) { return !point->queuedEnemies.empty(); });
    ASSERT_NE(waiting, trap->waveSystemSpawnPoints.end());
    EXPECT_TRUE((*waiting)->queuedEnemies[0]->name.ends_with("_SKETCH(Clone)"));

    // The trap disables itself when it has finished. The enemies are killed as they come, wave
    // after wave, and the limit of 60 covers all the waves.
    ASSERT_TRUE(game.Until(
        [&] {
            KillStarted(trap->enemiesOnLevel);
            return !trap->IsEnabled();
        },
        60));
    EXPECT_EQ(trap->alreadyKilledEnemies, 20);
    game.Seconds(2);
    EXPECT_EQ(bar->GetComponent<CanvasGroup>()->alpha, 0);
    if (hasBlueprint) {
        EXPECT_FALSE(WorldMap::CanFastTravel()) << "the heroes could leave their reward behind";
        game.The<PackageBlueprintUnlock>()->Empty(0);
        // One frame after the package is emptied, the way out is still barred; two seconds later
        // it is open. Both moments are checked because the room has to turn back from pencil in
        // between.
        game.Frames(1);
        EXPECT_FALSE(WorldMap::CanFastTravel()) << "the next room would turn to pencil in place of this one";
        game.Seconds(2);
        EXPECT_TRUE(WorldMap::CanFastTravel());
    }
    EXPECT_FALSE(world.isSketchbook || room->isSketchTrapLevel);
    EXPECT_TRUE(FindAllIn<BlockadeWall>(Scenes::Active()).empty());
}
INSTANTIATE_TEST_SUITE_P(Books, SketchTrapTest, testing::Values(0, 1, 2));

// Without this, the page's summary would have more enemies killed than met, and pay for all of them.
TEST(SketchTrapRoomTest, WhomItSendsAwayWasNeverMet) {
    GameBench game;
    const World::Room room = StartRunWithTrap(game, 1);
    room->sketchTrapInstantStart = true;
    // The urn is put among the room's own gameplay objects, so that it is there when the trap
    // sends the enemies away. It must survive that.
    const Ref<SceneObject> urn =
        Instantiate(Templates::Find("FactoryUrn"), {}, Rotation(0), room->loadedScene->Root("__Gameplays"));
    const std::vector<World::Room> way = RunTools::WayTo(room);
    // Goes to the last room but one, so that the next step is the entry into the trap's room. For
    // a way of three rooms that is index 1.
    if (way.size() > 1) RunTools::GoTo(game, way[way.size() - 2]);
    // Returns a reference, so the count can be changed through it. It looks up the session on each
    // call, so it also reads the right count after the run has been continued.
    const auto met = []() -> int& { return SessionData::FindInstance()->heroStats[StatsNames::OnPageEnemiesMet]; };
    // The five are added first and the sum is kept. With a count above zero, a wrong deduction on
    // entry would show as a lower number.
    const int before = met() += 5;
    RunTools::GoTo(game, room);
    game.Frames(5);
    EXPECT_TRUE(room->forceNoEnemies);
    EXPECT_TRUE(urn->IsActive()) << "it would be back when the run is continued";
    EXPECT_EQ(met(), before);

    // Nor is he forgotten once more when the heroes of a continued run come back.
    const Ref<SketchLevelTrap> trap = FindFirstIn<SketchLevelTrap>(Scenes::Active());
    // The comma runs the killing first and then gives the trap's state as the result of the
    // condition.
    ASSERT_TRUE(game.Until([&] { return KillStarted(trap->enemiesOnLevel), !trap->IsEnabled(); }, 60));
    // After the run is continued the room is looked up by its cell, because the pointer held here
    // belongs to the run before.
    const Vec2 cell = room->gridPosition;
    RunTools::GoTo(game, RunTools::RoomsNextTo(*room).at(0));
    game.Frames(1);
    const int after = met();
    GameData::FindInstance()->Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    RunTools::GoTo(game, RunTools::TheWorld().GetLevelFromGridPosition(cell));
    game.Frames(1);
    EXPECT_EQ(met(), after);
}

// Behind the secret wall of a page, with two heroes on one device. Whoever is hit there is out.
struct AmbushTest : testing::Test {
    // Brings both heroes through the secret wall. The order matters: the friend must have joined
    // before the wall is used, and the place must be noted before anybody is moved. Using the wall
    // stops time for a question, and time runs again once it is answered. A test begins only when
    // the bar is on show.
    void SetUp() override {
        before = RunTools::StartRunWithAmbush(game);
        RunTools::GoTo(game, before);
        GameMaster::SetCoopActive(true, {}, false);
        game.Frames(5);
        // The wall must be open to the heroes before the key is pressed, or no question would
        // appear.
        before->secretEntrance->couldPlayerEnter = true;
        RunTools::StandAt(*before->secretEntrance, Hero(0));
        place = Hero(0).Position();
        game.Seconds(0.2f);
        game.Press("Use2");
        ASSERT_TRUE(game.Until([] { return Time::Scale() == 0; }));
        game.Press("Submit");
        ASSERT_TRUE(game.Until([] { return Time::Scale() > 0; }));
        trap = FindFirstIn<SketchLevelTrap>(Scenes::Active());
        ASSERT_TRUE(trap);
        ASSERT_TRUE(game.Until([&] { return IsBarShown(); }));
    }
    static PlatformerCharacter2D& Hero(int number) { return *SessionData::FindInstance()->players.at(size_t(number)); }
    static void Hit(int number) { Hero(number).DamagePlayer(10, {}, {.source = DamageSource::Skeleton01}); }
    // Any trace of the bar counts as shown, even in the middle of fading.
    static bool IsBarShown() {
        return Hud()->Object().FindChild("EnemiesLeft")->GetComponent<CanvasGroup>()->alpha > 0;
    }
    // Checks the return: both heroes active, with full health, within four units of where the
    // first stood at the wall, and no bar left. A failed ASSERT leaves only this function and not
    // the test, so call it last.
    void ExpectBothBeforeTheWall() {
        ASSERT_TRUE(game.Until([&] { return CurrentRoom() == before; }));
        game.Seconds(0.5f);
        for (const int number : {0, 1}) {
            EXPECT_TRUE(Hero(number).Object().IsActive());
            EXPECT_EQ(Hero(number).playerData.Health, Hero(number).playerData.MaxHealth);
            EXPECT_LT((Hero(number).Position() - place).Length(), 4);
        }
        EXPECT_FALSE(IsBarShown());
    }

    GameBench game;
    World::Room before;
    Vec3 place; // of the first hero at the wall
    Ref<SketchLevelTrap> trap;
};

TEST_F(AmbushTest, ItEndsWhenTheLastHeroIsHit) {
    Hit(0);
    game.Frames(5);
    EXPECT_FALSE(Hero(0).Object().IsActive());
    EXPECT_EQ(CurrentRoom(), RunTools::TheWorld().secretLevel) << "the friend goes on";
    Hit(1);
    // Without this the first hit would shield him anyway. Now a second hit that got through would
    // set the time again, and the check for 0 would fail.
    Hero(1).invulnerabilityTime = 0;
    Hit(1);
    EXPECT_EQ(Hero(1).invulnerabilityTime, 0) << "he felt another hit on the way out";
    ExpectBothBeforeTheWall();
}

// The fight ends in two steps: first trapActive turns false, later the trap disables itself and
// the box is there. The hit between the steps must do nothing, as the only hero left still has to
// fetch the reward.
TEST_F(AmbushTest, ItsBoxAppearsWhenAHeroWinsWithoutHisFriend) {
    Hit(1);
    EXPECT_FALSE(FindFirstIn<Package>(Scenes::Active()));
    ASSERT_TRUE(game.Until([&] { return KillStarted(trap->enemiesOnLevel), !trap->trapActive; }, 60));
    EXPECT_FALSE(IsBarShown()) << "an empty bar stays";
    Hit(0); // by somebody who has fallen since
    ASSERT_TRUE(game.Until([&] { return !trap->IsEnabled(); }));
    const Ref<Package> box = FindFirstIn<Package>(Scenes::Active());
    ASSERT_TRUE(box);
    // He must stand at the box for the key to open it. Confirming the window is what sends both
    // heroes back.
    Hero(0).SetPosition(box->Position());
    game.Seconds(0.5f);
    game.Press("Use2");
    game.Frames(5);
    const Ref<ChallengeRewardUI> window = UIRoot::Get()->challengeRewardUi;
    ASSERT_TRUE(window->Object().IsActive());
    EXPECT_EQ(window->challengeDescription->text, Texts::Get("UIEvent.Header.Enemies.Task"));
    game.Press("Submit");
    ExpectBothBeforeTheWall();
}

TEST(SketchTrapPlacesTest, AMarkInTheAirOrOnASlopeHasItsPlaceNearby) {
    GameBench game{GameBench::Tables};
    game.DrawRoom("########################\n"
                  "#                      #\n"
                  "#    a                 #\n"
                  "#                      #\n"
                  "#                      #\n"
                  "#                      #\n"
                  "#                      #\n"
                  "#                  b ~~#\n"
                  "#                  ~~~~#\n"
                  "#                 ~~~~~#\n"
                  "#               ~~~~~~~#\n"
                  "########################");
    for (const char mark : {'a', 'b'}) {
        // The search starts two units above the mark. One mark must yield one place, with a wall
        // less than four units straight below it, although a hangs high above the floor and b is
        // by a slope.
        const std::vector<Vec2> places = SketchLevelTrap::FindPlacesNear({game.At(mark) + Vec2(0, 2)});
        ASSERT_EQ(places.size(), 1u) << mark;
        EXPECT_LT(Physics::Ray(places[0], {0, -1}, 100, kWalls).distance, 4) << mark;
    }
}

TEST(DependentObjectsTest, NoneIsPutNextToAWall) {
    struct Case {
        // A pointer to a member lets the table say which switch of the spawner to turn on. Null
        // leaves both off.
        bool DependentObjectSpawnerOnStart::*mode;
        size_t expected;
        std::string_view points = "abc";
    };
    // Point a is right beside the wall and must be left out. The two random modes then still place
    // both objects, on b and c. With a as the only point nothing may be placed.
    for (const Case& each : {Case{nullptr, 1}, Case{&DependentObjectSpawnerOnStart::randomObject, 2},
                             Case{&DependentObjectSpawnerOnStart::randomPlace, 2},
                             Case{&DependentObjectSpawnerOnStart::randomPlace, 0, "a"}}) {
        GameBench game{GameBench::Tables};
        game.DrawRoom("################\n"
                      "#              #\n"
                      "#a    b   c    #\n"
                      "################");
        const auto spawner = SceneObject::Make("Owner")->AddComponent<DependentObjectSpawnerOnStart>();
        spawner->objectsToSpawnsPrefabs = {SceneObject::Make("Mine"), SceneObject::Make("Box")};
        for (const char letter : each.points) {
            spawner->spawnPointsTransforms.push_back(SceneObject::Make("Point"));
            spawner->spawnPointsTransforms.back()->SetPosition(game.At(letter) + Vec2(0, 0.7f));
        }
        if (each.mode) (*spawner).*each.mode = true;
        const std::vector<Ref<SceneObject>> spawned = spawner->Spawn();
        EXPECT_EQ(spawned.size(), each.expected);
        // Whatever was placed must be to the right of a, which proves that the point at the wall
        // wasn't used.
        for (const Ref<SceneObject>& thing : spawned) EXPECT_GT(thing->Position().x, game.At('a').x);
    }
}

TEST(DependentObjectsTest, WhatStandsBesideItsOwnerStandsOnGround) {
    // Only b has the ledge beneath it; under a there is a drop. Both orders are tried so that the
    // result can't depend on which point comes first, and a alone must yield nothing.
    for (const std::string_view points : {"ab", "ba", "a"}) {
        GameBench game{GameBench::Tables};
        game.DrawRoom("################\n"
                      "#              #\n"
                      "#   a   b      #\n"
                      "#     ======   #\n"
                      "#              #\n"
                      "#              #\n"
                      "################");
        const auto spawner = SceneObject::Make("Owner")->AddComponent<DependentObjectSpawnerOnStart>();
        spawner->objectsToSpawnsPrefabs = {SceneObject::Make("Crate")};
        spawner->randomPlace = true;
        spawner->minimumDistanceToWall = 1;
        for (const char letter : points) {
            spawner->spawnPointsTransforms.push_back(SceneObject::Make("Point"));
            spawner->spawnPointsTransforms.back()->SetPosition(game.At(letter) + Vec2(0, 0.7f));
        }
        const std::vector<Ref<SceneObject>> spawned = spawner->Spawn();
        // One point of each list is unusable: "ab" and "ba" give one object, "a" gives none.
        ASSERT_EQ(spawned.size(), points.size() - 1);
        if (!spawned.empty()) EXPECT_GT(spawned[0]->Position().x, game.At('a').x);
    }
}
}
