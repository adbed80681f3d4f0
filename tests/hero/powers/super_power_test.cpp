/*
 * Checks the hero's powers one by one: how kills charge them, how long they run, what they do to
 * guns, time and enemies, and what the HUD shows meanwhile. A test hands the hero a power, starts
 * it by button or by Use, and lets time pass to just before and just after the moment something
 * should change. Several powers alter state that outlives them, such as gun modifiers and the time
 * scale, so the tests also look at what remains after the end.
 */
#include "allocations.h"
#include "combat/projectiles/ammo.h"
#include "core/game_master.h"
#include "core/time_manager.h"
#include "engine/time.h"
#include "engine/ui/text.h"
#include "hero/powers/bullet_time.h"
#include "hero/powers/healing_time.h"
#include "hero/powers/ice_blast.h"
#include "hero/powers/overcharge.h"
#include "hero/powers/powers_test.h"
#include "hero/powers/super_power_shield.h"
#include "presentation/camera/gui_camera.h"
#include "ui/hud/in_game_ui.h"
#include "ui/hud/super_power_ui.h"

namespace {
SuperPowerUI& Frame() {
    return *GameMaster::gm->guiCamera->superPowerUi;
}
}

TEST_F(PowersTest, KillsChargeAUsageSoonerWithUpgradesAndStomps) {
    struct {
        int upgrade;
        float stompBonus;
        DamageType type;
        int kills;
    } const cases[] = {{0, 0, DamageType::Normal, 20},
                       {2, 0, DamageType::Normal, 18},
                       {0, 2.7f, DamageType::Stomp, 10},
                       {0, 2.7f, DamageType::Normal, 20}};
    const Ref<SuperPower> power = hero->superPowers.at(0);
    for (const auto& one : cases) {
        LevelOf(Skill::SuperPowerCooldown) = one.upgrade;
        Item(Modifier::StompBonusSuperpowerCharge) = one.stompBonus;
        game.Frames(1);
        power->availableUsages = 0;
        int kills = 0;
        // Counts the kill that completes the usage as well. The cap of 99 ends the loop if the
        // power never charges.
        for (; kills < 99 && power->availableUsages == 0; ++kills) power->AddCharge({.type = one.type});
        EXPECT_EQ(kills, one.kills);
    }
    power->availableUsages = power->MaxUsages();
    power->AddCharge({});
    EXPECT_EQ(power->chargingCounter, 0) << "nothing is saved up while it is full";

    power->availableUsages = 0;
    // An enemy with 1 health, killed by an ordinary hit: this checks that a real death reaches the
    // counter, not just a direct AddCharge.
    const auto enemy = PutEnemy(5, 1);
    game.Frames(1);
    enemy->Hit(10, {}, {.source = DamageSource::Player}, {}, hero, 1);
    EXPECT_EQ(power->chargingCounter, 1);
}

TEST_F(PowersTest, TheButtonSpendsAUsageAndHudAndFrameTellHowLongItLasts) {
    const Ref<SuperPower> power = Give<HealingTime>("HealingTimePower");
    const Text& counter = *GameMaster::gm->inGameUi->superPowerChargesCounter[0];
    EXPECT_FALSE(counter.Object().IsActive());
    game.Press("SuperPower1");
    game.Seconds(1.05f);
    // The effect lasts about six seconds: 4.9 are left after 1.05, the frame warns at 4.25 and is
    // hidden by 6.45.
    EXPECT_EQ(counter.text, "4.9");
    EXPECT_TRUE(Frame().anim->IsIn("Shown"));
    EXPECT_TRUE(hero->Object().FindChild("HealingAura(Clone)"));
    game.Seconds(3.2f);
    EXPECT_TRUE(Frame().anim->IsIn("Warning"));
    EXPECT_TRUE(power->isActive);
    game.Seconds(2.2f);
    EXPECT_TRUE(Frame().anim->IsIn("Hidden"));
    EXPECT_FALSE(hero->Object().FindChild("HealingAura(Clone)"));
    // With the usage spent, the same text shows the kills needed for the next one.
    EXPECT_EQ(counter.text, "20");

    game.Press("SuperPower1");
    game.Frames(2);
    EXPECT_FALSE(power->isActive) << "none is left";
    // The gun's effect outlasts the power and goes by itself within the next ten seconds.
    EXPECT_TRUE(Gun().afterEffect);
    game.Seconds(10);
    EXPECT_FALSE(Gun().afterEffect);
}

