/*
 * Follows the hero's first gun from the button to the hit, along with its reload, the reuse of its
 * shots and the items that change them. Some tests hold "Fire1" and let the weapon controller aim
 * and fire; others call Shoot(), which switches that controller off and drives the Firearm
 * directly. After Shoot() the controller stays off, so the two ways are not mixed within a test.
 * SetUp clears the item modifiers, so that a test starts without their effects.
 */
#include "combat/firearm.h"

#include "combat/damageable_object_enemy.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/ammo.h"
#include "engine/input/input.h"
#include "engine/input/scripted_input.h"
#include "fight_test.h"
#include "hero/crosshair.h"
#include "npcs/inventory.h"
#include "npcs/item_info.h"

namespace {
class FirearmTest : public FightTest {
protected:
    void SetUp() override {
        FightTest::SetUp();
        hero->inventory->modifiers.assign(Index(Modifier::NumModifiers), 0);
        gun = hero->playerWeaponController->firearms.at(0);
        ASSERT_TRUE(gun->ammo);
    }
    // One shot that nobody has to aim.
    Ref<Ammo> Shoot(Vec2 direction = {1, 0}) {
        // The controller would otherwise go on aiming the gun and could undo the muzzle position
        // and direction set here.
        hero->playerWeaponController->SetEnabled(false);
        gun->firePoint->SetPosition(hero->Position() + Vec3(1, 1.5f));
        gun->shootingDirection = direction;
        gun->shoot = true;
        // No waiting time is left, so the shot falls into the single frame that follows, and the
        // list then holds just this one.
        gun->timeToFire = 0;
        game.Frames(1);
        EXPECT_EQ(gun->projectilesList.size(), 1u);
        return gun->projectilesList.at(0)->GetComponent<Ammo>();
    }

