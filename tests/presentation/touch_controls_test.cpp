/*
 * Plays rooms through simulated touches and checks what the on-screen controls make of them. Put,
 * Slide and Lift drive two thumbs, and the frames run after them let the game read the touch
 * before its effect on the hero, the crosshair or the HUD is checked. Other tests add a pad, a key
 * or the mouse, a second hero or another window size. The controls are hidden until a finger
 * touches the screen, so most tests enter their room with a tap.
 */
#include "../hero/hero_test.h"
#include "combat/player_weapon_controller.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "engine/input/scripted_input.h"
#include "engine/render/renderer.h"
#include "engine/ui/text.h"
#include "hero/crosshair.h"
#include "presentation/devices/android_input.h"
#include "ui/hud/in_game_ui.h"
#include "ui/ui_root.h"

#include <map>

namespace {
// Everything here goes through the screen, as two thumbs do it.
class TouchControlsTest : public HeroTest {
protected:
    // Touch ids, so they must differ from each other and from the 9 that EnterByTouch uses for its
    // tap.
    enum Thumb { Left = 1, Right };

    AndroidInput& Controls() { return *GameMaster::gm->androidInput; }
    Ref<SceneObject> Control(const std::string& name) { return Controls().Object().FindChild(name); }
    void EnterByTouch(const std::string& room) {
        Enter(room);
        Hands::Touch(9, Hands::Finger::Down, {640, 600});
        game.Frames(2);
        Hands::Touch(9, Hands::Finger::Up, {640, 600});
        game.Frames(2);
    }
    void Put(Thumb thumb, Vec2 point) {
        at_[thumb] = point;
        Hands::Touch(thumb, Hands::Finger::Down, point);
    }
    // Moves the remembered point as well, so slides add up: from x 150, steps of 50 and 200 lead
    // to 400.
    void Slide(Thumb thumb, Vec2 by) { Hands::Touch(thumb, Hands::Finger::Moves, at_[thumb] += by); }
    void Lift(Thumb thumb) { Hands::Touch(thumb, Hands::Finger::Up, at_[thumb]); }

private:
    std::map<Thumb, Vec2> at_;
};

TEST_F(TouchControlsTest, TwoThumbsPlayARoom) {
    EnterByTouch("Slopes");
    ASSERT_TRUE(Controls().mobileView);
    const float start = hero->Position().x;
    Put(Left, {150, 150});
    Slide(Left, {50, 0});
    game.Seconds(0.1f);
    EXPECT_GT(Velocity().x, 0);
    // Over the hill, and up the wall behind it.
    const Vec3 wall = At("Wall");
    // The left thumb is still held to the right, so the hero keeps running while this waits.
    ASSERT_TRUE(game.Until([&] { return hero->Position().x > wall.x - 2; }, 6)) << hero->Position().x - start;
    Put(Right, Control("Jump")->Position());
    EXPECT_TRUE(game.Until([&] { return hero->Position().x > wall.x + 1 && hero->isOnGround; }, 3));
    Lift(Right);
    // A thumb that turns back turns the hero, without going back to where it came down.
    Slide(Left, {200, 0});
    game.Frames(2);
    // The thumb goes from x 400 to 340, still 190 to the right of where it came down, and yet the
    // hero must turn left.
    Slide(Left, {-60, 0});
    game.Frames(3);
    EXPECT_EQ(hero->movementInput, -1);
    Put(Right, Control("Dash")->Position());
    game.Frames(3);
    EXPECT_TRUE(hero->isDashing);
    EXPECT_LT(Velocity().x, -1);
    Lift(Right);
    game.Frames(1);
    // Off the wall, down with a stomp.
    Put(Right, Control("Jump")->Position());
    game.Seconds(0.3f);
    Lift(Right);
    // A stomp needs the air, so the jump must not have ended yet.
    ASSERT_FALSE(hero->isOnGround);
    // Takes the thumb from y 150 down to 0.
    Slide(Left, {40, -150});
    game.Frames(3);
    EXPECT_TRUE(hero->isStomping);
    Lift(Left);
    ASSERT_TRUE(game.Until([&] { return hero->isOnGround; }, 2));
    // The other thumb aims.
    Put(Right, {900, 150});
    // As a unit direction this slide is about (-0.71, 0.71), beyond the 0.5 asked of each axis
    // below.
    Slide(Right, {-50, 50});
    game.Seconds(0.5f);
    EXPECT_LT(hero->crosshair->lastPadInput.x, -0.5f);
    EXPECT_GT(hero->crosshair->lastPadInput.y, 0.5f);
}

TEST_F(TouchControlsTest, ControlsComeWithTheFingerAndGoWithAnyOtherDevice) {
    Enter("Slopes");
    auto areSeen = [&] { return Control("Jump")->IsActive(); };
    EXPECT_FALSE(areSeen());
    ScriptedPad pad;
    const std::function<void(bool)> devices[] = {
        [&](bool isUsed) { pad.Set("A", isUsed); },
        [](bool isUsed) { Hands::SetKey(Key::D, isUsed); },
        [](bool isUsed) { Hands::SetMouse(0, isUsed); },
    };
    for (const auto& use : devices) {
        // The device of the round before has hidden the controls, so each round brings them back
        // with a tap. The finger is lifted before the device is used, so that no touch competes
        // with it.
        Hands::Touch(1, Hands::Finger::Down, {640, 600});
        game.Frames(2);
        Hands::Touch(1, Hands::Finger::Up, {640, 600});
        game.Frames(2);
        EXPECT_TRUE(areSeen());
        use(true);
        game.Frames(2);
        EXPECT_FALSE(areSeen());
        use(false);
        game.Frames(2);
    }
}

TEST_F(TouchControlsTest, TheFirstThumbRunsAtOnceAndOnAfterAPause) {
    Enter("Slopes");
    // There was no tap on entering, so this thumb is itself the touch that brings the controls up,
    // and it must steer without being lifted first.
    Put(Left, {150, 150});
    game.Frames(3);
    Slide(Left, {60, 0});
    game.Frames(2);
    EXPECT_EQ(hero->movementInput, 1);
    // No frame runs between this press and the pause, so the game first meets the held button
    // while it is paused.
    Put(Right, Control("Jump")->Position());
    GameMaster::gm->Pause(GameMaster::gm->Object());
    game.Frames(3);
    GameMaster::gm->UnPause(GameMaster::gm->Object());
    game.Seconds(0.1f);
    EXPECT_EQ(hero->movementInput, 1);
    EXPECT_TRUE(hero->isOnGround); // a button wants a press of its own
}

TEST_F(TouchControlsTest, AThumbThatComesLowerAsItRunsDoesNotCrouch) {
    EnterByTouch("Slopes");
    Put(Left, {150, 300});
    game.Frames(2);
    // Spreads the slide over ten frames, as a real thumb moves, and returns whether the hero
    // crouches at its end.
    const auto slide = [&](Vec2 way) {
        for (int i = 0; i < 10; ++i) Slide(Left, way / 10), game.Frames(1);
        return hero->userControl->crouch;
    };
    // The two slides lead x from 150 to 300 and back while y sinks from 300 to 240 and 180. The
    // thumb ends 120 below its start without a crouch, because each way went more sideways than
    // down. The last slide drops the same 120 with only 10 sideways.
    for (const float side : {150.f, -150.f}) EXPECT_FALSE(slide({side, -60})) << side;
    EXPECT_TRUE(slide({10, -120})) << "that one is meant";
}

TEST_F(TouchControlsTest, AFriendsPadLeavesThemToTheThumbs) {
    EnterByTouch("Slopes");
    ScriptedPad pad;
    game.Frames(1);
    // The frame before lets the game notice the new pad, which then becomes the second hero's
    // controller.
    GameMaster::SetCoopActive(true, Input::Controllers(ControllerType::Joystick).at(0), false);
    pad.Set("Left Stick X", 1);
    game.Seconds(0.2f);
    const PlatformerCharacter2D& second = *SessionData::FindInstance()->players[1];
    EXPECT_EQ(second.movementInput, 1);
    EXPECT_TRUE(Control("Jump")->IsActive());

    // A thumb that is a little low crouches on the screen, but not on a pad, whichever was moved last.
    Put(Left, {150, 150});
    game.Frames(2);
    Slide(Left, {0, -56});
    // The pad is now the device moved last, and the hero must still crouch by the thumb's rule.
    // The slide by one unit further down makes the touch the last one, and the friend must still
    // stand by the pad's rule.
    pad.Set("Left Stick Y", -0.8f);
    game.Frames(2);
    EXPECT_TRUE(hero->userControl->crouch);
    Slide(Left, {0, -1});
    game.Frames(2);
    EXPECT_FALSE(second.userControl->crouch);
    Lift(Left);
    pad.Set("Left Stick Y", 0);

    // The friend's gun doesn't follow the thumb either, whatever helps with aiming.
    GameOptions& options = *GameOptions::FindInstance();
    // The first round has high aim assist, no automatic fire and the friend's stick held to the
    // side; the second has full assist, automatic fire and the stick at rest. In both, the thumb
    // must fire the hero's gun and leave the friend's silent.
    for (const bool isFull : {false, true}) {
        options.aimAssistMode = isFull ? GameOptions::AimAssistMode::Full : GameOptions::AimAssistMode::High;
        options.autoFireEnabled = isFull;
        pad.Set("Right Stick X", isFull ? 0.f : 1.f);
        game.Seconds(2); // a gun that fires by itself goes on for a moment
        Put(Right, {900, 150});
        Slide(Right, {150, 0});
        game.Frames(20);
        EXPECT_TRUE(hero->playerWeaponController->isShooting) << isFull;
        EXPECT_FALSE(second.playerWeaponController->isShooting) << isFull;
        Lift(Right);
    }
}

// Who plays online on another's machine has the second hero, who comes after the controls.
TEST_F(TouchControlsTest, ASecondHerosAimFollowsTheThumbToo) {
    Enter("Slopes");
    // The case needs the touch region to be still hidden when the second hero joins; the thumb
    // below is the first touch of the test.
    ASSERT_FALSE(Control("RightTouchRegion")->IsActive());
    GameMaster::SetCoopActive(true, {}, false);
    game.Frames(3);
    Put(Right, {900, 150});
    game.Frames(3);
    EXPECT_TRUE(SessionData::FindInstance()->players[1]->crosshair->isRightTouchRegionPressed);
}

TEST_F(TouchControlsTest, ButtonsKeepTheirCornerWhenTheWindowChanges) {
    EnterByTouch("Slopes");
    const size_t jump = Index(AndroidInput::MovableButton::Jump), map = Index(AndroidInput::MovableButton::Map);
    const Vec2 before = Controls().defaultPositions[jump];
    // Gives the map button a place of its own, while the jump button keeps its default one, so
    // that both kinds are followed through the change.
    Controls().customPositions[map] = {640, 360};
    Renderer::SetScreen(2560, 1080, false);
    game.Frames(3);
    // The scale is that of the height, 1080 / 720 = 1.5, and x is measured from the right edge: a
    // button at x 1100 is 180 away from it, then 270, and lands at 2290. Heights are measured from
    // y 0 and only scaled.
    EXPECT_NEAR(Controls().defaultPositions[jump].x, 2560 - (1280 - before.x) * 1.5f, 0.1f);
    EXPECT_NEAR(Controls().defaultPositions[jump].y, before.y * 1.5f, 0.1f);
    EXPECT_EQ(Controls().customPositions[jump], Controls().defaultPositions[jump]);
    EXPECT_NEAR(Controls().customPositions[map].x, 2560 - 640 * 1.5f, 0.1f); // as far from its corner as it was
    // This place is 2510 from the right edge of the wide window. In one 1440 wide that would be x
    // -1070, so the button is held at 0. Back at 2560 it must stand at 50 again, so holding it at
    // the edge must not lose the distance that was chosen.
    Controls().customPositions[map] = {50, 360};
    Renderer::SetScreen(1440, 1080, false);
    game.Frames(3);
    EXPECT_EQ(Controls().movableButtons[map]->Position().x, 0) << "it can still be fetched back";
    Renderer::SetScreen(2560, 1080, false);
    game.Frames(3);
    EXPECT_NEAR(Controls().movableButtons[map]->Position().x, 50, 0.1f);
}

TEST_F(TouchControlsTest, AFriendsComboStaysClearOfThemOnAnyScreen) {
    EnterByTouch("Slopes");
    ScriptedPad pad;
    game.Frames(1);
    GameMaster::SetCoopActive(true, Input::Controllers(ControllerType::Joystick).at(0), false);
    const UiRect& combo =
        *UIRoot::Get()->InGameUI()->comboGui.at(1)->FindChild("Base")->FindChild("Burst")->GetComponent<UiRect>();
    // With a height of 720 these are the shapes 16:9, 4:3 and 5:4; the narrower the window, the
    // closer the combo comes to the map button.
    for (const int width : {1280, 960, 900}) {
        Renderer::SetScreen(width, 720, false);
        game.Frames(3);
        EXPECT_LT(combo.Bounds().Max().x, Control("Map")->GetComponent<UiRect>()->Bounds().x) << width;
    }
}

TEST_F(TouchControlsTest, AChallengeStaysBelowTheButtonsOfTheCornerOnAnyScreen) {
    EnterByTouch("Slopes");
    const Ref<SceneObject> slot = UIRoot::Get()->InGameUI()->npcChallengesInteraceObjects.at(0);
    for (const int width : {1280, 960, 900}) {
        Renderer::SetScreen(width, 720, false);
        game.Frames(3);
        // The top edge of the challenge may reach at most 3 units above the bottom edge of the
        // button.
        EXPECT_LT(slot->GetComponent<UiRect>()->Bounds().Max().y,
                  Control("Map")->GetComponent<UiRect>()->Bounds().y + 3)
            << width;
    }
}

TEST_F(TouchControlsTest, SomeButtonsAreThereOnlyWhenTheyAreOfUse) {
    EnterByTouch("Slopes");
    const Ref<SceneObject> swap = Control("SwapWeapon"), use = Control("Use");
    auto& backpack = hero->playerWeaponController->firearmsInBackpack;
    // An empty backpack leaves nothing to swap to, so the swap button goes; one entry is enough to
    // bring it back.
    backpack.clear();
    game.Frames(1);
    EXPECT_FALSE(swap->IsActive() || use->IsActive());
    backpack.emplace_back();
    Controls().useButtonActive = true;
    game.Frames(1);
    EXPECT_TRUE(swap->IsActive() && use->IsActive());
    backpack.clear();
    Controls().useButtonActive = false;
    // Edit mode overrides both reasons to hide them: neither button is of use now, and a key was
    // pressed, which otherwise puts the controls away.
    Controls().editMode = true;
    Hands::SetKey(Key::D, true);
    game.Frames(2);
    EXPECT_TRUE(swap->IsActive() && use->IsActive());
}

TEST_F(TouchControlsTest, CountersStandOnTheButtonsWhileTheseAreSeen) {
    Enter("Slopes");
    InGameUI& hud = *UIRoot::Get()->InGameUI();
    // A copy, because the HUD puts other texts into its list while the controls are shown; the end
    // of the test compares the list with it.
    const std::vector<Ref<Text>> own = hud.grenadesCount;
    Hands::Touch(1, Hands::Finger::Down, {640, 600});
    game.Frames(2);
    EXPECT_TRUE(hud.grenadesCount[0]->GetComponentInParent<AndroidInput>());
    EXPECT_EQ(hud.grenadesCount[0]->text, "3");
    EXPECT_TRUE(hud.grenadesCount[0]->Object().IsActive());
    EXPECT_FALSE(own[0]->Object().IsActive() || hud.grenadesCount[1]->Object().IsActive());
    // Uses up one grenade, so that the HUD's own counter has to show 2 on its return and not the 3
    // it had when it was replaced.
    game.Press("SuperPower2");
    Hands::SetKey(Key::D, true);
    game.Frames(2);
    EXPECT_EQ(hud.grenadesCount, own);
    EXPECT_EQ(own[0]->text, "2");
    EXPECT_TRUE(own[0]->Object().IsActive());
    EXPECT_FALSE(own[1]->Object().IsActive());
}

// What the counter adds to the picture; its button is dim, so that enemies are seen behind it.
TEST_F(TouchControlsTest, CountersCanBeReadOnTheirButtons) {
    EnterByTouch("Slopes");
    game.Seconds(1);
    const InGameUI& hud = *UIRoot::Get()->InGameUI();
    for (const Ref<Text>& counter : {hud.grenadesCount[0], hud.superPowerCount[0]}) {
        // No frame runs between the two pictures, so nothing but the counter can differ.
        const std::vector<uint8_t> with = Renderer::TakePicture();
        counter->SetEnabled(false);
        const std::vector<uint8_t> without = Renderer::TakePicture();
        int most = 0;
        // The bytes are promoted to int before the subtraction, so a darker pixel gives a negative
        // difference and not a wrapped one. The largest difference of a single colour value
        // counts, out of 255.
        for (size_t i = 0; i < with.size(); ++i) most = std::max(most, std::abs(with[i] - without[i]));
        EXPECT_GT(most, 120) << counter->text;
    }
}

TEST(AndroidInputTest, LargeScreensAreTabletsUnlessTheyAreLong) {
    using Type = AndroidInput::Device_Type;
    // The sides are in a ratio of 1.6 here, 2.2 in the second case and 1.33 in the third. The
    // second is too long for a tablet, and the third, though compact, is too small at 7.4. The
    // longer side may come first or second.
    EXPECT_EQ(AndroidInput::DeviceTypeOf({2560, 1600}, 10), Type::Tablet);
    EXPECT_EQ(AndroidInput::DeviceTypeOf({1080, 2400}, 7.5f), Type::Phone);
    EXPECT_EQ(AndroidInput::DeviceTypeOf({2048, 1536}, 7.4f), Type::Phone);
}
}
