/*
 * Tests how spawn points choose enemies and let them out, and how an arena counts them to its end.
 * A point holds its waiting enemies as inactive children in a queue; EnablePoint starts a turn,
 * the enemy that came is held in actualEnemy, and its death ends the turn. The room's threat level
 * is shared state that affects the choice and follows who is alive.
 */
#include "enemies/flying_object.h"
#include "enemies/spawning/wave_system_spawn_point.h"
#include "fight_test.h"
#include "hazards/sketch_level_trap.h"
#include "world/world.h"

namespace {
class WavesTest : public FightTest {
protected:
    static Level& Room() { return *World::FindInstance()->currentLevel; }
    Ref<WaveSystemSpawnPoint> PutPoint(int queued) {
        const auto point = game.Put<WaveSystemSpawnPoint>("WavePoint", Vec2(hero->Position()) + Vec2(-12, 0));
        point->possibleEnemiesList = {{DamageSource::Skeleton01}, {DamageSource::Skeleton03, true, 1000}};
        for (int i = 0; i < queued; ++i) {
            const Ref<SceneObject> enemy = Instantiate(point->GetEnemy(DamageSource::Skeleton03));
            // The waiting enemy is switched off before it becomes the point's child, and stays so
            // until its turn.
            enemy->SetActive(false);
            enemy->SetParent(point->Object());
            point->queuedEnemies.push_back(enemy);
        }
        return point;
    }
};

TEST_F(WavesTest, AKindThatTheRoomCanNotBearIsRuledOutForGood) {
    const Ref<WaveSystemSpawnPoint> point = PutPoint(0);
    // The rows run on one point and their order matters: at 8 the third skeleton is still chosen,
    // at 9 it is ruled out, and going back to 0 does not bring it back.
    for (auto [threat, kind] : {std::pair{8, DamageSource::Skeleton03},
                                {9, DamageSource::Skeleton01},
                                {50, DamageSource::Skeleton01},
                                {0, DamageSource::Skeleton01}}) {
        Room().threatLevel = threat;
        EXPECT_EQ(point->RandomizeEnemy(), kind) << threat;
    }
}

// Else it would stay where it came, perhaps out of the hero's sight, and the fight would never end.
TEST_F(WavesTest, AFlyerComesAlsoFromWhereItCanNotSeeTheHero) {
    const Ref<WaveSystemSpawnPoint> point = PutPoint(0);
    const Ref<SceneObject> enemy = Instantiate(Templates::Find("W04_Demon_01b"));
    enemy->SetActive(false);
    enemy->SetParent(point->Object());
    point->queuedEnemies = {enemy};
    // The enemy is still switched off, so the search has to include inactive objects.
    FlyingObject& flyer = *enemy->GetComponentInChildren<FlyingObject>(kInactiveToo);
    // The point is 12 units from the hero, far beyond a sight of 1.
    flyer.seePlayerRadius = 1;
    SketchLevelTrap::EnablePoint({point}, 0, 0, 0);
    EXPECT_TRUE(game.Until([&] { return flyer.isFollowingPlayer; }, 3));
}

TEST_F(WavesTest, APointLetsOneEnemyOutATurnAlsoWhenItsRoomSleepsMeanwhile) {
    const Ref<WaveSystemSpawnPoint> point = PutPoint(2);
    // Puts the point to sleep for 5 frames, then gives it 2 seconds, enough to let an enemy out if
    // it were going to.
    const auto nap = [&] {
        point->Object().SetActive(false);
        game.Frames(5);
        point->Object().SetActive(true);
        game.Seconds(2);
    };
    SketchLevelTrap::EnablePoint({point}, 0, 0.5f, 1);
    game.Seconds(1);
    EXPECT_FALSE(point->actualEnemy);
    // The first nap falls into the wait before the enemy comes, the second into its life. The wait
    // must survive the one, and the other must not let out a second enemy, so one of two stays
    // queued.
    nap();
    ASSERT_TRUE(point->actualEnemy);
    nap();
    EXPECT_EQ(point->queuedEnemies.size(), 1u);
    EXPECT_EQ(Room().threatLevel, 2);

    Destroy(point->actualEnemy);
    game.Frames(2);
    EXPECT_FALSE(point->IsEnabled());
    EXPECT_EQ(Room().threatLevel, 0);

    SketchLevelTrap::EnablePoint({point}, 0, 0, 7); // as a peer might
    // With 7 as the last argument the point switches itself off again and keeps the one enemy it
    // has left.
    EXPECT_TRUE(game.Until([&] { return !point->IsEnabled(); }, 2));
    EXPECT_EQ(point->queuedEnemies.size(), 1u);
}

// A client may hear of that death and of the next enemy in one frame.
TEST_F(WavesTest, APointIsThereForTheNextEnemyInTheFrameInWhichItsLastOneDies) {
    const Ref<WaveSystemSpawnPoint> point = PutPoint(2);
    const auto comes = [&] { return game.Until([&] { return bool(point->actualEnemy); }, 2); };
    SketchLevelTrap::EnablePoint({point}, 0, 0, 0);
    ASSERT_TRUE(comes());
    Destroy(point->actualEnemy);
    SketchLevelTrap::EnablePoint({point}, 0, 0, 0);
    // Lets the death take effect first; otherwise the old enemy could still be in actualEnemy and
    // pass for the next one.
    game.Frames(2);
    EXPECT_TRUE(comes());
}

TEST_F(WavesTest, AnEnemyKilledOnTheOtherDeviceBeforeItCameKeepsTheNextOneFromNothing) {
    const Ref<WaveSystemSpawnPoint> point = PutPoint(2);
    SketchLevelTrap::EnablePoint({point}, 0, 0.5f, 0);
    game.Frames(2);
    // Two frames are well within the 0.5 second wait, so the front of the queue is now a reference
    // to something gone. The next turn has to get past it.
    DestroyNow(point->queuedEnemies[0]);
    SketchLevelTrap::EnablePoint({point}, 0, 0, 0);
    EXPECT_TRUE(game.Until([&] { return bool(point->actualEnemy); }, 2));
}

TEST(ArenaTest, ItEndsWithItsLastEnemy) {
    GameBench game;
    game.Start("W01_PracticeRoom_Arena");
    game.Frames(5);
    const Ref<SketchLevelTrap> arena = game.The<SketchLevelTrap>();
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
    game.Until(
        [&] {
            // The list keeps entries of enemies that are gone, hence the null check; it still has
            // 20 at the end. Those without initial health are passed over and looked at again on
            // the next check.
            for (const Ref<DamageableObjectEnemy>& enemy : arena->enemiesOnLevel)
                if (enemy && enemy->initialHealth > 0) enemy->Kill({}, hero);
            return !arena->trapActive;
        },
        60);
    EXPECT_FALSE(arena->trapActive);
    EXPECT_EQ(arena->alreadyKilledEnemies, 20);
    EXPECT_EQ(arena->enemiesOnLevel.size(), 20u);
}
}