TEST_F(PowersTest, KillsHealWhileHealingTimeRuns) {
    const Ref<SuperPower> power = Give<HealingTime>("HealingTimePower");
    GameMaster::gm->enemiesHealingValue = 1; // the easy mode heals more
    hero->playerData.Health = 50;
    Use(power);
    // The first kill heals 5, from 50 to 55. EndPower at the end of that round stops the healing,
    // so the second kill leaves the health at 55.
    for (const int health : {55, 55}) {
        const auto enemy = PutAhead("PracticeWalker", 3);
        game.Frames(2);
        enemy->Hit(1000, {}, {.source = DamageSource::Player}, {}, hero, 1);
        game.Seconds(3);
        EXPECT_EQ(hero->playerData.Health, health);
        power->EndPower();
    }
}

TEST_F(PowersTest, FramesDoNotAllocateWhileAPowerRuns) {
    for (const char* item : {"IceBlastPower", "OverchargePower", "BulletTimePower", "AutoTurretPower", "AutoDronePower",
                             "HealingTimePower"}) {
        Give(item);
        Use(hero->superPowers.at(0), {4, -2});
        // Lets the start of the power, with its own allocations, pass before counting; only the
        // half second after it is measured.
        game.Seconds(2.5f);
        const size_t before = Allocations();
        game.Seconds(0.5f);
        EXPECT_LE(Allocations() - before, 2u) << item; // the list of an aura's particles may still grow
    }
}

TEST_F(PowersTest, TheIceWaveReachesAsFarAtEveryFrameRateAndBurstsOnce) {
    for (const float rate : {30.f, 240.f}) {
        SCOPED_TRACE(rate);
        const Ref<IceBlast> ice = Give<IceBlast>("IceBlastPower");
        ice->radius = 5;
        Item(Modifier::SuperPowerDamageCircle) = 10;
        Item(Modifier::SuperPowerDamageRange) = 2;
        // The wave has to end between 14.5 and 15.5, whichever the frame rate.
        const auto near = PutEnemy(1.5f), reached = PutEnemy(-14.5f), beyond = PutEnemy(15.5f);
        game.Frames(1);
        Use(ice);
        // Half a second either way: 15 frames at 30 a second, 120 at 240.
        for (int i = 0; i < int(rate / 2); ++i) Engine::Frame(1 / rate);
        EXPECT_TRUE(reached->isFrozen);
        EXPECT_TRUE(Gun().afterEffect);
        EXPECT_NEAR(reached->freezeTimer, 4.65f, 0.15f);
        EXPECT_FALSE(beyond->isFrozen);
        // One burst takes 10. A second would leave 980, and the enemy at 14.5 shows that ice
        // reaches farther than the damage.
        EXPECT_EQ(near->Health, 990);
        EXPECT_EQ(reached->Health, 1000);
        for (const auto& enemy : {near, reached, beyond}) Destroy(enemy->Object());
    }
}

