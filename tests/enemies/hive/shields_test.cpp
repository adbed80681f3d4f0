/*
 * Checks shields that depend on something else: mites circling the bearer, a drone that powers
 * aliens near it, or a plain shield that filters shots. The tests read the bearer's isInvulnerable
 * flag for the protection itself and look at the shield object or the connecting line for what is
 * shown. Most of them kill whatever powers the shield and then check what the bearer is left with.
 * The hero can't be hurt here, so aliens may act freely while game time runs.
 */
#include "../machines/machine_test.h"
#include "combat/projectiles/ammo.h"
#include "common/parts/render_line_to_point.h"
#include "enemies/orbits/circular_movement.h"
#include "enemies/parts/dependent_on_objects_enemy_shield.h"
#include "enemies/parts/shield.h"

namespace {
class ShieldTest : public MachineTest {
protected:
    using Dependent = DependentOnObjectsEnemyShield;

    // The base class has to go first, since the hero is used right after it.
    void SetUp() override {
        MachineTest::SetUp();
        hero->isInvulnerable = true;
    }
    // Returns the shield component. With no mites asked for, the level adds no shield of its own,
    // so a drone placed by the test can be what protects the alien.
    Ref<Dependent> PutAlien(float ahead, int mites = 0) {
        const auto shield = Put<Dependent>("W03_Alien_01", {ahead, 0});
        if (mites) World::FindInstance()->currentLevel->CreateShieldOnEnemy(Damage(shield), mites);
        return shield;
    }
};

TEST_F(ShieldTest, ItHoldsUntilItsLastMiteIsDead) {
    const auto shield = PutAlien(10, 3);
    game.Seconds(0.5f);
    // A copy, so the loop below can go on through all three mites whatever happens to the shield's
    // own list as they die.
    const auto mites = shield->activeObjectsGeneratingShield;
    ASSERT_EQ(mites.size(), 3u);
    const auto movement = mites[1]->GetComponent<CircularMovement>();
    // Three mites are spread evenly over the circle, 360 / 3 = 120 degrees apart, and this is the
    // second.
    EXPECT_EQ(movement->startAngle, 120);
    Hit(mites[0]->GetComponent<CircularMovement>(), 1);
    // A hit on one mite halts another as well: they stop together and must move again within 0.6
    // seconds.
    EXPECT_EQ(movement->moveSpeed, 0);
    game.Seconds(0.6f);
    EXPECT_GT(movement->moveSpeed, 0);

    Hit(mites[0]->GetComponent<CircularMovement>(), 1);
    // Switching the object off in the middle of the halt can cut short whatever would have ended
    // it. The mites must still get going again.
    shield->Object().SetActive(false); // as when the heroes leave the room
    shield->Object().SetActive(true);
    EXPECT_TRUE(game.Until([&] { return movement->moveSpeed > 0; }, 0.6f));
    for (const auto& mite : mites) {
        // Gives the previous death time to take effect. The checks then show that the shield holds
        // with three, two and one mite left.
        game.Frames(2);
        EXPECT_TRUE(Damage(shield)->isInvulnerable && !Damage(shield)->canPlayerStomp);
        EXPECT_TRUE(shield->shieldObject->FindChild("Bubble")->IsActive());
        Hit(mite->GetComponent<CircularMovement>(), 1000);
    }
    game.Frames(1);
    EXPECT_TRUE(!Damage(shield)->isInvulnerable && Damage(shield)->canPlayerStomp);
    // Protection ends within a frame of the last death, while the visible shield may take up to
    // half a second to go.
    EXPECT_TRUE(game.Until([&] { return !shield->shieldObject->IsActive(); }, 0.5f));
}

TEST_F(ShieldTest, AWardenPowersTheTwoNearest) {
    const auto warden = PutAhead("W03_ShieldDrone_02", 8);
    // From the drone at 8 the distances are 23, 2 and 7. The farthest alien is created first, so
    // picking by order of creation instead of by distance would fail.
    const auto far = PutAlien(-15), near = PutAlien(10), next = PutAlien(15);
    game.Frames(3);
    EXPECT_TRUE(Damage(near)->isInvulnerable && Damage(next)->isInvulnerable);
    EXPECT_FALSE(Damage(far)->isInvulnerable);
    EXPECT_EQ(FindAll<RenderLineToPoint>().size(), 2u);
    Hit(warden, 1000);
    game.Seconds(0.6f);
    EXPECT_FALSE(Damage(near)->isInvulnerable || Damage(next)->isInvulnerable);
    EXPECT_TRUE(FindAll<RenderLineToPoint>().empty());
}

TEST_F(ShieldTest, ItsLineLeadsToWhateverPowersItNow) {
    const auto first = PutAhead("W03_ShieldDrone_02", 5), second = PutAhead("W03_ShieldDrone_02", 15);
    const auto bearer = PutAlien(10);
    const auto line = [] { return FindFirst<RenderLineToPoint>(); };
    game.Frames(3);
    ASSERT_TRUE(line() && line()->targetTransform);
    // Both drones are 5 from the bearer, so either may have been chosen. The test reads the line
    // to learn which, and kills that one.
    const bool isToFirst = line()->targetTransform == Ref<SceneObject>(first->Object());
    Hit(isToFirst ? first : second, 1000);
    game.Seconds(0.6f);
    EXPECT_TRUE(Damage(bearer)->isInvulnerable);
    // The line is looked up afresh, as it may be a new object by now.
    ASSERT_TRUE(line());
    EXPECT_EQ(line()->targetTransform, Ref<SceneObject>((isToFirst ? second : first)->Object()));
}

TEST_F(ShieldTest, ShotsAreBlockedWeakenedOrLetThrough) {
    // Every shot starts with a damage of 15. What is left of it tells blocked, weakened and
    // untouched shots apart, and bearerLoses is what gets through to the enemy behind the shield.
    struct Case {
        const char* shot;
        bool pierces, superPierces, stopsEnemies;
        DamageSource bearer;
        int damageLeft, bearerLoses; // no damage is left of a blocked shot
    };
    using enum DamageSource;
    // A piercing shot keeps half, 15 / 2 = 7 in whole numbers, and super piercing keeps all 15.
    // For SkeletonElite the shot is blocked, yet 6 reach the bearer. An enemy's shot passes unless
    // the shield is set to stop enemies too.
    for (const Case& c : {Case{"HeroBullet", false, false, false, W03Alien01, 0, 0},
                          {"HeroBullet", true, false, false, W03Alien01, 7, 0},
                          {"HeroBullet", true, true, false, W03Alien01, 15, 0},
                          {"HeroBullet", false, false, false, SkeletonElite, 0, 6},
                          {"BileGlob", false, false, false, W03Alien01, 15, 0},
                          {"BileGlob", false, false, true, W03Alien01, 0, 0}}) {
        SCOPED_TRACE(Join(c.shot, " ", c.damageLeft, " ", c.bearerLoses));
        const auto bearer = PutEnemy(15);
        bearer->damageInfo.source = c.bearer;
        const auto shield = SceneObject::Make("Shield", bearer->Object())->AddComponent<Shield>();
        shield->mrScrivoShield = c.stopsEnemies;
        game.Frames(2);
        const int health = bearer->Health;
        // Written in every round, so that the super piercing case doesn't carry over into the
        // next.
        Item(Modifier::SuperPiercingBullets) = c.superPierces;
        const auto shot = game.Put<Ammo>(c.shot, Vec2(hero->Position()) + Vec2{-9, 3});
        if (shot->IsHeros()) shot->sourcePlayer = hero;
        shot->hitDamage = 15;
        shot->isPiercing = c.pierces;
        // Called directly instead of flying the shot into the shield. The outcome can be read on
        // the next line, without any frames in between.
        shield->TriggerEntered(shot->GetComponent<Collider>());
        // A blocked shot is told by its being destroyed, since its damage number need not have
        // been reset.
        EXPECT_EQ(shot->isBeingDestroyed ? 0 : shot->hitDamage, c.damageLeft);
        EXPECT_EQ(health - bearer->Health, c.bearerLoses);
    }
}

TEST_F(ShieldTest, ASketchMonsterTurnsRealWhenItsShieldIsGone) {
    game.Put("UninkedSpitter", Vec2(hero->Position()) + Vec2{10, 0});
    const auto shield = game.The<Dependent>();
    const auto monster = Damage(shield);
    // A reference, so the entry can be seen changing when the level swaps the monster for the real
    // alien.
    auto& toBeat = World::FindInstance()->currentLevel->enemiesOnLevel;
    toBeat = {monster};
    game.Seconds(1);
    ASSERT_TRUE(monster && monster->isInvulnerable);
    // Set before the kill, because the point is that the mark passes from the monster to its
    // replacement.
    monster->isNinjaContractTarget = true;
    Hit(shield->activeObjectsGeneratingShield.at(0)->GetComponent<CircularMovement>(), 1000);
    ASSERT_TRUE(game.Until([&] { return !monster; }, 1));
    game.Frames(2);
    const auto real = toBeat.at(0);
    ASSERT_TRUE(real) << "the room waits for it in place of the monster";
    EXPECT_EQ(real->Name(), "W03_Alien_01(Clone)");
    EXPECT_EQ(real->eliteHealthModifier, 1);
    EXPECT_FALSE(real->isInvulnerable);
    EXPECT_TRUE(real->isNinjaContractTarget) << "a contract could not be fulfilled any more";
}

TEST_F(ShieldTest, AnAlienOutOfATeleportKeepsItsShield) {
    const auto shield = PutAlien(8, 1);
    World::FindInstance()->currentLevel->CreateTeleport(Damage(shield), false);
    // The alien is switched off while the teleport is under way, and its one mite must still
    // shield it once it is back.
    EXPECT_FALSE(shield->Object().IsActive());
    ASSERT_TRUE(game.Until([&] { return shield->Object().IsActive(); }, 3));
    game.Seconds(1.5f);
    EXPECT_TRUE(Damage(shield)->isInvulnerable);
    EXPECT_FALSE(FindObject("W03_Teleport(Clone)"));
}
}
