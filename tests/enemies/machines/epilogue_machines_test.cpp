/*
 * Plays short fights on a practice stage against enemies whose template names begin with W04, and
 * judges them by what can be observed: state names, positions, objects in the air and the hero's
 * health. The set-up remembers where the hero stands, and tests with several rounds bring him back
 * there, so that one round does not shift the next. Enemies are placed at offsets from the hero,
 * so he has to stand in the right spot before an enemy is put down. Axes, arrows and runes are
 * looked up in the object pool by template name.
 */
#include "common/current.h"
#include "common/object_pool.h"
#include "enemies/epilogue/runes_shooting_vampire_state_machine.h"
#include "enemies/orbits/moving_circle_firearm.h"
#include "enemies/parts/flippable_object.h"
#include "engine/animation/animator.h"
#include "engine/render/terrain_renderer.h"
#include "machine_test.h"

namespace {
class EpilogueMachinesTest : public MachineTest {
protected:
    // Replaces the inherited set-up without calling it, so this fixture fetches the hero itself
    // and does not get the level timer that MachineTest sets. The hero is read only after the
    // stage has run for two seconds.
    void SetUp() override {
        game.Start("W04_PracticeRoom_Stage");
        game.Seconds(2);
        hero = SessionData::FindInstance()->player;
        hero->tutorialBlockMelee = true;
        middle = hero->Position();
    }
    // Returns at the first moment the state is seen. Where a test expects false, it therefore
    // claims that the state was not seen at any check during the whole time.
    bool Reaches(const Ref<ShootingStateMachine>& machine, std::string_view state, float seconds) {
        return game.Until([&] { return machine->StateName() == state; }, seconds);
    }
    // Returns the active object that was made from this template, if there is one.
    static Ref<SceneObject> Flying(std::string_view name) {
        ObjectPool& pool = *ObjectPool::Get();
        // The list also keeps objects that are switched off, and an entry may be null, so both
        // have to be ruled out.
        for (const Ref<SceneObject>& made : pool.GetObjectsListFromPool(pool.GetObjectsListIdx(Templates::Find(name))))
            if (made && made->IsActive()) return made;
        return nullptr;
    }
    Ref<SceneObject> WaitFor(std::string_view name) {
        game.Frames(2);
        // The outcome of the wait is dropped and the object looked up once more, so a caller gets
        // null after 8 seconds without one and has to assert.
        game.Until([&] { return bool(Flying(name)); }, 8);
        return Flying(name);
    }

