/*
 * Follows the aim from the input device to the crosshair in a running room. Mouse and stick input
 * is scripted, some frames pass, and the tests read where the crosshair lies and which direction
 * it kept in lastPadInput. Most tests first call TakePad, since the hero has to be using the pad
 * before a stick counts; enemies are then put at offsets from his middle, so their angles follow
 * from the numbers. The last tests cover changes between devices, a second player and rumble.
 */
#include "hero_test.h"

#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "engine/input/scripted_input.h"
#include "engine/render/camera.h"
#include "hero/aim_assist.h"
#include "hero/crosshair.h"
#include "world/world.h"

namespace {
class CrosshairTest : public HeroTest {
protected:
    // Empty until TakePad, so the mouse tests run with no scripted pad.
    std::optional<ScriptedPad> pad;

    // Being assigned a controller isn't enough: the hero changes to the pad when a button on it is
    // pressed. The frames between the steps let each change of input be noticed. A failed
    // assertion here ends only this helper, not the test that called it.
    void TakePad() {
        pad.emplace();
        game.Frames(2);
        GameMaster::AssignAllControllersToPlayer(0);
        pad->Set("Right Shoulder", 1);
        game.Frames(2);
        pad->Set("Right Shoulder", 0);
        game.Seconds(0.5f);
        ASSERT_TRUE(hero->usesPad);
    }
    // The stick stays where it is put until the next call, also while enemies come and go.
    void Aim(Vec2 direction) {
        pad->Set("Right Stick X", direction.x);
        pad->Set("Right Stick Y", direction.y);
    }
    Vec2 Middle() const { return hero->playerCenter->Position(); }
    // The offset counts from the hero's middle, not his feet, so {8, 4} lies at about 27 degrees.
    // The source has to be set before the frame runs, since it decides whether the aim cares for
    // the object.
    Ref<DamageableObjectEnemy> PutEnemy(Vec2 fromHero, DamageSource source = DamageSource::Skeleton01) {
        Ref<SceneObject> object = SceneObject::Make("Enemy");
        object->layer = Layers::Find("Enemy");
        object->SetPosition(Middle() + fromHero);
        object->AddComponent<CircleCollider>();
        Ref<DamageableObjectEnemy> enemy = object->AddComponent<DamageableObjectEnemy>();
        enemy->damageInfo.source = source;
        game.Frames(1);
        return enemy;
    }
    float AimAngle() const { return hero->crosshair->lastPadInput.Angle(); }
};

TEST_F(CrosshairTest, LiesUnderTheCursorAndTheArmFollows) {
    Enter("Slopes");
    Hands::MoveMouse({900, 500});
    game.Frames(2);
    EXPECT_FALSE(hero->usesPad);
    const Vec2 shown = Camera::Main()->WorldToScreen(hero->crosshair->Position());
    EXPECT_NEAR(shown.x, 900, 12); // the camera has moved on since
    EXPECT_NEAR(shown.y, 500, 12);
    // A reference, so the check after firing reads the new direction.
    const Vec2& aim = hero->userControl->playerInput.aimDirection;
    // Before a shot the arm stays level although the cursor lies elsewhere; firing is what makes
    // it follow.
    EXPECT_NEAR(aim.Angle(), 0, 2); // nothing to shoot at
    game.Hold("Fire1");
    game.Frames(3);
    const Vec2 way = hero->crosshair->Position() - hero->playerCenter->Position();
    EXPECT_NEAR(aim.Angle(), way.Angle(), 8);
}

TEST_F(CrosshairTest, AStickBendsTowardWhatItMeans) {
    Enter("Slopes");
    TakePad();
    struct Case {
        const char* what;
        GameOptions::AimAssistMode mode;
        Vec2 place;
        DamageSource source;
        bool isAimedAt;
    };
    using Mode = GameOptions::AimAssistMode;
    // {8, 4} is about 27 degrees off and 8.9 away: inside the 35 degrees of High, outside the 10
    // of Low. {4, 2} has the same angle but is only 4.5 away, which is too near for help. {-3, 6}
    // lies at about 117 degrees.
    const Case cases[] = {
        {"an enemy 27 degrees off", Mode::High, {8, 4}, DamageSource::Skeleton01, true},
        {"the same with little help", Mode::Low, {8, 4}, DamageSource::Skeleton01, false},
        {"the same without help", Mode::Disabled, {8, 4}, DamageSource::Skeleton01, false},
        {"an enemy too near", Mode::High, {4, 2}, DamageSource::Skeleton01, false},
        {"an enemy behind", Mode::High, {-3, 6}, DamageSource::Skeleton01, false},
        {"a box of grenades", Mode::High, {8, 4}, DamageSource::W02GrenadeBox, false},
    };
    Aim({1, 0});
    for (const Case& one : cases) {
        GameOptions::FindInstance()->aimAssistMode = one.mode;
        Ref<DamageableObjectEnemy> enemy = PutEnemy(one.place, one.source);
        game.Seconds(0.5f);
        EXPECT_NEAR(AimAngle(), one.isAimedAt ? one.place.Angle() : 0, 5) << one.what;
        // The stick fires by being pushed, whether or not the aim found a target.
        EXPECT_TRUE(hero->crosshair->autoFireFire) << one.what;
        Destroy(enemy->Object());
        game.Seconds(1.5f); // until it is forgotten
    }
}

TEST_F(CrosshairTest, HelpedShotsMeetASmallEnemyThatIsNear) {
    Enter("Flat");
    TakePad();
    GameOptions::FindInstance()->aimAssistMode = GameOptions::AimAssistMode::High;
    for (const float distance : {5.5f, 8.f}) {
        const Ref<DamageableObjectEnemy> enemy = PutEnemy({distance, 0});
        Aim({1, 0});
        game.Seconds(0.6f);
        const Vec2 way = enemy->BodyCenter() - hero->crosshair->firePoint->Position();
        // The cross product with a unit vector is the distance at which the line of fire passes
        // the enemy's centre. It starts at the fire point instead of the hero's middle, and the
        // nearer the enemy, the more that offset matters.
        EXPECT_NEAR(way.Cross(hero->crosshair->lastPadInput.Unit()), 0, 0.5f) << distance;
        Destroy(enemy->Object());
        game.Seconds(1);
    }
}

TEST_F(CrosshairTest, TheStickLeavesAnEnemyWhoWasAimedAt) {
    Enter("Flat");
    TakePad();
    PutEnemy({12, 0});
    for (const float angle : {0.f, 90.f, -180.f, -90.f}) {
        Aim(Rotation(angle) * Vec2(1, 0));
        game.Seconds(0.5f);
        // Compared as an angle between directions, because -180 and 180 are the same way and plain
        // numbers would differ by 360.
        EXPECT_LT(aim_assist::AngleBetween(hero->crosshair->lastPadInput, Rotation(angle) * Vec2(1, 0)), 5) << angle;
    }
}

TEST_F(CrosshairTest, TheAimFollowsWhoLeapsOverTheHeroUntilTheStickIsMoved) {
    Enter("Flat");
    TakePad();
    const Ref<DamageableObjectEnemy> enemy = PutEnemy({12, 0});
    Aim({1, 0});
    game.Seconds(0.5f);
    // The stick stays pushed to the right while the enemy passes overhead at about 40, 90, 140 and
    // 180 degrees. The aim can follow only by holding on to its lock, since the last places are
    // far outside any cone around the stick.
    for (const Vec2 place : {Vec2(6, 5), Vec2(0, 7), Vec2(-6, 5), Vec2(-12, 0)}) {
        enemy->SetPosition(Middle() + place);
        game.Seconds(0.2f);
    }
    EXPECT_NEAR(std::abs(AimAngle()), 180, 20);        // it leads a little
    for (const Vec2 push : {Vec2(0, 0), Vec2(1, 0)}) { // let go, and pushed again
        Aim(push);
        game.Seconds(0.5f);
    }
    EXPECT_NEAR(AimAngle(), 0, 5);
}

TEST_F(CrosshairTest, AHeroWhoAimsStraightUpFacesOneWay) {
    Enter("Flat");
    TakePad();
    Aim({0, 1});
    game.Seconds(0.5f);
    const bool faced = hero->facingRight;
    // Straight up favours neither side, so a tiny change of the aim could turn the hero around in
    // each frame.
    for (int frame = 0; frame < 60; ++frame) {
        game.Frames(1);
        ASSERT_EQ(hero->facingRight, faced) << frame;
    }
}

TEST_F(CrosshairTest, HelpLeadsNoShotPastWhoeverStandsInFront) {
    Enter("Flat");
    TakePad();
    // This one is too near to be a target itself, yet it stands in the way. The other, at 24
    // degrees, is within reach and would draw the aim if nothing were in front.
    PutEnemy({3.5f, 0});
    PutEnemy({9, 4});
    Aim({1, 0});
    game.Seconds(0.5f);
    EXPECT_NEAR(AimAngle(), 0, 5);
}

TEST_F(CrosshairTest, TheAimRestsAMomentWhereAnEnemyDied) {
    Enter("Slopes");
    TakePad();
    Aim({1, 0});
    Ref<DamageableObjectEnemy> enemy = PutEnemy({8, 4});
    game.Seconds(0.5f);
    Destroy(enemy->Object());
    // After 0.3 seconds the aim still points at the empty place; after 0.9 it is back at the
    // stick's own direction.
    game.Seconds(0.3f);
    EXPECT_GT(AimAngle(), 20);
    game.Seconds(0.6f);
    EXPECT_NEAR(AimAngle(), 0, 3);
}

TEST_F(CrosshairTest, WithoutAStickTheAimGoesWhereTheHeroRuns) {
    Enter("Slopes");
    TakePad();
    GameOptions::FindInstance()->aimAssistMode = GameOptions::AimAssistMode::Disabled;
    game.Hold("Horizontal", -1);
    game.Frames(4);
    // With help off and the right stick untouched, only the run can have turned the aim. It
    // doesn't fire, because firing needs the stick.
    EXPECT_LT(hero->crosshair->lastPadInput.x, -0.9f);
    EXPECT_FALSE(hero->crosshair->autoFireFire);
    EXPECT_LT(hero->crosshair->Position().x, hero->Position().x);
}

TEST_F(CrosshairTest, WithoutAGunTheAimStaysAhead) {
    Enter("Slopes");
    TakePad();
    for (const Ref<Firearm>& gun : hero->playerWeaponController->firearms) Destroy(gun->Object());
    // The list is emptied along with the objects, so the controller doesn't go on with references
    // to destroyed guns.
    hero->playerWeaponController->firearms.clear();
    game.Hold("Horizontal", -1);
    game.Seconds(0.3f);
    EXPECT_NEAR(hero->crosshair->lastPadInput.x, -1, 0.01f);
    EXPECT_LT(hero->crosshair->Position().x, Middle().x - 3);
}

TEST_F(CrosshairTest, APadTakenWhileReloadingHidesWhatTheMouseShowed) {
    Enter("Slopes");
    TakePad();
    // The mouse takes the hero back from the pad, so the reload graphic is shown as for a mouse
    // player. The button press below then has to hide it in the middle of the reload.
    Hands::MoveMouse({900, 500});
    game.Frames(2);
    hero->crosshair->reloadingGraphic(true);
    EXPECT_TRUE(hero->crosshair->reloadGraphic->IsActive());
    pad->Set("Right Shoulder", 1);
    game.Frames(2);
    EXPECT_TRUE(hero->usesPad);
    EXPECT_FALSE(hero->crosshair->reloadGraphic->IsActive());
}

TEST_F(CrosshairTest, WhoeverJoinsTakesAPadAndTheFirstHeroKeepsMouseAndKeys) {
    Enter("Slopes");
    TakePad();
    // The pad goes to the second hero, so from here on mouse and stick input must reach different
    // heroes even when both are used at once.
    GameMaster::SetCoopActive(true, Input::Controllers(ControllerType::Joystick).at(0), false);
    const Ref<PlatformerCharacter2D> second = SessionData::FindInstance()->players.at(1);
    game.Seconds(0.3f);
    Hands::MoveMouse({300, 300});
    game.Frames(2);
    Aim({0, 1});
    game.Seconds(0.3f);
    EXPECT_FALSE(hero->usesPad);
    EXPECT_TRUE(second->usesPad);
    EXPECT_NEAR(second->crosshair->lastPadInput.Angle(), 90, 2);

    for (const float down : {0.8f, 1.f}) { // a thumb that runs a little low is no crouch
        pad->Set("Left Stick Y", -down);
        game.Frames(2);
        EXPECT_EQ(second->userControl->crouch, down == 1);
    }
    pad->Set("Left Stick Y", 0);

    // Once the second player has left, moving the stick is enough to bring the pad back to the
    // first hero.
    GameMaster::SetCoopActive(false, nullptr, false);
    Aim({0, -1});
    game.Seconds(0.3f);
    EXPECT_TRUE(hero->usesPad);
}

TEST_F(CrosshairTest, BlowsAreFeltInThePadThatIsInUse) {
    Enter("Slopes");
    TakePad();
    hero->vibrationsManager->Vibrate(0.8f);
    game.Frames(2);
    EXPECT_GT(pad->Rumble().x, 0.6f);
    game.Seconds(0.4f);
    EXPECT_EQ(pad->Rumble().x, 0);
    // A key makes the keyboard the device in use, so the same blow must leave the pad still.
    Hands::SetKey(Key::A, true);
    game.Frames(2);
    hero->vibrationsManager->Vibrate(0.8f);
    game.Frames(2);
    EXPECT_EQ(pad->Rumble().x, 0);
    Hands::SetKey(Key::A, false);
}
}