TEST_F(PowersTest, OverchargeStacksAndLeavesNoGunStrongForGood) {
    const Ref<Overcharge> rage = Give<Overcharge>("OverchargePower");
    rage->AddUsage(1);
    Use(rage);
    Use(rage);
    Firearm& gun = Gun();
    // Two uses at once multiply: the gun has the factor squared.
    EXPECT_FLOAT_EQ(gun.overchargingModifier, rage->overchargeMultiply * rage->overchargeMultiply);
    EXPECT_EQ(gun.overchargingCritcal, 80);

    PlayerWeaponController& weapons = *hero->playerWeaponController;
    // The swap puts this shotgun in the hero's hand, while the reference above keeps pointing at
    // the first gun so that both can be checked.
    weapons.firearmsInBackpack = {Instantiate(PrefabReference::GetPrefab("Shotgun"))->GetComponent<Firearm>()};
    weapons.SwapWeapon();
    ASSERT_NE(&Gun(), &gun);
    game.Frames(1);
    EXPECT_EQ(Gun().overchargingCritcal, 80) << "the next gun is as strong";
    // Changing the power ends the overcharge early, and it has to be taken off the gun that was
    // put away too.
    Give("IceBlastPower");
    EXPECT_EQ(Gun().overchargingModifier, 1);
    EXPECT_EQ(gun.overchargingModifier, 1);
    EXPECT_EQ(gun.overchargingCritcal, 0);
    EXPECT_FALSE(Gun().afterEffect) << "nobody would end it";
}

TEST_F(PowersTest, EachOverchargeHasItsFullTime) {
    const Ref<Overcharge> rage = Give<Overcharge>("OverchargePower");
    rage->AddUsage(1);
    Use(rage);
    // The second use starts one second before the first ends. Two seconds later only the second is
    // left, and a single factor remains. The last wait goes to half a second past the end of the
    // second.
    game.Seconds(rage->Duration() - 1);
    Use(rage);
    game.Seconds(2);
    EXPECT_FLOAT_EQ(Gun().overchargingModifier, rage->overchargeMultiply) << "the first has ended";
    game.Seconds(rage->Duration() - 1.5f);
    EXPECT_EQ(Gun().overchargingModifier, 1);
}

TEST_F(PowersTest, BulletTimeNeverCompoundsAndLeavesTheHeroAtItsOwnPace) {
    const Ref<BulletTime> time = Give<BulletTime>("BulletTimePower");
    time->AddUsage(1);
    Use(time);
    game.Seconds(1);
    Use(time);
    // Two uses still give 0.6, not 0.6 * 0.6 = 0.36.
    EXPECT_NEAR(Time::Scale(), 0.6f, 0.01f);
    // The hero's animation runs at 1 / 0.6, about 1.67, which cancels the slowdown.
    EXPECT_FLOAT_EQ(hero->anim->speed * 0.6f, 1);
    EXPECT_TRUE(Gun().afterEffect) << "the first use has ended";
    GameMaster::gm->timeManager->ResetTime(); // as on the way into another book
    game.Seconds(0.5f);
    EXPECT_NEAR(Time::Scale(), 0.6f, 0.01f) << "the hero is as fast as before";
    Use(time); // refused, which ends nothing
    // 9.5 seconds after the second use the power still runs, so the refused third neither ended
    // nor renewed it; by 11 it is over.
    game.Seconds(9);
    EXPECT_TRUE(time->isActive);
    game.Seconds(1.5f);
    EXPECT_EQ(Time::Scale(), 1);
    EXPECT_EQ(hero->bulletTimeModifier, 1);
    Give("IceBlastPower"); // which ends it once more
    // A second end must not divide or reset the speed again: it stays at 1.
    EXPECT_EQ(hero->anim->speed, 1);
}

