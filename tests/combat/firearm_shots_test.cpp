/*
 * Checks how guns lay out, time, strengthen and refill their shots. Enemy guns come from
 * PutEnemysGun(), which wires a bare Firearm to the revolver's bullet, and fire on request through
 * ShootOnce(); the hero's guns come from Take() and are fired with the button, while Make() serves
 * the tests that just ask a gun for its figures. Results are read from projectilesList, the last
 * shot, the clip or the enemies' health. Items are set after Take(), before the shot or reload
 * they should change.
 */
#include "combat/combo_system.h"
#include "combat/gun_test.h"
#include "enemies/shooters/random_direction_shooter.h"
#include "npcs/interactable_item.h"
#include "pooled.h"

namespace {
class GunShotTest : public GunTest {
protected:
    // In mid-air, aimed to the right; its shots leave at 10 units a second.
    Ref<Firearm> PutEnemysGun() {
        // This is static and one case below doubles it, so it is set again for every gun.
        GameMaster::EnemiesGlobalDangerFactor = 1;
        const Ref<SceneObject> object = SceneObject::Make("Gun");
        object->SetPosition(hero->Position() + Vec3(8, 6));
        const Ref<Firearm> gun = object->AddComponent<Firearm>();
        gun->ammo = PrefabReference::GetPrefab("RevolverBullet")->GetComponent<Ammo>();
        gun->firePoint = object;
        // Equal limits leave no room for chance in the speed. The direction has length 3 but shots
        // still leave at 10, so it gives the way and not the speed.
        gun->minSpeed = gun->maxSpeed = 10;
        gun->shootingDirection = {3, 0};
        return gun;
    }
    void ShootOnce(const Ref<Firearm>& gun) {
        gun->InitShoot();
        game.Frames(1);
        ASSERT_TRUE(game.Until([&] { return gun->didFireLastFrame; }, 1));
    }
};

TEST_F(GunShotTest, EachKindOfGunLaysItsShotsOut) {
    // Three shots over 180 degrees lie at -90, 0 and 90; two without aim divide the full circle. A
    // throw takes the thrower's velocity as it is, with length 5 instead of 10, but a weightless
    // bullet falls back to the aimed shot.
    const struct {
        const char* what;
        std::function<void(Firearm&)> set;
        std::vector<Vec2> velocities;
    } cases[] = {
        {"one", [](Firearm&) {}, {{10, 0}}},
        {"danger", [](Firearm&) { GameMaster::EnemiesGlobalDangerFactor = 2; }, {{20, 0}}},
        {"a fan", [](Firearm& gun) { gun.numberOfBullets = 3, gun.angle = 180; }, {{0, -10}, {10, 0}, {0, 10}}},
        {"all around", [](Firearm& gun) { gun.numberOfBullets = 2, gun.isAiming = false; }, {{10, 0}, {-10, 0}}},
        {"side by side",
         [](Firearm& gun) { gun.numberOfBullets = 2, gun.mulitpleFirePoints = true; },
         {{10, 0}, {10, 0}}},
        {"a throw", [](Firearm& gun) { gun.isRandomDirectionShooter = true; }, {{-3, 4}}},
        {"a thing without weight",
         [](Firearm& gun) { gun.isRandomDirectionShooter = gun.isSpawningPhysicalObject = true; },
         {{10, 0}}},
    };
    for (const auto& c : cases) {
        const Ref<Firearm> gun = PutEnemysGun();
        const Ref<RandomDirectionShooter> thrower = gun->Object().AddComponent<RandomDirectionShooter>();
        thrower->SetEnabled(false); // it has no enemy to aim for
        thrower->toShootVelocity = {-3, 4};
        c.set(*gun);
        ShootOnce(gun);
        ASSERT_EQ(gun->projectilesList.size(), c.velocities.size()) << c.what;
        for (size_t i = 0; i < c.velocities.size(); ++i)
            EXPECT_LT((gun->projectilesList[i]->velocity - c.velocities[i]).Length(), 0.01f) << c.what << " " << i;
    }
}

TEST_F(GunShotTest, AnEnemysGunFiresOnceOrOneSeriesForEachRequestAfterItsDelay) {
    for (const bool burst : {false, true}) {
        const Ref<Firearm> gun = PutEnemysGun();
        gun->burst = burst;
        gun->shootDelay = 0.5f;
        gun->InitShoot();
        // Just short of the delay of 0.5 s the clip must still be full. The further 1.5 s would
        // show shots beyond the one, or the series of three, that was requested.
        game.Seconds(0.45f);
        EXPECT_EQ(gun->actualClipSize, 50);
        game.Seconds(1.5f);
        EXPECT_EQ(gun->actualClipSize, burst ? 47 : 49);
    }
}

TEST_F(GunShotTest, OnlyAnElitesShotsBearItsMark) {
    const Ref<Firearm> gun = PutEnemysGun();
    // The elite goes first, so that the ordinary gun gets bullets from the pool that have borne
    // the mark. Either no mark or an inactive one will do for it.
    for (const bool isElite : {true, false}) {
        gun->isElite = isElite;
        for (int i = 0; i < 22; ++i) { // once through the pool
            ShootOnce(gun);
            const Ref<SceneObject> mark = LastShot(gun).eliteAmmoParticle;
            EXPECT_EQ(mark && mark->IsActive(), isElite);
            LastShot(gun).DestroyMe();
        }
    }
}

TEST_F(GunShotTest, ALongFrameBringsAllThatFellDueButNoMoreThanTheClip) {
    const Ref<Firearm> gun = Take("Revolver");
    gun->fireRate = 10;
    // At 10 shots a second, 0.35 s covers the moments 0, 0.1, 0.2 and 0.3, which makes four shots:
    // 6 - 4 = 2. A clip of 2 stops at 0.
    for (const auto& [clip, left] : {std::pair{6, 2}, {2, 0}}) {
        game.Seconds(0.2f);
        gun->actualClipSize = clip;
        hands->timeSinceWasInCombat = 0;
        game.Hold("Fire1");
        Engine::Frame(2); // counts as 0.35 s
        game.Release("Fire1");
        EXPECT_EQ(gun->actualClipSize, left);
    }
}

TEST_F(GunShotTest, ItemsAndTheComboRaiseChargedShotsToo) {
    const Ref<Firearm> gun = Take("ChargeGun");
    gun->alternativeDamage = 80;
    gun->SetDamage(2 * gun->damage); // found in a later book, where the ball grows, too
    Item(Modifier::BulletDamage) = 50;
    Item(Modifier::ComboBonusDmg) = 10;
    // Switched off, the combo system cannot change the count of 4 while the gun is being charged.
    hero->comboSystem->SetEnabled(false);
    hero->comboSystem->actualCombo = 4;
    for (const auto& [held, damage] : {std::pair{0.2f, 63}, {1.f, 258}}) {
        game.Hold("Fire1");
        // A gun that has not fired by itself in the given time is let go, which releases the
        // weaker shot after 0.2 s.
        if (!game.Until([&] { return gun->didFireLastFrame; }, held)) game.Release("Fire1");
        game.Frames(1);
        EXPECT_EQ(LastShot(gun).hitDamage, damage);
        game.Seconds(0.2f);
    }
}

TEST_F(GunShotTest, AStrongerGunThrowsStrongerSplinters) {
    const Ref<Firearm> gun = Take("IceGun");
    const int plain = gun->damage;
    PutEnemy(6);
    const auto harmOfSplinter = [&] {
        Fire(0.1f);
        EXPECT_TRUE(game.Until([] { return !Pooled("IceSplinter").empty(); }, 2));
        const int harm = Pooled("IceSplinter").at(0)->GetComponent<Ammo>()->hitDamage;
        game.Seconds(1);
        return harm;
    };
    const int harm = harmOfSplinter();
    gun->SetDamage(2 * plain); // found in a later book
    EXPECT_EQ(harmOfSplinter(), 2 * harm);
    // Going back to the plain damage must bring back the first result. Strength that piled up on
    // the splinters from shot to shot would show here.
    gun->SetDamage(plain);
    EXPECT_EQ(harmOfSplinter(), harm);
}

TEST_F(GunShotTest, HowLongAReloadTakes) {
    const struct {
        const char* gun;
        int left;
        Modifier item;
        float seconds;
        int clip;
    } cases[] = {
        {"Revolver", 2, Modifier::Armor, 4 * 0.4f, 6},
        {"Revolver", 5, Modifier::Armor, 0.4f, 6},
        {"Shotgun", 0, Modifier::GunClipSize, 0.4f, 8},
        {"Shotgun", 1, Modifier::ReloadSpeed, 0.2f, 4},
        {"Shotgun", 1, Modifier::InstantReload, 0.f, 4},
        {"Shotgun", 9, Modifier::Armor, 0.4f, 9}, // hits gave some back
    };
    for (const auto& c : cases) {
        const Ref<Firearm> gun = Take(c.gun);
        gun->ChangeReloadTime(0.4f);
        gun->actualClipSize = c.left;
        Item(c.item) = 100;
        gun->StartReloading();
        int frames = 0;
        // The limit of 200 frames ends the loop if a reload never finishes; the longest one
        // expected here takes 96.
        for (; gun->isReloading && frames < 200; ++frames) game.Frames(1);
        EXPECT_NEAR(float(frames) / 60, c.seconds, 0.02f) << c.gun << " " << c.left;
        EXPECT_EQ(gun->actualClipSize, c.clip) << c.gun << " " << c.left;
    }
}

TEST_F(GunShotTest, WhatPanelsSayOfAGun) {
    // The figures fit two bullets of 10 for each shot. Ten shots deal 200 in 9 pauses of 0.2 s and
    // a reload of 2 s: 200 / 3.8 = 52.6, cut to 52. One shot gives 20 / 2 = 10, and where no time
    // passes at all the answer is 0 instead of a division by zero.
    const Ref<Firearm> gun = Make("SMG");
    gun->damage = 10;
    const struct {
        int clip;
        float reload, rate;
        int dps;
    } cases[] = {{10, 2, 5, 52}, {1, 2, 0, 10}, {1, 0, 0, 0}};
    for (const auto& c : cases) {
        gun->gunClipSize = c.clip;
        gun->reloadTime = c.reload;
        gun->fireRate = c.rate;
        EXPECT_EQ(gun->GetDPS(hero), c.dps);
    }
    EXPECT_EQ(Make("Revolver")->GetDPS(hero), 50); // 6 x 18 in 5 pauses of 0.25 s and 6 fillings of 0.15 s
    Item(Modifier::GunClipSize) = 50;
    // The loop left a clip size of 1; half as much again is 1.5, rounded to 2.
    EXPECT_EQ(gun->GetFinalClipSize(hero), 2);
    const Ref<Firearm> shotgun = Make("Shotgun");
    EXPECT_EQ(shotgun->GetEfficiency(), -1);
    shotgun->efficiency = 10;
    EXPECT_EQ(shotgun->GetEfficiency(), 0);
}

TEST_F(GunShotTest, NoGunThatIsFoundLooksWeakerThanTheFirst) {
    // Walks the whole catalogue, so a gun added there is held to this rule without a change here.
    for (const TemplateListWrapper& group : InteractableItem::Catalogue())
        for (const Ref<SceneObject>& item : group.list)
            if (item->GetComponent<Firearm>())
                EXPECT_GE(Make(item->name)->GetDPS(hero), Make("Revolver")->GetDPS(hero)) << item->name;
}

TEST_F(GunShotTest, EachGunHasItsReach) {
    // The near enemy must be hurt in every case; hurtsBoth tells whether the far one is, too. The
    // flames reach 6 units but not 13, and the rifle's shots hurt at 18 but not at 20.
    const struct {
        const char* gun;
        float near, far;
        bool hurtsBoth, burns;
    } cases[] = {
        {"SniperRifle", 6, 20, true, false},    {"ChargeGun", 6, 12, true, false},
        {"FlameThrower", 4, 6, true, true},     {"FlameThrower", 4, 13, false, true},
        {"AssaultRifle", 18, 20, false, false},
    };
    for (const auto& c : cases) {
        Take(c.gun);
        const Ref<DamageableObjectEnemy> near = PutEnemy(c.near), far = PutEnemy(c.far);
        Fire(0.9f);
        // Time for the last shots to arrive before the health is read.
        game.Seconds(0.6f);
        EXPECT_LT(near->Health, 1000) << c.gun;
        EXPECT_EQ(far->Health < 1000, c.hurtsBoth) << c.gun;
        EXPECT_EQ(near->isBurning, c.burns) << c.gun;
        Destroy(near->Object());
        Destroy(far->Object());
    }
}
}
