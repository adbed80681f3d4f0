/*
 * Checks the practice targets and the ways in which they and the hero hurt each other: walkers,
 * breakable walls, dummies, contact damage and a particle spray. Targets are placed by distance
 * ahead of the hero, and a negative distance puts them behind. Some tests play through held
 * buttons and the mouse, others call Hit, Stun or SetIsFrozen directly. Most wait with game.Until
 * for a change in health or position, so the time given is a limit rather than a fixed delay.
 */
#include "combat/combo_system.h"
#include "combat/damage/deal_damage_on_contact.h"
#include "engine/input/scripted_input.h"
#include "engine/physics/particle_touch.h"
#include "fight_test.h"
#include "hazards/collectible.h"

namespace {
class TargetsTest : public FightTest {
protected:
    int Health() const { return hero->playerData.Health; }
    Ref<DamageableObjectEnemy> Put(std::string_view name, float ahead) {
        const Ref<DamageableObjectEnemy> target = PutAhead(name, ahead);
        // Lets the target start before a test reads its position or health.
        game.Frames(2);
        return target;
    }
};

TEST_F(TargetsTest, AWalkerTurnsAtAWallAndAtAnEdge) {
    const float x = hero->Position().x;
    Put("BreakableWall", 8);
    const Ref<DamageableObjectEnemy> below = Put("PracticeWalker", 4), above = PutAhead("PracticeWalker", 8);
    // Raised before its first frame, to a place over the wall. Keeping its height shows that it
    // turns at the edges instead of walking off.
    above->SetPosition(above->Position() + Vec3(0, 6));
    float farthest = 0;
    // The comma makes the condition false each time, so this runs the full 1.5 seconds and notes
    // the farthest point on the way.
    game.Until([&] { return farthest = std::max(farthest, below->Position().x - x), false; }, 1.5f);
    EXPECT_NEAR(farthest, 5.8f, 0.2f);
    // Being short of its starting point shows that it walked back and didn't just stop at the
    // wall.
    EXPECT_LT(below->Position().x - x, 4);
    EXPECT_NEAR(above->Position().y, Feet() + 6, 0.2f);
}

TEST_F(TargetsTest, AWalkerBitesUnlessItIsFrozenOrStunned) {
    const int full = Health();
    const Ref<DamageableObjectEnemy> frozen = Put("PracticeWalker", 3), stunned = Put("PracticeWalker", 5);
    frozen->SetIsFrozen(true, 5);
    stunned->Stun(true, 5);
    const float place = stunned->Position().x;
    game.Hold("Horizontal");
    game.Seconds(0.8f);
    game.Release("Horizontal");
    // The hero has walked through both walkers, so the unchanged health below isn't for want of
    // contact.
    EXPECT_GT(hero->Position().x, place + 1);
    EXPECT_NEAR(stunned->Position().x, place, 0.01f);
    EXPECT_EQ(Health(), full);
    // The frozen one has over 4 of its 5 seconds left, longer than this wait, so the bite must
    // come from the one just released.
    stunned->Stun(false, 0);
    EXPECT_TRUE(game.Until([&] { return Health() < full; }, 3));
}

TEST_F(TargetsTest, AStompKillsAWalkerForInkAndComboWithoutABite) {
    const int full = Health();
    const Ref<DamageableObjectEnemy> walker = Put("PracticeWalker", 6);
    Fall(walker->Position() + Vec3(0.5f, 9));
    game.Hold("Vertical", -1);
    // Stops at the first frame in which the walker is dead, while it can still be asked.
    ASSERT_TRUE(game.Until([&] { return walker->isDead; }, 1));
    game.Release("Vertical");
    EXPECT_EQ(hero->comboSystem->actualCombo, 1);
    game.Seconds(0.2f);
    EXPECT_TRUE(FindFirst<Collectible>());
    EXPECT_EQ(Health(), full);
}

TEST_F(TargetsTest, AWallStopsTheHeroAndShotsUntilItIsShotDown) {
    const Ref<DamageableObjectEnemy> wall = Put("BreakableWall", 4), behind = Put("PracticeDummy", 9);
    const float x = wall->Position().x;
    const Ref<SceneObject> first = wall->Object().FindChild("cracks-1"), last = wall->Object().FindChild("cracks-3");
    // Held to the end of the test, so the hero walks on by himself once the wall is gone.
    game.Hold("Horizontal");
    game.Seconds(1);
    EXPECT_LT(hero->Position().x, x - 1);
    EXPECT_FALSE(first->IsActive());
    Hands::MoveMouse({1270, 480});
    game.Hold("Fire1");
    ASSERT_TRUE(game.Until([&] { return wall->Health < wall->initialHealth; }, 3));
    EXPECT_TRUE(first->IsActive() && !last->IsActive());
    ASSERT_TRUE(game.Until([&] { return !wall; }, 8));
    // Read as soon as the wall is gone: no shot has passed through it to the dummy behind.
    EXPECT_EQ(behind->Health, behind->initialHealth);
    EXPECT_TRUE(game.Until([&] { return hero->Position().x > x + 1; }, 2));
}

TEST_F(TargetsTest, AStrikeHurtsAWallAndThrowsAWalkerBack) {
    const Ref<DamageableObjectEnemy> wall = Put("BreakableWall", 2.5f);
    game.Press("Melee");
    EXPECT_TRUE(game.Until([&] { return wall->Health < wall->initialHealth; }, 1));
    // Cleared away so that it doesn't stand between the hero and the walker.
    Destroy(wall->Object());

    const Ref<DamageableObjectEnemy> walker = Put("PracticeWalker", 8);
    // Stunned so that its own steps don't add to the distance measured.
    walker->Stun(true, 5);
    const float before = walker->Position().x;
    walker->Hit(1, {1, 0}, {.weaponType = WeaponType::Melee}, {}, hero, 1);
    game.Frames(2);
    EXPECT_GT(walker->Position().x - before, 0.5f); // farther than a shot does
}

TEST_F(TargetsTest, AWallDoesntShieldItselfFromABlast) {
    const Ref<DamageableObjectEnemy> wall = Put("BreakableWall", 12);
    // Goes off beside the wall, in reach of it. The wall must not count as cover for itself.
    game.Put("ExplosionPrefab", Vec2(wall->Position()) + Vec2(-2.5f, 4));
    game.Frames(3);
    EXPECT_LT(wall->Health, wall->initialHealth);
}

TEST_F(TargetsTest, ADummyStandsUpAsNewWhateverItFellIn) {
    const Ref<DamageableObjectEnemy> dummy = Put("PracticeDummy", 6);
    // Both last 10 seconds, far beyond the 2.5 played here, so the fall has to end them rather
    // than time.
    dummy->SetIsFrozen(true, 10);
    dummy->Stun(true, 10);
    dummy->Hit(1000, {1, 0}, {}, {}, hero, 1);
    game.Seconds(1);
    EXPECT_TRUE(dummy->animator->IsIn("Lies"));
    EXPECT_FALSE(dummy->Object().FindChild("Ice")->IsActive() || dummy->stunStars);
    game.Seconds(1.5f);
    EXPECT_TRUE(dummy->animator->IsIn("Idle"));
    EXPECT_FALSE(dummy->isDead || dummy->isFrozen || dummy->isStunned);
    EXPECT_EQ(dummy->Health, dummy->initialHealth);
}

TEST_F(TargetsTest, ABladeThatBlocksHurtsOnce) {
    const int full = Health();
    const Ref<DealDamageOnContact> bite = Put("PracticeWalker", -3)->GetComponentInChildren<DealDamageOnContact>();
    bite->blockAfterDamage = true;
    ASSERT_TRUE(game.Until([&] { return Health() < full; }, 2));
    // The flag is set and the collider switched off, so that further contact can't hurt.
    EXPECT_TRUE(bite->hitPlayer);
    EXPECT_FALSE(bite->damageCollider2D->IsEnabled());
}

TEST_F(TargetsTest, ASprayHurtsAtOnceAndThenOnlyNowAndThen) {
    const Ref<SceneObject> nozzle = SceneObject::Make("Nozzle", hero->Object());
    nozzle->SetPosition(hero->Position() + Vec3(-2, 1.5f));
    nozzle->AddComponent<ParticleTouch>();
    nozzle->AddComponent(*ClassInfo::Find("DealDamageOnParticleCollision"));
    GameMaster::EnemiesGlobalDangerFactor = 0.3f; // which makes two seconds of the usual wait
    const auto isHurtWithin = [&](float seconds) {
        // The health is captured afresh at each call, so each wait looks for a new loss and not
        // for the earlier one.
        return game.Until([&, before = Health()] { return Health() < before; }, seconds);
    };
    EXPECT_TRUE(isHurtWithin(0.3f));
    // With a wait of 2 seconds, nothing may come within 1.9 of the first hurt. The next 0.6 reach
    // to about 2.5 and so take in the second one.
    EXPECT_FALSE(isHurtWithin(1.9f));
    EXPECT_TRUE(isHurtWithin(0.6f));
}
}