TEST_F(PowersTest, OneHerosPowerGoesOnWhenTheOthersEnds) {
    const Hero second = Join();
    const Ref<SuperPower> own = Give<BulletTime>("BulletTimePower");
    Use(own);
    for (const char* item : {"BulletTimePower", "HealingTimePower"}) {
        // Grenades are a SuperPower as well, so the power is taken from its slot and not from what
        // Give finds by type.
        const Ref<SuperPower> other = (Give(item, second), second->superPowers.at(0));
        Use(other);
        EXPECT_EQ(Frame().actualSuperPower->powerType, other->kind);
        other->EndPower();
        // The first hero's bullet time still holds the factor at 0.6, whether the other ran the
        // same power or a different one. The frame, which showed the newer power, goes back to the
        // one still running.
        EXPECT_FLOAT_EQ(GameMaster::gm->timeManager->bulletTimeModifier, 0.6f);
        EXPECT_TRUE(Frame().anim->GetBool("Visible"));
        EXPECT_EQ(Frame().actualSuperPower->powerType, Powers::BulletTime);
    }
    own->EndPower();
    second->superPowers[0]->Refresh();
    Use(Give<BulletTime>("BulletTimePower", second));
    // No frame passes before the checks, so leaving has to end the friend's power at once.
    GameMaster::SetCoopActive(false, {}, false);
    EXPECT_EQ(GameMaster::gm->timeManager->bulletTimeModifier, 1) << "who leaves takes it along";
    EXPECT_FALSE(Frame().anim->GetBool("Visible"));
}

TEST_F(PowersTest, InvulnerabilityLastsAsLongAsItSaysHoweverShort) {
    Give("Invulnerability");
    const Ref<SuperPower> power = hero->superPowers.at(0);
    power->duration = 1.5f;
    Use(power);
    const int health = hero->playerData.Health;
    // 1.4 of the 1.5 seconds: the hit does nothing. At 1.6 the same hit hurts.
    game.Seconds(1.4f);
    hero->DamagePlayer(10, {}, {});
    EXPECT_EQ(hero->playerData.Health, health);
    game.Seconds(0.2f);
    hero->DamagePlayer(10, {}, {});
    EXPECT_LT(hero->playerData.Health, health);
}

TEST_F(PowersTest, TheHookPullsTheHeroToTheCrosshair) {
    Give("GrapplingHook");
    const Ref<SuperPower> hook = hero->superPowers.at(0);
    const Vec2 from = hero->Position();
    Use(hook, {-10, 4});
    EXPECT_NEAR(Velocity().Length(), 50, 0.01f);
    // At a speed of 50 this is up to 10 units along (-10, 4), about 9.3 to the left and 3.7 up;
    // the limits of 7 and 2 leave room for losses on the way.
    game.Seconds(0.2f);
    EXPECT_LT(hero->Position().x, from.x - 7);
    EXPECT_GT(hero->Position().y, from.y + 2);
    EXPECT_EQ(hook->availableUsages, 99);
}

TEST_F(PowersTest, TheShieldGrowsByItsCauseAndTakesShotsAway) {
    SuperPowerShield& shield = *hero->superPowerShield;
    Item(Modifier::ExplodingComboShield) = 1.5f;
    struct {
        int upgrade;
        bool byPower;
        float scale;
        bool reaches;
    } const cases[] = {{1, true, 5, false}, {2, true, 50, true}, {0, false, 7.5f, false}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.scale);
        LevelOf(Skill::SuperPowerShield) = one.upgrade;
        const Vec2 middle = hero->playerCenter->Position();
        const auto near = game.Put("EnemyBullet", middle + Vec2(8, 0)),
                   far = game.Put("EnemyBullet", middle + Vec2(-15, 0));
        // From 8 units away this shot would reach the hero in about 0.27 s, long before the check,
        // so unchanged health means the shield took it. The far one, 15 away, is gone only at a
        // scale of 50.
        near->GetComponent<Body>()->velocity = {-30, 0};
        const int health = hero->playerData.Health;
        hero->superPowers[0]->Refresh();
        one.byPower ? Use(hero->superPowers[0]) : shield.Raise(false);
        game.Seconds(1.1f);
        EXPECT_NEAR(shield.actualScale, one.scale, 0.1f);
        // The shield has switched itself off by now, but actualScale keeps the size it grew to.
        EXPECT_FALSE(shield.Object().IsActive());
        EXPECT_EQ(hero->playerData.Health, health);
        EXPECT_EQ(far->IsActive(), !one.reaches);
    }
}
