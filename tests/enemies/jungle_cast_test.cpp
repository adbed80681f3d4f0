/*
 * Covers spiders, biting plants, shield bearers, shamans and skeletons of the jungle. The spider
 * tests come first: one checks the geometry of the loops they walk, and one lets six of them roam
 * a real room and samples every frame. The remaining tests place a single kind near the hero and
 * follow its states through animator names, colliders and lost health. Many of them stun, freeze
 * or wake an enemy in the middle of an action, because an interrupted action can leave a collider
 * or state behind. Several run on both sides of the hero, or for several kinds, within one room.
 */
#include "combat/projectiles/ammo.h"
#include "enemies/shamans/shamans_totem.h"
#include "enemies/shooters/shooting_object.h"
#include "enemies/spiders/spider_state_machine.h"
#include "enemies/sundews/sundew_state_machine.h"
#include "engine/data/bundle.h"
#include "engine/render/line_renderer.h"
#include "machines/machine_test.h"
#include "run_tools.h"

namespace {
TEST(SpiderPathsTest, ALoopKeepsToTheAirSideOfEveryCorner) {
    // A square of 10 by 10 with one extra point in the middle of its top edge, to cover a vertex
    // where the outline doesn't turn.
    const std::vector<Vec2> clockwise{{0, 0}, {0, 10}, {5, 10}, {10, 10}, {10, 0}};
    for (const bool isInside : {false, true}) {
        const std::vector<Vec2> loop = SpiderPaths::LoopAround(clockwise, isInside).vertices;
        const float out = isInside ? -1 : 1;
        ASSERT_EQ(loop.size(), clockwise.size());
        // A corner moves one unit along its diagonal, 0.707 on each axis: outward to (-0.707,
        // -0.707), or inward to (0.707, 0.707) when the air is inside. The point on the straight
        // run goes to (5, 11) or (5, 9).
        EXPECT_LT((loop[0] - Vec2{-0.707f, -0.707f} * out).Length(), 0.01f);
        EXPECT_LT((loop[2] - Vec2{5, 10 + out}).Length(), 0.01f) << "on a straight run";
    }
    EXPECT_TRUE(SpiderPaths::LoopAround({}, false).vertices.empty());
}

// SPIDER_ROOMS=all walks every room of the books that have spiders.
TEST(SpiderTest, ItWalksAndLeapsWithoutLeavingTheOutlineOfTheGround) {
    std::vector<std::string> rooms{"W02_Room_11_00_05"};
    if (std::getenv("SPIDER_ROOMS")) {
        // This bench serves only to read the list of rooms. It is gone at the end of the block,
        // before the loop below makes one for each room.
        const GameBench game;
        rooms.clear();
        for (const LevelDescription& room : ParseLevelDescriptions(*Bundles::Read("text", "levelDescriptions")))
            if (room.name.starts_with("W01") || room.name.starts_with("W02")) rooms.push_back(room.name);
    }
    for (const std::string& room : rooms) {
        SCOPED_TRACE(room);
        GameBench game;
        game.Start(room);
        game.Frames(2);
        RunTools::PressOnToNextPage(game); // a boss's card would stop the game
        // The room's own enemies are switched off, which leaves the six spiders placed below as
        // the ones to watch.
        for (const auto& enemy : FindAllIn<DamageableObjectEnemy>(Scenes::Active())) enemy->Object().SetActive(false);
        const Vec2 start = SessionData::FindInstance()->player->playerCenter->Position();
        std::vector<Ref<SpiderStateMachine>> spiders;
        for (int i = 0; i < 6; ++i) {
            spiders.push_back(game.Put<SpiderStateMachine>("W01_Spider_02", start));
            // The spiders ignore the hero and leap at random, and without the sting they can roam
            // around him for the whole run.
            spiders.back()->neverAttackPlayer = spiders.back()->canJumpRandomly = true;
            spiders.back()->Object().FindChild("Sting")->SetActive(false);
        }
        game.Frames(2);
        int walking = 0, leaping = 0;
        constexpr int kFrames = 1200;
        for (int frame = 0; frame < kFrames; ++frame) {
            game.Frames(1);
            for (const auto& spider : spiders) {
                const Vec2 place = spider->Position();
                // A spider's position may not lie inside a wall in any state, leaps included.
                ASSERT_TRUE(Physics::InCircle(place, 0.01f, kWalls).empty())
                    << spider->StateName() << " at " << place.x << " " << place.y;
                const bool walks = spider->StateName() == "StateWandering";
                if (walks)
                    ASSERT_FALSE(Physics::InCircle(place, 1.3f, kWalls).empty())
                        << spider->StateName() << " at " << place.x << " " << place.y;
                ++(walks ? walking : leaping);
            }
        }
        EXPECT_GT(leaping, 0);
        // Six spiders over 1200 frames give 7200 samples, and more than three quarters must be
        // walking. Any state other than StateWandering counts as leaping.
        EXPECT_GT(walking, 3 * leaping);
    }
}

class JungleCastTest : public MachineTest {
protected:
    // Places an enemy ahead of the hero and returns one component of the placed object itself, so
    // T must be the type that the test wants to drive.
    template <class T> Ref<T> Plant(std::string_view name, float ahead) {
        return PutAhead(name, ahead)->GetComponent<T>();
    }
};

TEST_F(JungleCastTest, ASpiderStandsStillInTheIceAndIgnoresALoopThatIsNotThere) {
    const auto spider = Plant<SpiderStateMachine>("W01_Spider_02", 15);
    spider->neverAttackPlayer = true;
    game.Seconds(0.5f);
    Damage(spider)->SetIsFrozen(true, 1);
    const Vec3 place = spider->Position();
    game.Seconds(0.8f);
    // Loop numbers below and above the range, then vertex numbers below and above it on a loop
    // that exists. Each of these calls has to be ignored, or the spider would jump away from its
    // place.
    for (const auto& [loop, vertex] : {std::pair{-1, 0}, {99, 0}, {0, -1}, {0, 99999}})
        spider->ShiftStateWandering(loop, vertex, true, {});
    EXPECT_LT((spider->Position() - place).Length(), 0.01f);
    // The ice lasts 1 second and 0.8 have passed. The spider thaws during this wait and must then
    // cover more than one unit.
    game.Seconds(1);
    EXPECT_GT((spider->Position() - place).Length(), 1);
}

TEST_F(JungleCastTest, ASpiderThatHasJustLandedDoesNotTwitch) {
    for (int i = 0; i < 8; ++i) { // it faces either way by chance
        const auto spider = Plant<SpiderStateMachine>("W01_Spider_02", 15);
        ASSERT_TRUE(game.Until([&] { return spider->StateName() == "StateWandering"; }, 1));
        game.Frames(1);
        // Read as a signed angle, so that a tilt of -5 degrees isn't taken for 355.
        EXPECT_NEAR(spider->Object().LocalRotation().Signed(), 0, 10);
        Remove(spider);
    }
}

TEST_F(JungleCastTest, TheLoopsOfSpidersAreDrawnOnlyOnRequest) {
    // The flag is shared by all and must be set before the paths are built. Ending on false leaves
    // it switched off for later tests.
    for (const bool shows : {true, false}) {
        SpiderPaths::showsDebugLines = shows;
        const Ref<SpiderPaths> paths = SpiderPaths::OfActiveScene();
        const Ref<LineRenderer> line = paths->GetComponent<LineRenderer>();
        EXPECT_EQ(bool(line), shows);
        // A closed line repeats its first vertex at the end: a loop of 5 vertices is drawn with 6
        // points.
        if (line) EXPECT_EQ(line->points.size(), paths->pathsList[0].vertices.size() + 1) << "it is closed";
        Remove(paths);
    }
}

TEST_F(JungleCastTest, ABitingPlantWakesWarnsBitesHidesAndIsWokenByItsRoots) {
    for (const float side : {1.f, -1.f}) {
        Stand(At("SpawnPoint_01"));
        // The hero retreats to the side opposite the plant, which puts him 14 away from it instead
        // of 6.
        const Vec3 home = hero->Position(), away = home - Vec3(side * 8, 0);
        const auto plant = Plant<SundewStateMachine>("W01_Sundew_01", side * 6);
        const int health = Health();
        ASSERT_TRUE(game.Until([&] { return plant->headAnimator->IsIn("Attack"); }, 2));
        // The bite gives a warning: no harm in the first 0.4 seconds of the attack, and harm by
        // 0.8.
        EXPECT_FALSE(game.Until([&] { return Health() < health; }, 0.4f));
        EXPECT_TRUE(game.Until([&] { return Health() < health; }, 0.4f));

        hero->SetPosition(away);
        ASSERT_TRUE(game.Until([&] { return plant->IsHidden(); }, 4));
        game.Seconds(1);
        EXPECT_FALSE(plant->GetComponent<Collider>()->IsEnabled());
        // A hidden plant has its own collider switched off, so a shot can't reach it there. A hit
        // on the roots must bring it out almost at once.
        ReportCoverHit(plant->rootsCollider->Object());
        EXPECT_TRUE(game.Until([&] { return !plant->IsHidden(); }, 0.1f));

        // The counter is compared with its value before the kill, since it goes on counting into
        // the second round.
        const int killed = Stat(StatsNames::SundewsKilled);
        Hit(plant, 1000);
        game.Seconds(1);
        EXPECT_EQ(Stat(StatsNames::SundewsKilled), killed + 1);
        EXPECT_FALSE(FindObject("Graphics_Base"));
    }
}

TEST_F(JungleCastTest, APlantThatWasStunnedInTheMiddleOfABiteWakesWithAHarmlessMouth) {
    Stand(At("SpawnPoint_01"));
    const auto plant = Plant<SundewStateMachine>("W01_Sundew_01", 6);
    ASSERT_TRUE(game.Until([&] { return plant->headAnimator->IsIn("Attack"); }, 2));
    const Ref<DamageableObjectEnemy> enemy = plant->GetComponent<DamageableObjectEnemy>();
    enemy->Stun(true, 0.5f);
    // The hero leaves during the stun, so that the plant has nobody to bite when it wakes. An
    // active damage collider would then be a leftover of the interrupted bite.
    hero->SetPosition(hero->Position() - Vec3(8, 0));
    ASSERT_TRUE(game.Until([&] { return !enemy->isStunned; }, 1));
    game.Frames(2);
    EXPECT_FALSE(plant->damageCollider->IsEnabled());
}

TEST_F(JungleCastTest, APlantThatIsStunnedWhileItHidesGoesOnHiding) {
    Stand(At("SpawnPoint_01"));
    const auto plant = Plant<SundewStateMachine>("W01_Sundew_01", 6);
    ASSERT_TRUE(game.Until([&] { return plant->headAnimator->IsIn("Attack"); }, 2));
    hero->SetPosition(hero->Position() - Vec3(8, 0));
    ASSERT_TRUE(game.Until([&] { return plant->IsHidden(); }, 4));
    // The stun comes when the plant already counts as hidden. Its head must still reach the Hidden
    // animation once the half second is over.
    plant->GetComponent<DamageableObjectEnemy>()->Stun(true, 0.5f);
    EXPECT_TRUE(game.Until([&] { return plant->headAnimator->IsIn("Hidden"); }, 2));
}

// One that never shows itself can't be hurt, and its room could never be cleared.
TEST_F(JungleCastTest, APlantUnderLowRockStillWakes) {
    for (const float headroom : {2.5f, 3.f}) {
        SCOPED_TRACE(headroom);
        Stand(At("SpawnPoint_01"));
        // The block is 3 high and is placed by its centre, so adding 1.5 puts its lower face
        // exactly at the headroom above the floor.
        const auto roof = PutBlock({hero->Position().x + 6, Feet() + headroom + 1.5f}, {3, 3});
        const auto plant = Plant<SundewStateMachine>("W01_Sundew_01", 6);
        EXPECT_TRUE(game.Until([&] { return plant->GetComponent<Collider>()->IsEnabled(); }, 1));
        Remove(plant);
        DestroyNow(roof);
    }
}

TEST_F(JungleCastTest, TheTongueIsAsLongAsItNeedsToBe) {
    // The sign picks the side and the distance picks the tongue: 3 is short, 6 medium and 9 long.
    for (const auto& [ahead, length] : {std::pair{3.f, "Short"}, {-6.f, "Medium"}, {9.f, "Long"}}) {
        SCOPED_TRACE(length);
        Stand(At("SpawnPoint_01"));
        const auto plant = Plant<SundewStateMachine>("W01_SundewGreen_01", ahead);
        const int health = Health();
        EXPECT_TRUE(game.Until([&] { return Health() < health; }, 4));
        // Read right after the hit, while the animator is still in the state that dealt it.
        EXPECT_EQ(plant->greenHeadAnimator->State().name, length);
        Remove(plant);
    }
}

TEST_F(JungleCastTest, AShieldIsDownOnlyWhileItsBearerThrows) {
    const auto bearer = Plant<ShootingObject>("W01_Skeleton_Elite_01", 12);
    const Ref<Collider> shield = bearer->Object().FindChild("Guard")->GetComponent<Collider>();
    // The guard must stay up for almost 2 seconds before the throw. It is then down in the very
    // frame of the shot and up again within a second.
    EXPECT_FALSE(game.Until([&] { return !shield->IsEnabled(); }, 1.9f));
    ASSERT_TRUE(game.Until([&] { return bearer->firearm->didFireLastFrame; }, 4));
    EXPECT_FALSE(shield->IsEnabled());
    EXPECT_TRUE(game.Until([&] { return shield->IsEnabled(); }, 1));
}

TEST_F(JungleCastTest, ARamIsPutDownToTheKindThatRamsAndComesAgainAfterAStun) {
    const Vec3 home = hero->Position();
    for (const char* name : {"W01_Skeleton_Elite_01", "W01_Skeleton_Elite_02"}) {
        Stand(home);
        const auto bearer = PutAhead(name, 1.5f);
        // Tells whether the hero is hurt within the given time. He is put back at his starting
        // place first, since he has to be in reach of the bearer for each attempt.
        const auto rams = [&](float within) {
            const int health = Health();
            Stand(home);
            return game.Until([&] { return Health() < health; }, within);
        };
        ASSERT_TRUE(rams(2)) << name;
        EXPECT_EQ(hero->lastReceivedDamageInfo.source, bearer->damageInfo.source);
        Stand(home);
        bearer->Stun(true, 0.5f);
        // The stun lasts 0.5 seconds, so a ram within 0.4 would mean that it goes on regardless.
        // The longer wait that follows shows that the stun hasn't ended ramming for good.
        EXPECT_FALSE(rams(0.4f));
        EXPECT_TRUE(rams(4));
        Remove(bearer);
        game.Seconds(2);
    }
}

TEST_F(JungleCastTest, AShamanCanBeHitAndShootsOnlyOnceHisTotemHasFallen) {
    const auto shaman = Plant<ShootingObject>("W01_Skeleton_Elite_03", 10);
    const Ref<Collider> body = shaman->GetComponent<Collider>();
    game.Frames(2);
    // While the totem stands, neither an enabled body nor a shooting firearm is allowed; either
    // one ends the wait and fails the test.
    EXPECT_FALSE(game.Until([&] { return body->IsEnabled() || shaman->firearm->shoot; }, 3));
    EXPECT_TRUE(shaman->Object().FindChild("Ward")->IsActive());
    Hit(game.The<ShamansTotem>(), 1000);
    // Losing the totem exposes the shaman almost at once, while his first shot may take up to 1.5
    // seconds.
    EXPECT_TRUE(game.Until([&] { return body->IsEnabled(); }, 0.1f));
    EXPECT_TRUE(game.Until([&] { return shaman->firearm->didFireLastFrame; }, 1.5f));
    EXPECT_FALSE(shaman->Object().FindChild("Ward")->IsActive());
}

TEST_F(JungleCastTest, AShamanAndHisTotemHurtNobodyWhileFrozenOrStunned) {
    // Both holds last 9 seconds, longer than the 5 and 3 seconds for which the totem and the
    // shaman are watched, so neither can wake during its check.
    const std::function<void(const Ref<Component>&)> holds[] = {
        [](const auto& enemy) { Damage(enemy)->SetIsFrozen(true, 9); },
        [](const auto& enemy) { Damage(enemy)->Stun(true, 9); }};
    for (const auto& hold : holds) {
        const auto shaman = Plant<ShootingObject>("W01_Skeleton_Elite_03", 2);
        game.Seconds(1);
        const auto totem = game.The<ShamansTotem>();
        hold(totem);
        EXPECT_FALSE(game.Until([] { return !FindAll<Ammo>().empty(); }, 5));
        // The totem is destroyed before the shaman is held, because it is its fall that lets him
        // attack.
        Hit(totem, 1000);
        game.Frames(2);
        hold(shaman);
        const int health = Health();
        EXPECT_FALSE(game.Until([&] { return Health() < health; }, 3));
        Remove(shaman);
    }
}

TEST_F(JungleCastTest, SomeSkeletonsBeginAsAHeapAndAllGetUp) {
    std::vector<Ref<ShootingObject>> skeletons;
    for (int i = 0; i < 30; ++i) skeletons.push_back(Plant<ShootingObject>("W01_Skeleton_03_B", 19));
    game.Frames(1);
    // A skeleton still lying as a heap is told by its disabled ShootingObject.
    const auto heaps = [&] { return std::ranges::count_if(skeletons, [](auto& one) { return !one->IsEnabled(); }); };
    // About one in three of the 30 begins as a heap. As this is left to chance, anything from 3 to
    // 17 passes.
    EXPECT_NEAR(double(heaps()), 10, 7);
    game.Seconds(2);
    EXPECT_EQ(heaps(), 0);
    // Those that got up must stand on the floor and not float above it or sink into it.
    for (const auto& skeleton : skeletons) EXPECT_NEAR(skeleton->Position().y, Feet(), 0.3f);
}
}
