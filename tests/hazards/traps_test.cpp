/*
 * Checks that traps and cannons hurt a hero at the right time, and that their shots, beams and
 * puddles behave as set. Each test puts a trap at an offset from the hero's feet and either waits
 * for him to lose health or reads the trap's own state. Shots outlive the trap that fired them, so
 * tests with several cases remove them between cases.
 */
#include "combat/projectiles/ammo.h"
#include "expected_errors.h"
#include "fight_test.h"
#include "hazards/traps/fire_cannon_01.h"
#include "hazards/traps/w03_beam_trap.h"
#include "ui/widgets/portrait.h"

namespace {
class TrapsTest : public FightTest {
protected:
    Ref<SceneObject> Put(std::string_view name, Vec2 fromFeet) {
        return game.Put(name, Vec2(hero->Position()) + fromFeet);
    }
    // Starts from full health and without invulnerability, so an earlier hit can neither count nor
    // shield him. It returns as soon as he loses health, or false when the time is up.
    bool IsHurtWithin(float seconds) {
        const int health = hero->playerData.Health = hero->playerData.MaxHealth;
        hero->invulnerabilityTime = 0;
        return game.Until([&] { return hero->playerData.Health < health; }, seconds);
    }
};

TEST_F(TrapsTest, EachHurtsAHeroWhoStandsStillButNotAtOnceAndAgainAfterAReturn) {
    // The offsets put each trap where its attack reaches a hero who stands still: under his feet,
    // beside him, or as much as eight units above him.
    const struct {
        const char* name;
        Vec2 place;
    } cases[] = {{"JungleVent", {}},
                 {"JungleFloorTrap", {}},
                 {"FactoryTesla", {1.5f, 0}},
                 {"FactoryFloorTrap", {2, 0}},
                 {"FactoryAcidMine", {2, 0}},
                 {"HiveFloorTrap", {}},
                 {"HiveVent", {}},
                 {"EpilogueFloorTrap", {}},
                 {"EpilogueCeilingTrap", {0, 8}},
                 {"EpilogueCannonDown", {0, 5}},
                 {"HiveCannonDown", {0, 8}}};
    // Otherwise the room could exchange a trap for another kind, and the case would test the wrong
    // one.
    World::FindInstance()->currentLevel->replaceLaserTraps = false;
    const Vec3 home = hero->Position();
    for (const auto& c : cases) {
        game.Seconds(0.6f); // until the last blast has stopped pushing
        Stand(home);
        const Ref<SceneObject> trap = Put(c.name, c.place);
        // A hero needs time to step away, so nothing may hurt him in the first 0.3 seconds. After
        // that he must be hit within 6.
        EXPECT_FALSE(IsHurtWithin(0.3f)) << c.name;
        EXPECT_TRUE(IsHurtWithin(6)) << c.name;

        trap->SetActive(false); // in the middle of its attack
        // Twelve units away he must stay unhurt for 2.2 seconds, so an attack that was cut off may
        // not go on and reach him.
        Stand(home + Vec3(-12, 0));
        trap->SetActive(true);
        EXPECT_FALSE(IsHurtWithin(2.2f)) << c.name << " reaches a hero who has left";
        Stand(home);
        EXPECT_TRUE(IsHurtWithin(6)) << c.name << " after the return";
        Destroy(trap);
        World::FindInstance()->currentLevel->RemoveAmmo();
    }
}

TEST_F(TrapsTest, EachCanBeNamedOnTheGameOverPage) {
    using enum DamageSource;
    // A list kept by hand: a new source of damage from a trap is checked only once it has been
    // added here.
    for (DamageSource source : {FireTrap,
                                FireTrap02,
                                Saw02,
                                W02FireTrap,
                                W02AcidTrap,
                                W02ExplosiveBarrel,
                                W02ExplosiveBarrelAcid,
                                W02AcidPool,
                                W02FirePool,
                                W02Tesla,
                                W02LandMine,
                                W02LandAcidMine,
                                W02LandFireMine,
                                W03Laser,
                                W03Laser02,
                                W03BeamTrap,
                                W03BeamTrap02,
                                W04FireTrap,
                                W04HiddenSpikes,
                                W04CircleSpikes,
                                W04IceTrap})
        EXPECT_TRUE(Portrait::Find(source, 1)) << int(source);
}

TEST_F(TrapsTest, ACannonOpensWithItsLineFilledAndKeepsItsPhase) {
    // A shot crosses 25 units in 2.5 seconds at speed 10, and in 1.25 at speed 20. Shots 1.5
    // seconds apart then leave two in the air, and shots 0.5 seconds apart leave three. So danger
    // raises the number of shots under way.
    const struct {
        float danger, delay, firstAttack;
        size_t underWay; // on 25 units
    } cases[] = {{1, 0, 1.5f, 2}, {1, 1.8f, 1.7f, 1}, {2, 0, 0.5f, 3}};
    const Vec2 muzzle = Vec2(hero->Position()) + Vec2(-12, 6);
    PutBlock(muzzle + Vec2(26.5f, 0), {1, 4});
    for (const auto& c : cases) {
        GameMaster::EnemiesGlobalDangerFactor = c.danger;
        const auto cannon = game.Put<FireCannon_01>("JungleCannonRight", muzzle);
        // Speed and delay are set before the first frame, in which the cannon fills its line.
        cannon->ammoSpeed = 10;
        cannon->delayTime = c.delay;
        game.Frames(1);
        EXPECT_NEAR(cannon->currentTime, c.firstAttack, 0.05f);
        const auto shots = FindAll<Ammo>();
        ASSERT_EQ(shots.size(), c.underWay);
        // The danger factor multiplies the speed: at 2 a shot set to 10 flies at 20.
        EXPECT_EQ(shots[0]->GetComponent<Body>()->velocity, Vec2(10 * c.danger, 0));
        EXPECT_EQ(shots[0]->damageInfo.source, DamageSource::FireTrap02);
        DestroyNow(cannon->Object());
        World::FindInstance()->currentLevel->RemoveAmmo();
    }
}

TEST_F(TrapsTest, ACannonWithoutAPauseIsRefused) {
    ExpectedErrors errors{"can't shoot"};
    // A pause of 0 must be reported as an error and lead to no shot at all. The expected message
    // is announced before the cannon is put.
    game.Put<FireCannon_01>("JungleCannonDown", Vec2(hero->Position()) + Vec2(5, 8))->pauseTime = 0;
    game.Frames(2);
    EXPECT_TRUE(FindAll<Ammo>().empty());
}

TEST_F(TrapsTest, ALongerBeamEndsAtTheWallAndHasMoreBalls) {
    const Vec2 socket = Vec2(hero->Position()) + Vec2(-12, 6);
    // The block is one unit wide with its centre at 25, so its near face is at 24.5, where the
    // beam has to end.
    PutBlock(socket + Vec2(25, 0), {1, 4});
    const auto beam = game.Put<W03BeamTrap>("HiveCannonRight", socket);
    game.Frames(1);
    beam->Object().SetActive(false); // the room goes to sleep before the beam is measured
    beam->Object().SetActive(true);
    game.Frames(4);
    EXPECT_NEAR(beam->endPointTransform->Position().x, socket.x + 24.5f, 0.05f);
    EXPECT_EQ(beam->beamBalls.size(), 2u);
}

// The near puddle is used up by the one hit it deals. The far one touches nobody: it must still be
// there after 2.5 seconds and be gone within another 1.5.
TEST_F(TrapsTest, APuddleHurtsOnceOrDriesUp) {
    const Ref<SceneObject> near = Put("PoisonPuddle", {0, 0.2f}), far = Put("PoisonPuddle", {8, 0.2f});
    EXPECT_TRUE(IsHurtWithin(0.3f));
    EXPECT_FALSE(near->IsActive());
    game.Seconds(2.5f);
    EXPECT_TRUE(far->IsActive());
    EXPECT_TRUE(game.Until([&] { return !far->IsActive(); }, 1.5f));
}
}