    Ref<Firearm> gun;
};

TEST_F(FirearmTest, TheHeroShootsWhatIsAimedAtAndFillsTheGunAgain) {
    Ref<DamageableObjectEnemy> enemy = PutEnemy(6);
    Hands::MoveMouse({1100, 250});
    game.Frames(2);
    game.Hold("Fire1");
    game.Frames(1);
    EXPECT_EQ(gun->actualClipSize, 6); // the arm comes up first
    game.Seconds(0.3f);
    EXPECT_LT(enemy->Health, 1000);
    // Holding the button empties the clip of 6, and the reload begins without a further key.
    EXPECT_TRUE(game.Until([&] { return gun->isReloading; }, 2));
    game.Release("Fire1");
    EXPECT_EQ(gun->actualClipSize, 0);
    // At 0.15 s a round, six rounds take 0.9 s: not yet done after 0.5 s, done after 1.1 s.
    game.Seconds(0.5f);
    EXPECT_TRUE(gun->isReloading); // six times the time of one shot
    game.Seconds(0.6f);
    EXPECT_EQ(gun->actualClipSize, 6);
}

TEST_F(FirearmTest, ItKeepsItsRateThroughLongFrames) {
    gun->fireRate = 10;
    // A clip this large keeps reloads out of the count. Ten a second for 2 s makes 20, with one
    // shot of tolerance for the start.
    gun->gunClipSize = gun->actualClipSize = 1000;
    game.Hold("Fire1");
    game.Seconds(2);
    EXPECT_NEAR(1000 - gun->actualClipSize, 20, 1);
}

TEST_F(FirearmTest, ASingleShotNeedsAPressOfItsOwn) {
    gun->rapidfire = false;
    game.Hold("Fire1");
    game.Seconds(1);
    EXPECT_EQ(gun->actualClipSize, 5);
    game.Release("Fire1");
    // The gun has to see the button up for a moment, or the second press would look like the first
    // one still held.
    game.Frames(2);
    game.Hold("Fire1");
    game.Seconds(0.5f);
    EXPECT_EQ(gun->actualClipSize, 4);
}

TEST_F(FirearmTest, APiercingShotLosesHalfItsForceAtEachEnemy) {
    gun->isPiercing = true;
    gun->damage = 40;
    // Critical hits are ruled out twice, on the ammo the gun fires and on the shot itself, so that
    // the losses are exactly 40, 20 and 10.
    gun->ammo->canCritical = false;
    Ref<DamageableObjectEnemy> enemies[] = {PutEnemy(4), PutEnemy(6), PutEnemy(8)};
    game.Frames(2);
    Ref<Ammo> shot = Shoot();
    shot->isCritical = false;
    game.Seconds(0.5f);
    EXPECT_EQ(enemies[0]->Health, 960);
    EXPECT_EQ(enemies[1]->Health, 980);
    EXPECT_EQ(enemies[2]->Health, 990);
}

TEST_F(FirearmTest, NothingIsLeftOfTheFlightBefore) {
    Item(Modifier::PiercingBullets) = 1;
    gun->afterEffect = true;
    gun->damage = 77;
    Ref<Ammo> shot = Shoot();
    EXPECT_TRUE(shot->isPiercing);
    shot->DestroyMe();
    // Waking the finished shot stands in for the pool handing it out again. Its damage must be the
    // ammo's own 10 and not the 77 of the last gun, and neither piercing nor its player may
    // remain.
    shot->Object().SetActive(true); // another gun's
    EXPECT_FALSE(shot->isPiercing || shot->isBeingDestroyed);
    EXPECT_EQ(shot->afterEffectCriticalChance, 0);
    EXPECT_EQ(shot->hitDamage, 10);
    EXPECT_TRUE(shot->sourcePlayer == nullptr);
}

TEST_F(FirearmTest, AShotInARoomThatWasLeftFliesOn) {
    Ref<Ammo> shot = Shoot();
    game.Frames(2);
    const Ref<Body> body = shot->GetComponent<Body>();
    const Vec2 before = body->velocity;
    // This flag makes the difference from the test before: switching the object off and on is now
    // a pause, and speed and player have to survive it.
    shot->isLockedOnLevel = true;
    shot->Object().SetActive(false);
    game.Frames(2);
    shot->Object().SetActive(true);
    EXPECT_GT(before.x, 60);
    EXPECT_EQ(body->velocity, before);
    EXPECT_TRUE(shot->sourcePlayer == hero);
}

TEST_F(FirearmTest, ARicochetLeavesTheWallAsItCame) {
    ItemInfo::Property bounces;
    bounces.modifier = Modifier::RichochetBullets;
    bounces.modifierValue = 3;
    // The bounces are a property of the gun here, so the inventory must add up its modifiers again
    // before the shot is fired.
    gun->GetComponent<ItemInfo>()->properties = {bounces};
    hero->inventory->RecalculateModifiers();
    // It goes down at 45 degrees, so off a level floor it should rise at 45 degrees: the same
    // speed, the opposite angle.
    Ref<Ammo> shot = Shoot({1, -1});
    const Ref<Body> body = shot->GetComponent<Body>();
    const Vec2 before = body->velocity;
    ASSERT_TRUE(game.Until([&] { return shot->numCollisions > 0; }, 2));
    EXPECT_NEAR(body->velocity.Length(), before.Length(), 0.1f);
    EXPECT_NEAR(body->velocity.Angle(), -before.Angle(), 6);                // rock is never quite level
    EXPECT_TRUE(game.Until([&] { return !shot->Object().IsActive(); }, 3)); // after the third wall
}

TEST_F(FirearmTest, AnEnemysShotHurtsTheHeroAndAHeroCanShootItDown) {
    auto shootAtHero = [&](bool isDestroyable) {
        Ref<SceneObject> object = SceneObject::Make("Shot");
        // Inactive until layer, body and source are set, so that the shot does not wake half made.
        // The speed comes after the waking.
        object->SetActive(false);
        object->tag = "EnemyAmmo";
        object->layer = Layers::Find("EnemyAmmo");
        object->SetPosition(hero->Position() + Vec3(7, 1.5f));
        object->AddComponent<CircleCollider>()->isTrigger = true;
        Ref<Body> body = object->AddComponent<Body>();
        body->isSwept = true;
        body->gravityScale = 0;
        Ref<Ammo> shot = object->AddComponent<Ammo>();
        shot->damageInfo.source = DamageSource::Skeleton01;
        shot->isDestroyable = isDestroyable;
        object->SetActive(true);
        body->velocity = {-20, 0};
        return shot;
    };
    const int health = hero->playerData.Health;
    // Both shots fly at a height of 1.5 and meet on the way. The second enemy shot gets no answer;
    // at 20 units a second it covers the 7 units in 0.35 s, well within the wait.
    Ref<Ammo> shot = shootAtHero(true);
    Shoot();
    game.Seconds(0.5f);
    EXPECT_TRUE(shot == nullptr);
    EXPECT_EQ(hero->playerData.Health, health);
    shot = shootAtHero(false);
    game.Seconds(0.5f);
    EXPECT_TRUE(shot == nullptr);
    EXPECT_LT(hero->playerData.Health, health);
}

TEST_F(FirearmTest, ItemsChangeWhatAShotDoes) {
    struct Case {
        const char* what;
        Modifier item;
        float value;
        std::function<bool(DamageableObjectEnemy&)> holds;
    };
    // A plain shot takes 18, so 100 percent more takes at least 36.
    const Case cases[] = {
        {"a potion always burns", Modifier::IgnitePotion, 1, [](auto& enemy) { return enemy.isBurning; }},
        {"a potion always freezes", Modifier::FreezingPotion, 1, [](auto& enemy) { return enemy.isFrozen; }},
        {"near hits are critical", Modifier::CriticalOverDistance, 50,
         [](auto& enemy) { return enemy.lastDamageInfo.isCritical; }},
        {"more damage", Modifier::BulletDamage, 100, [](auto& enemy) { return enemy.Health <= 1000 - 36; }},
    };
    for (const Case& one : cases) {
        Ref<DamageableObjectEnemy> enemy = PutEnemy(5);
        game.Frames(2);
        // Checked before the item is set, to show that the effect is not there anyway.
        EXPECT_FALSE(one.holds(*enemy)) << one.what;
        Item(one.item) = one.value;
        Shoot();
        game.Seconds(0.3f);
        EXPECT_TRUE(one.holds(*enemy)) << one.what;
        // Without this, the effects would add up from case to case and the check before the shot
        // could fail.
        Item(one.item) = 0;
        Destroy(enemy->Object());
        game.Frames(2);
    }
}

TEST_F(FirearmTest, WhoeverIsNearerThanTheMuzzleIsHit) {
    // The enemy stands so close that the muzzle may already be past him; the shot has to hurt him
    // all the same.
    Ref<DamageableObjectEnemy> enemy = PutEnemy(0.7f);
    Hands::MoveMouse({1100, 215});
    game.Frames(2);
    game.Hold("Fire1");
    game.Seconds(0.2f);
    EXPECT_LT(enemy->Health, 1000);
}

TEST_F(FirearmTest, AChargeGunShootsWhatItHasWhenItIsLetGo) {
    gun->weaponType = WeaponType::ChargeGun;
    gun->alternativeChargedAmmo = gun->ammo;
    gun->alternativeDamage = 90;
    gun->alternativeSpeed = 20;
    // Full charge takes 0.5 s, so 0.3 s gives the ordinary 18 and 0.6 s the alternative 90.
    gun->accelerationTime = gun->actualAccelerationTime = 0.5f;
    struct {
        float held;
        int damage;
    } cases[] = {{0.3f, 18}, {0.6f, 90}};
    for (const auto& c : cases) {
        const int clip = gun->actualClipSize;
        game.Hold("Fire1");
        game.Seconds(c.held);
        game.Release("Fire1");
        game.Frames(3);
        ASSERT_FALSE(gun->projectilesList.empty());
        EXPECT_EQ(gun->projectilesList[0]->GetComponent<Ammo>()->hitDamage, c.damage);
        EXPECT_GE(clip - gun->actualClipSize, 1);
        // A pause before the next case, so that the last shot does not hold up the new charge.
        game.Seconds(0.5f);
    }
}

TEST_F(FirearmTest, TheOtherGunComesIntoTheSameHand) {
    PlayerWeaponController& hands = *hero->playerWeaponController;
    Ref<Firearm> other = Instantiate(gun);
    hands.firearmsInBackpack = {other};
    other->slot = 2;
    // Remembered before the swap, because the other gun must end up under this same parent.
    const Ref<SceneObject> hand = gun->Object().Parent();
    hands.SwapWeapon();
    EXPECT_TRUE(hands.firearms.at(0) == other && hands.firearmsInBackpack.at(0) == gun);
    EXPECT_TRUE(other->Object().Parent() == hand && other->Object().IsActive());
    EXPECT_FALSE(gun->Object().IsActive());
    EXPECT_EQ(hands.chosenSlot, 2);
    // A second swap has to restore the first state, which shows that the gun put away is still
    // usable.
    hands.SwapWeapon();
    EXPECT_TRUE(hands.firearms.at(0) == gun && gun->Object().IsActive());
}

TEST_F(FirearmTest, ADashBurnsWithTheRightItem) {
    // The run without the item shows that the dash alone sets nobody on fire.
    for (const bool hasItem : {false, true}) {
        Item(Modifier::FireDash) = hasItem ? 100 : 0;
        Ref<DamageableObjectEnemy> enemy = PutEnemy(2.5f);
        game.Frames(2);
        game.Hold("Dash");
        game.Seconds(0.3f);
        game.Release("Dash");
        EXPECT_EQ(enemy->isBurning, hasItem);
        game.Seconds(0.5f);
    }
}

TEST_F(FirearmTest, AMissCostsHealthWithACurse) {
    Item(Modifier::ReduceHpWhenMiss) = 3;
    const int before = hero->playerData.Health;
    // Straight up, where no enemy is. The second that follows gives the shot time to end, since it
    // counts as a miss only then.
    Shoot({0, 1});
    game.Seconds(1);
    EXPECT_EQ(hero->playerData.Health, before - 3);
}

TEST_F(FirearmTest, ADummyFallsApartAndStandsUpAgain) {
    Ref<DamageableObjectEnemy> dummy = PutAhead("PracticeDummy", 6);
    game.Frames(2);
    // The dummy stays in the scene when it dies, so the reference can still be used while the test
    // waits for it to stand up with its full health.
    dummy->Hit(1000, {1, 0}, {}, dummy->Position(), hero, 1);
    EXPECT_TRUE(dummy->isDead);
    EXPECT_TRUE(game.Until([&] { return !dummy->isDead; }, 3));
    EXPECT_EQ(dummy->Health, dummy->initialHealth);
}
}