    Vec3 middle;
};

TEST_F(EpilogueMachinesTest, TheAxeTurnsFarBehindTheHeroAndIsCaughtAtAnyFrameRate) {
    for (const auto& [ahead, rate] : {std::pair{6.f, 30.f}, {-6.f, 60.f}, {6.f, 144.f}}) {
        SCOPED_TRACE(rate);
        Stand(middle);
        const auto viking = Put("W04_Viking_01", {ahead, 0});
        const Ref<SceneObject> axe = WaitFor("BoomerangAxe");
        ASSERT_TRUE(axe);
        // With ahead = 6 the viking stands at 6 and the hero now at 10.8, so the viking has a
        // reason to turn round. He must still face the way he threw until the axe is back, and
        // only then turn to the hero.
        Stand(middle + Vec3(ahead * 1.8f, 0)); // behind the thrower

        float farthest = 0, last = 0;
        // Counting frames by rate keeps the flight at six seconds of game time: 180 frames at 30
        // per second, 864 at 144.
        for (int frame = 0; axe && frame < Round(6 * rate); ++frame) {
            last = std::abs(axe->Position().x - viking->Position().x);
            farthest = std::max(farthest, last);
            EXPECT_EQ(viking->flippableObject->facingRight, ahead < 0);
            Engine::Frame(1 / rate);
        }
        EXPECT_NEAR(farthest, 5.4f + 18, 0.8f);
        // This is the distance in the last frame in which the axe was tracked, so a small value
        // means that it came back to his hand and did not vanish far away.
        EXPECT_LT(last, 3);
        EXPECT_TRUE(Reaches(viking, "StateIdleSeeing", 1.5f));
        game.Frames(3);
        EXPECT_EQ(viking->flippableObject->facingRight, ahead > 0);
        Remove(viking);
    }
}

TEST_F(EpilogueMachinesTest, AVikingWhoseThrowWasSpoiltThrowsAgain) {
    const auto viking = Put("W04_Viking_01", {8, 0});
    // Three ways to part him from his axe: he is lifted 4 units, the pool is told to disable its
    // objects, or he is frozen for a second. After each he must get back to StateIdleSeeing and
    // not wait for an axe that will not return.
    const std::function<void()> mishaps[] = {[&] { viking->SetPosition(viking->Position() + Vec3(0, 4)); },
                                             [&] { ObjectPool::Get()->DisableOnLevelExit(); },
                                             [&] { Damage(viking)->SetIsFrozen(true, 1); }};
    for (const auto& mishap : mishaps) {
        ASSERT_TRUE(game.Until([&] { return viking->animator->IsIn("Idle_02"); }, 5));
        mishap();
        EXPECT_TRUE(Reaches(viking, "StateIdleSeeing", 7));
        SessionData::FindInstance()->AddHP(hero, 100);
        Stand(middle);
    }
}

TEST_F(EpilogueMachinesTest, TheLurkerRisesForAHeroBehindCoverButThrowsOnlyAtOneItSees) {
    const auto demon = Put("W04_Demon_02", {8, 20});
    const Ref<Collider> trunk = demon->GetComponent<PolygonCollider>();
    const auto& ring = demon->firearm->GetComponent<MovingCircleFirearm>()->projectilesOnOrbit;
    // At 20 units above the hero it stays down, and its collider stays off with it.
    EXPECT_FALSE(Reaches(demon, "StateActive", 1));
    EXPECT_FALSE(trunk->IsEnabled());
    EXPECT_EQ(demon->GetStates().size(), 16u);

    const Ref<SceneObject> cover = PutBlock(middle + Vec3(4, 4), {1, 12});
    demon->SetPosition(middle + Vec3(8, 0));
    // It rises although the cover stands between them, so nearness is enough for that. The attack
    // needs a clear view, which is why four seconds pass without one.
    ASSERT_TRUE(Reaches(demon, "StateActive", 0.1f));
    EXPECT_FALSE(Reaches(demon, "StateAttack", 4));
    EXPECT_TRUE(trunk->IsEnabled());

    cover->SetActive(false);
    ASSERT_TRUE(Reaches(demon, "StateAttack", 0.1f));
    // The view is blocked again in the middle of the attack. It has to fall back to StateActive
    // with all six projectiles still on their orbit, ready for the next try.
    cover->SetActive(true);
    game.Seconds(1.5f);
    EXPECT_EQ(demon->StateName(), "StateActive");
    EXPECT_EQ(ring.size(), 6u);

    const int health = Health();
    cover->SetActive(false);
    EXPECT_TRUE(game.Until([&] { return Health() < health; }, 4));
    EXPECT_EQ(hero->lastReceivedDamageInfo.source, DamageSource::W04Demon02);
    EXPECT_TRUE(ring.empty());
}

TEST_F(EpilogueMachinesTest, ARuneWarnsThenHurtsOnlyWhoStaysAndWorksAgain) {
    const auto vampire = Put<RunesShootingVampireStateMachine>("W04_Vampire_01", {12, 0});
    // Puts teleporting off far beyond the length of the test, so that the vampire stays and only
    // the runes matter.
    vampire->timeBetweenTeleports = 100;
    // The third round repeats the first, to show that a rune still hurts after one that hit and
    // one that missed.
    for (const bool stays : {true, false, true}) {
        Stand(middle);
        const int health = Health();
        const Ref<SceneObject> rune = WaitFor("VampireRune");
        ASSERT_TRUE(rune);
        game.Seconds(0.5f);
        EXPECT_EQ(Health(), health);
        if (!stays) Stand(middle - Vec3(3.5f, 0));
        ASSERT_TRUE(game.Until([&] { return !rune->IsActive(); }, 2));
        EXPECT_EQ(Health() < health, stays);
        SessionData::FindInstance()->AddHP(hero, 100);
    }
}

TEST_F(EpilogueMachinesTest, VampiresTeleportToFreeSpotsBesideTheHeroAndTakeTurnsCasting) {
    const auto left = Put<RunesShootingVampireStateMachine>("W04_Vampire_01", {-13, 0});
    const auto right = Put<RunesShootingVampireStateMachine>("W04_Vampire_01", {13, 0});
    left->timeBetweenTeleports = right->timeBetweenTeleports = 1;
    PutBlock(middle + Vec3(-5, 0.5f), {2, 1}, "Player_Triggers"); // spikes
    game.Seconds(2.6f);
    const float toLeft = left->Position().x - middle.x, toRight = right->Position().x - middle.x;
    // Both values are signed, so 4.9 means the spot to the right of the hero for either vampire.
    // Comparing the two results with "not equal" demands that exactly one of them stands there;
    // the spot on the left is taken up by the spikes.
    EXPECT_NE(std::abs(toLeft - 4.9f) < 0.35f, std::abs(toRight - 4.9f) < 0.35f) << toLeft << " and " << toRight;
    EXPECT_TRUE(std::abs(toLeft) > 12 || std::abs(toRight) > 12) << "one side has spikes, and the other is taken";

    ASSERT_TRUE(WaitFor("VampireRune"));
    game.Frames(2);
    // After a rune neither may cast for three seconds, and then one of them may again, so the
    // pause binds both.
    EXPECT_FALSE(game.Until([&] { return left->canShoot || right->canShoot; }, 3));
    EXPECT_TRUE(game.Until([&] { return left->canShoot || right->canShoot; }, 3));
    Remove(left);
    EXPECT_EQ(CurrentRoom()->vampiresOnLevel.size(), 1u);
}

TEST_F(EpilogueMachinesTest, AnArchersShotDoesNotSetOffItsNeighbours) {
    // The shared parent makes the two neighbours, while 40 units of height keep the vampire away
    // from the hero. A rune in the air would mean that the archer's shot had reached it through
    // the group.
    const Ref<SceneObject> group = SceneObject::Make("Group");
    Put("W04_Viking_02", {8, 0})->Object().SetParent(group);
    Put("W04_Vampire_01", {8, 40})->Object().SetParent(group);
    ASSERT_TRUE(WaitFor("RedArrow"));
    EXPECT_FALSE(Flying("VampireRune"));
}

TEST_F(EpilogueMachinesTest, TheGroundFollowsTheSettingOfItsRoom) {
    using enum Level::EpilogueSetting;
    for (const auto& [setting, look] :
         {std::pair{Viking, "FjordWalls"}, {Demon, "PitWalls"}, {Vampire, "CryptWalls"}}) {
        CurrentRoom()->chosenEpilogueSetting = setting;
        // The setting alone is only a value; this call applies it, and one frame passes before the
        // ground's material is read.
        CurrentRoom()->ChooseEpilogueVariants();
        game.Frames(1);
        EXPECT_EQ(FindObject("F2d_Blockades")->GetComponent<TerrainRenderer>()->terrainMaterial->name, look);
    }
}
}
