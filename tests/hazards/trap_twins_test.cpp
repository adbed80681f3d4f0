/*
 * Checks how traps, platforms and enemies are exchanged for their twins when a room is in pencil,
 * dark or under another rule. A test sets the rule on the current room, puts an object by name,
 * lets frames pass and reads which objects with a ReplacePrefab are out. Those are the ones that
 * can be swapped, so their names tell which twin is in use.
 */
#include "common/current.h"
#include "fight_test.h"
#include "hazards/platforms/moving_platform.h"
#include "hazards/traps/fire_cannon_01.h"
#include "world/props/level_settings.h"
#include "world/variants/replace_prefab.h"

#include <set>

namespace {
class TrapTwinsTest : public FightTest {
protected:
    Ref<SceneObject> Put(std::string_view name) { return game.Put(name, Vec2(hero->Position()) + Vec2(8, 4)); }
    // The room's flag alone isn't enough: the world has to work out its state from it, and the
    // exchange needs a few frames.
    void SetSketch(bool isSketch) {
        CurrentRoom()->isSketchActive = isSketch;
        World::FindInstance()->CheckIsSketchbook();
        game.Frames(3);
    }
    // Returns the names of those that are out, and removes them.
    std::string TakeTraps() {
        // The names are joined without a gap, so a match with a single name also proves that no
        // second trap is out.
        std::string names;
        for (const Ref<ReplacePrefab>& trap : FindAll<ReplacePrefab>()) {
            names += trap->Name();
            DestroyNow(trap->Object());
        }
        return names;
    }
};

TEST_F(TrapTwinsTest, InASketchATrapGivesWayToItsTwinAndOneWithoutATwinStays) {
    // The expected name is that of the part which is swapped, which needn't be the object put: the
    // lift is known by its platform. The last case has no twin and keeps its name.
    const std::pair<const char*, const char*> cases[] = {{"JungleCannonLeft", "JungleCannonLeft_SKETCH(Clone)"},
                                                         {"FactorySaw", "FactoryBlade_SKETCH(Clone)"},
                                                         {"HiveCannonDown", "HiveCannonDown_SKETCH(Clone)"},
                                                         {"JungleRiskyLift", "JunglePlatform_SKETCH(Clone)"},
                                                         {"EpilogueSaw", "Blade"},
                                                         {"EpilogueVent", "EpilogueVent(Clone)"}};
    for (const auto& [name, inSketch] : cases) {
        const Ref<SceneObject> trap = Put(name);
        SetSketch(false);
        const Ref<ReplacePrefab> inked = FindFirst<ReplacePrefab>();
        SetSketch(true);
        SetSketch(false);
        // After a turn to pencil and back, the very same object must be out again, not a new copy,
        // and its twin must not be found.
        EXPECT_EQ(FindAll<ReplacePrefab>(), std::vector{inked}) << name;
        SetSketch(true);
        EXPECT_EQ(TakeTraps(), inSketch);
        // TakeTraps removes only what can be swapped. Whatever remains of the object put here must
        // go before the next case.
        DestroyNow(trap);
    }
}

TEST_F(TrapTwinsTest, PlatformsThatComeDownAStreamInASketchAreNeverSeenInInk) {
    SetSketch(true);
    Put("JungleStream");
    // Collects the distinct platforms met in 600 frames. More than three shows that platforms sent
    // down later were checked too, and not just the first ones.
    std::set<const SceneObject*> seen;
    for (int frame = 0; frame < 600; ++frame, game.Frames(1))
        for (const Ref<MovingPlatform>& platform : FindAll<MovingPlatform>()) {
            seen.insert(&platform->Object());
            ASSERT_TRUE(platform->GetComponent<ReplacePrefab>()->isSketchVariantInUse) << frame;
        }
    EXPECT_GT(seen.size(), 3u);
}

TEST_F(TrapTwinsTest, InTheDarkACannonShootsSlowerShotsTheSameWay) {
    CurrentRoom()->isDarkLevel = true;
    Put("FactoryCannonRight");
    game.Frames(3);
    ASSERT_EQ(FindAll<FireCannon_01>().size(), 1u);
    EXPECT_EQ(FindFirst<FireCannon_01>()->ammoSpeed, 6);
    EXPECT_EQ(FindFirst<FireCannon_01>()->direction, Direction::Right);
}

TEST_F(TrapTwinsTest, TheRoomsRollTurnsAnEyeIntoOneHornAlsoInASketch) {
    // Both rules are set before the trap is put, so it has to pass through both exchanges: from
    // eye to horn, and from ink to pencil.
    CurrentRoom()->replaceLaserTraps = true;
    SetSketch(true);
    Put("HiveCeilingTrap");
    game.Frames(5);
    EXPECT_EQ(TakeTraps(), "HiveCeilingVent_SKETCH(Clone)");
}

TEST_F(TrapTwinsTest, AChallengeTakesSawsAwayButNoPlatform) {
    for (const char* name : {"JungleSaw", "EpilogueWheel", "JungleRiskyLift"}) Put(name);
    game.Frames(3);
    FindFirst<LevelSettings>()->ForceDisableSaws();
    // The match with one name shows both that the two saws are gone and that the lift's platform
    // is still there.
    EXPECT_EQ(TakeTraps(), "JunglePlatform(Clone)");
}

TEST_F(TrapTwinsTest, AnEnemyCanBeSwappedForItsTwin) {
    const Ref<SceneObject> inked = Put("W01_Skeleton_01");
    game.Frames(2);
    CurrentRoom()->ReplaceSketchEnemies();
    game.Frames(2);
    // The enemy put here must be gone, and not just hidden, once his twin is out.
    EXPECT_FALSE(inked);
    EXPECT_TRUE(FindObject("W01_Skeleton_01_SKETCH(Clone)"));
}
}
