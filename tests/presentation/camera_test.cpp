/*
 * Plays real rooms and measures what the camera shows: whether heroes stay in view, whether the
 * picture stays inside the room, and how smoothly it moves. CameraTest adds a room loader and two
 * measures to HeroTest, the visible rectangle and the widest sideways step in a frame. Tests that
 * need a calm picture first remove enemies or shaking, hold heroes in place by setting their
 * positions again each frame, and let time pass before they measure. Further tests cover shakes,
 * blood on the glass and the pad's rumble.
 */
#include "../hero/hero_test.h"

#include "combat/damageable_object_enemy.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "engine/input/scripted_input.h"
#include "engine/physics/terrain_path.h"
#include "engine/render/camera.h"
#include "engine/ui/image.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/camera/camera_shake.h"
#include "presentation/camera/gui_camera.h"
#include "ui/hud/in_game_ui.h"

namespace {
class CameraTest : public HeroTest {
protected:
    Ref<CameraController> camera;

    // Has to run before a test uses hero or camera, as it fetches both anew from the room just
    // started.
    void EnterRoom(const std::string& room) {
        game.Start(room);
        game.Frames(3);
        hero = SessionData::FindInstance()->player;
        camera = GameMaster::mainCamera;
        for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(Scenes::Active()))
            DestroyNow(enemy->Object()); // a hit would hold and shake the picture
    }
    Rect Seen() const {
        const Vec2 half = camera->cameraComponent->HalfView(), at = camera->Position();
        return {at.x - half.x, at.y - half.y, half.x * 2, half.y * 2};
    }
    // Plays on, and returns how far the picture moved sideways in a frame at most, in pixels.
    float WidestStep(
        float seconds, const std::function<void()>& beforeEach = [] {}) {
        // The condition returns false every time, so Until runs for the whole duration and serves
        // only as a hook in each frame. beforeEach comes after the measurement and so prepares the
        // next frame.
        float widest = 0;
        game.Until(
            [&, before = camera->Position().x]() mutable {
                const float now = camera->Position().x;
                // Turns world units into pixels of a screen 1280 wide: with 53.3 units in view, a
                // step of 0.5 units is about 12 pixels. The exchange stores the current place for
                // the next call.
                widest = std::max(widest, std::abs(now - std::exchange(before, now)) / Seen().width * 1280);
                beforeEach();
                return false;
            },
            seconds);
        return widest;
    }
};

TEST_F(CameraTest, FollowsTheHeroButNeverOutOfTheRoom) {
    EnterRoom("W01_PracticeRoom_Plain");
    const Rect page = FindObject("F2D_ComicBorder")->GetComponent<TerrainPath>()->Bounds();
    // The view may reach slightly past the page, by 2 units at the sides and 2.5 at the bottom,
    // while the hero's centre must be in it throughout.
    auto expectInside = [&] {
        EXPECT_GT(Seen().Min().x, page.Min().x - 2);
        EXPECT_GT(Seen().Min().y, page.Min().y - 2.5f);
        EXPECT_LT(Seen().Max().x, page.Max().x + 2);
        EXPECT_TRUE(Seen().Contains(hero->playerCenter->Position()));
    };
    expectInside();
    for (float way : {1.f, -1.f}) {
        game.Hold("Horizontal", way);
        const float before = camera->Position().x;
        for (int i = 0; i < 12; ++i) {
            game.Seconds(0.1f);
            expectInside();
        }
        // Multiplying by the direction makes a move to the left count as positive too, so both
        // ways share one check.
        EXPECT_GT((camera->Position().x - before) * way, 5);
    }
}

TEST_F(CameraTest, ARoomOfOneCellIsSeenWholeAndTheHudLiesAboveItsOpenSpace) {
    constexpr float kRock = 3, kHud = 3.75f; // units: two rows of a drawing, and 90 of 720 pixels
    EnterRoom("W01_PracticeRoom_Fight");
    const Rect page = FindObject("F2D_ComicBorder")->GetComponent<TerrainPath>()->Bounds();
    // Aiming at either end of the screen's height pulls the view up or down as far as the mouse
    // can, and the room must stay well framed in both cases.
    for (float aimHeight : {0.f, 719.f}) {
        Hands::MoveMouse({900, aimHeight});
        game.Seconds(0.6f);
        EXPECT_LT(Seen().Min().y, page.Min().y + 0.1f);
        EXPECT_GT(Seen().Max().y - kHud, page.Max().y - kRock);
    }
}

TEST_F(CameraTest, TwoHeroesShareThePicture) {
    EnterRoom("W01_PracticeRoom_Plain");
    ScriptedPad pad;
    // The new pad is noticed only after some frames; without them the list of joysticks could be
    // empty and at(0) would throw.
    game.Frames(2);
    GameMaster::SetCoopActive(true, Input::Controllers(ControllerType::Joystick).at(0), false);
    const Ref<PlatformerCharacter2D> second = SessionData::FindInstance()->players.at(1);
    second->SetPosition({2, 0});
    game.Seconds(2);
    EXPECT_TRUE(Seen().Contains(hero->playerCenter->Position()));
    EXPECT_TRUE(Seen().Contains(second->playerCenter->Position()));
    EXPECT_NEAR(camera->Position().x, (hero->Position().x + second->Position().x) / 2, 4);

    // The one who is left aims with his pad, and the other one's mouse means nothing any more.
    GameMaster::gm->KillPlayer(hero);
    // Indexed by isRight: the camera's place with the mouse left of the screen's middle and right
    // of it. If the dead hero's mouse still counted, the two would differ.
    float seenFrom[2];
    for (const bool isRight : {false, true}) {
        Hands::MoveMouse({isRight ? 700.f : 580.f, 300});
        game.Seconds(3);
        seenFrom[isRight] = camera->Position().x;
    }
    EXPECT_NEAR(seenFrom[0], seenFrom[1], 0.5f);
}

TEST_F(CameraTest, DrawsBackForTwoWhoAreFarApart) {
    EnterRoom("W01_Room_31_21_01"); // three cells wide
    const float usual = Seen().width;
    GameMaster::SetCoopActive(true, {}, false);
    const Ref<PlatformerCharacter2D> second = SessionData::FindInstance()->players.at(1);
    // Sets both positions anew in each of 180 frames, so that neither hero falls or drifts while
    // the camera eases to its new distance.
    auto stand = [&](float apart) {
        for (int i = 0; i < 180; ++i) {
            hero->SetPosition({-30, 0});
            second->SetPosition({-30 + apart, 0});
            game.Frames(1);
        }
    };
    stand(50);
    EXPECT_TRUE(Seen().Contains(hero->playerCenter->Position()));
    EXPECT_TRUE(Seen().Contains(second->playerCenter->Position()));
    stand(-8); // on his other side there can be rock
    EXPECT_NEAR(Seen().width, usual, 0.3f);
}

TEST_F(CameraTest, WhoeverOfTwoRunsAwayStaysInThePicture) {
    EnterRoom("W01_Room_31_21_01"); // three cells wide
    LetFriendJoin();
    const auto& heroes = SessionData::FindInstance()->players;
    // One hero stays at -45 while the other moves away by a quarter unit a frame, and then they
    // swap roles, because the camera must not favour the first player.
    for (const size_t runner : {0u, 1u})
        for (float way = 0; way < 90; way += 0.25f) { // as fast as they run
            for (const size_t one : {0u, 1u}) heroes[one]->SetPosition({-45 + (one == runner ? way : 0), 0});
            game.Frames(1);
            ASSERT_TRUE(Seen().Contains(heroes[runner]->playerCenter->Position())) << runner << " after " << way;
        }
}

TEST_F(CameraTest, ThePictureOfTwoGlidesWhateverHappensToThem) {
    constexpr float kCalm = 15; // pixels a frame
    EnterRoom("W01_Room_31_21_01");
    // A shake would count as movement in WidestStep and hide what is measured here.
    GameOptions::FindInstance()->cameraShakeModifier = 0;
    const Ref<PlatformerCharacter2D> second = LetFriendJoin();
    Vec3 place(-12, 0); // in the air in each variant of the room
    const auto stay = [&] {
        hero->SetPosition(place);
        second->SetPosition(place + Vec3(40, 0));
    };
    Hands::MoveMouse({1200, 300});
    // The result is ignored; these 3 seconds only let the camera settle on two heroes before
    // anything is measured.
    WidestStep(3, stay);
    Hands::MoveMouse({80, 300});
    EXPECT_LT(WidestStep(1, stay), kCalm) << "one aims the other way";
    // stay reads place by reference, so raising it first moves both heroes 1 unit further in each
    // frame.
    const auto throwAside = [&] { ++place.x, stay(); };
    EXPECT_LT(WidestStep(0.2f, throwAside), kCalm) << "both are thrown aside";
    GameMaster::gm->KillPlayer(second);
    EXPECT_LT(WidestStep(3, stay), kCalm) << "one dies";
    EXPECT_NEAR(camera->Position().x, hero->Position().x, 12);
}

TEST_F(CameraTest, ThePictureDoesNotLeapWhenAPlayerMovesAgain) {
    EnterRoom("W01_PracticeRoom_Plain");
    for (auto [ahead, frames] : {std::pair(8.f, 180), {-8.f, 30}}) // at last he aims behind his back
        for (int frame = 0; frame < frames; ++frame) {
            const Vec2 aim = hero->playerCenter->Position() + Vec3(ahead, 0);
            // Shifts the pointer by one pixel in every other frame, so that the mouse never rests
            // while the aim stays practically the same.
            Hands::MoveMouse(camera->cameraComponent->WorldToScreen(aim) + Vec2(0, float(frame % 2)));
            game.Frames(1);
        }
    // Leaves the mouse still long enough for the camera to treat the player as idle. The move of 2
    // pixels ends that, and the picture must not make up for the difference at once.
    game.Seconds(5);
    Hands::MoveMouse(Input::Pointer() + Vec2(0, 2));
    EXPECT_LT(WidestStep(0.3f), 15);
}

TEST_F(CameraTest, WhoeverComesIntoARoomFromBelowFindsThePictureAtRest) {
    EnterRoom("W01_Room_13_20_02"); // three cells high
    const auto stay = [&](float height, int frames) {
        for (; frames > 0; --frames) {
            hero->SetPosition({0, height});
            const Vec2 aim = hero->playerCenter->Position() + Vec3(8, 0);
            Hands::MoveMouse(camera->cameraComponent->WorldToScreen(aim) + Vec2(0, float(frames % 2)));
            game.Frames(1);
        }
        return camera->Position().y;
    };
    const float below = stay(-20, 120);
    // Called while the hero is still below; the jump shows in the next frame, after stay has put
    // him at the new height. Without it the camera would glide up those 20 units.
    camera->GoToTargetPosition();
    const float atOnce = stay(0, 1);
    EXPECT_GT(atOnce, below + 10);
    // Compares the place after one frame with the one after 120 more, to show that the first frame
    // has already brought the camera nearly to its end.
    EXPECT_NEAR(atOnce, stay(0, 120), 2); // only the look ahead takes its time
}

TEST_F(CameraTest, ACellFillsTheScreenAndAFightIsSeenFromFartherAway) {
    Enter("Slopes");
    camera = GameMaster::mainCamera;
    EXPECT_NEAR(Seen().width, 53.3f, 0.5f);
    const Vec3 border = camera->_min;
    camera->SetCameraDistance(25, 0, 0.5f);
    game.Seconds(3);
    EXPECT_GT(Seen().width, 60);
    // A wider view has to keep its middle further from the room's edge, so the left limit moves to
    // the right along with the distance.
    EXPECT_GT(camera->_min.x, border.x + 1);
    // The tiny duration is over within a single frame, so the distance and the border have to be
    // back exactly, not just nearly.
    camera->SetCameraDistance(CameraController::baseCameraDistance, 0, 0.0001f);
    game.Frames(1);
    EXPECT_EQ(camera->currentCameraDistance, 15);
    EXPECT_EQ(camera->_min, border);
}

TEST_F(CameraTest, TheStrongerShakeWinsAndAPauseHoldsItStill) {
    Enter("Slopes");
    camera = GameMaster::mainCamera;
    const Ref<CameraShake> shake = camera->GetComponent<CameraShake>();
    game.Seconds(1);
    const Vec3 rest = camera->Position();
    shake->DoShake(1, 0.32f);
    // The weaker shake would last 5 seconds. If it replaced or prolonged the stronger one, Shaking
    // would still be true at the end of the test.
    shake->DoShake(0.2f, 5);
    game.Frames(1);
    EXPECT_NE(camera->Position(), rest);
    EXPECT_EQ(camera->Position().z, rest.z);
    GameMaster::gm->Pause(GameMaster::gm->Object());
    game.Frames(2);
    const Vec3 paused = camera->Position();
    // Together with the frames before, this exceeds the 0.32 seconds of the shake: its time runs
    // out during the pause even though the picture stands still.
    game.Seconds(0.4f);
    EXPECT_EQ(camera->Position(), paused);
    EXPECT_FALSE(shake->Shaking);
}

TEST_F(CameraTest, ShakesDoNotCarryThePictureAway) {
    EnterRoom("W01_PracticeRoom_Plain");
    game.Seconds(2); // then the camera no longer follows a hero who stands still
    const Vec3 rest = camera->Position();
    // A shot comes every 0.1 seconds while a shake lasts 0.32, so the shakes overlap. If each took
    // the shaken place as its starting point, the offsets would add up; instead they must stay
    // within 1 unit and vanish completely.
    for (int shot = 0; shot < 60; ++shot) {
        camera->GetComponent<CameraShake>()->DoShake(1, 0.32f);
        game.Seconds(0.1f);
        ASSERT_LE(Vec2(camera->Position() - rest).Length(), 1) << "after " << shot << " shots";
    }
    game.Seconds(0.5f);
    EXPECT_EQ(camera->Position(), rest);
}

TEST_F(CameraTest, TheHudIsBackInItsPlaceAfterAShakeThatAPauseCutShort) {
    Enter("Slopes");
    SceneObject& hud = GameMaster::gm->inGameUi->Object();
    // Read before the shake starts, since this is the place the HUD has to return to even when the
    // pause falls into the middle of the shaking.
    const Vec3 place = hud.LocalPosition();
    GameMaster::gm->inGameUi->GuiShake(8);
    game.Frames(2);
    EXPECT_NE(hud.LocalPosition(), place);
    GameMaster::gm->Pause(GameMaster::gm->Object());
    game.Seconds(0.4f);
    GameMaster::gm->UnPause(GameMaster::gm->Object());
    game.Frames(2);
    EXPECT_EQ(hud.LocalPosition(), place);
}

TEST_F(CameraTest, ExplosionsShakeByTheirDistance) {
    Enter("Slopes");
    const Ref<CameraShake> shake = GameMaster::mainCamera->GetComponent<CameraShake>();
    // The full 1.2 holds up to a distance of 15, half of it is left at 24, and nothing at 40.
    for (auto [distance, intensity] : {std::pair(0.f, 1.2f), {15.f, 1.2f}, {24.f, 0.6f}, {40.f, 0.f}}) {
        game.Seconds(0.5f);
        // The camera keeps the last intensity, so it is cleared; otherwise the case that expects 0
        // would still see the value of the blast before.
        shake->ShakeIntensity = 0;
        Ref<SceneObject> blast = SceneObject::Make("Blast");
        blast->SetPosition(hero->Position() + Vec3(distance, 0));
        blast->AddComponent(*ClassInfo::Find("ScreenShaking"));
        game.Seconds(0.7f); // it waits a little, and then shakes only once
        EXPECT_NEAR(shake->ShakeIntensity, intensity, 0.02f) << distance;
        Destroy(blast);
    }
}

TEST_F(CameraTest, AnAreaCanHoldThePicture) {
    EnterRoom("W01_PracticeRoom_Plain");
    Ref<SceneObject> area = SceneObject::Make("Area"), place = SceneObject::Make("Place");
    place->SetPosition({-1, -4});      // the hero stays in the picture all the same
    camera->Object().SetActive(false); // as on the title page, from where the first rooms are loaded
    Component& zone = area->AddComponent(*ClassInfo::Find("CameraInArea"));
    camera->Object().SetActive(true);
    // The fields are found by name and come back as untyped pointers, so the types in the casts
    // must be exactly those of the fields.
    const int kFixed = 1;
    *static_cast<int*>(zone.Class().Fields().Find("type")->In(&zone)) = kFixed;
    *static_cast<Ref<SceneObject>*>(zone.Class().Fields().Find("cameraPosition")->In(&zone)) = place;
    zone.Class().Call(zone, "StartCameraInArea");
    game.Seconds(1.5f);
    EXPECT_NEAR(camera->Position().x, -1, 0.1f);
    EXPECT_NEAR(camera->Position().y, (camera->_min.y + camera->_max.y) / 2, 0.1f); // the borders win
    zone.Class().Call(zone, "EndCameraInArea");
    // Once the area has let go, the camera must follow the hero again: he walks left, and the
    // picture has to leave the place where it was held.
    game.Hold("Horizontal", -1);
    game.Seconds(0.8f);
    EXPECT_LT(camera->Position().x, -9);
}

TEST_F(CameraTest, ThePictureComesToRestGentlyWhereWhatItShowsLiesBeyondTheBorders) {
    EnterRoom("W01_Room_31_21_01"); // three cells wide
    Ref<SceneObject> shown = SceneObject::Make("Shown");
    shown->SetPosition({200, 0});
    const float before = camera->Position().x;
    camera->otherTarget = shown;
    float speed = 0;
    for (int frame = 0; frame < 120; ++frame) {
        const float at = camera->Position().x;
        game.Frames(1);
        // Allows the speed to fall by a fifth and 0.05 units per frame: after a step of 1 unit the
        // next must be longer than 0.75. A camera that runs into the border at full speed and
        // stops dead would fail.
        const float slowest = 0.8f * speed - 0.05f; // units in a frame
        speed = camera->Position().x - at;
        EXPECT_GT(speed, slowest) << "in frame " << frame;
    }
    // Makes sure that the camera has moved at all, as one that stands still would pass the check
    // on its speed.
    EXPECT_GT(camera->Position().x, before + 10);
}

TEST_F(CameraTest, BloodRunsOffTheGlassWithinASecond) {
    Enter("Slopes");
    GuiCamera& glass = *GameMaster::gm->guiCamera;
    glass.BloodOnCamera(hero);
    game.Seconds(0.5f);
    // The stain fades evenly over a second, so half of it is left after 0.5 seconds; after 1.1
    // seconds it has to be gone.
    EXPECT_NEAR(glass.cameraBlood->color.a, 0.5f, 0.05f);
    EXPECT_EQ(glass.cameraBlood->sprite, glass.bloodAll);
    game.Seconds(0.6f);
    EXPECT_FALSE(glass.isBlood);
    GameOptions::noBloodMode = true;
    glass.BloodOnCamera(hero);
    EXPECT_EQ(glass.cameraBlood->sprite, glass.noBloodMode);
    // The option is static and outlives this test, so it is put back for the tests that follow.
    GameOptions::noBloodMode = false;
}

TEST_F(CameraTest, TwoHeroesBleedOnTheirOwnSides) {
    Enter("Slopes");
    GuiCamera& glass = *GameMaster::gm->guiCamera;
    // The sign of the scale tells whether the picture is mirrored. The loop below goes on until it
    // is, so the later check proves that a hit on the first of two heroes turns it back to his
    // side.
    auto width = [&] { return glass.cameraBlood->Object().LocalScale().x; };
    while (width() > 0) glass.BloodOnCamera(hero); // alone, it is mirrored now and then
    ScriptedPad pad;
    game.Frames(2);
    GameMaster::SetCoopActive(true, Input::Controllers(ControllerType::Joystick).at(0), false);
    glass.BloodOnCamera(hero);
    EXPECT_GT(width(), 0);
    EXPECT_EQ(glass.cameraBlood->sprite, glass.bloodPlayer1);
}

TEST_F(CameraTest, RumblesAddUpToTheStrongestOne) {
    Enter("Slopes");
    VibrationsManager& rumble = *hero->vibrationsManager;
    // Steps the rumble by hand, without playing any frames, and returns the last strength. It
    // makes one call more than the frames asked for, so level(0) still processes once.
    auto level = [&](float seconds) {
        const int frames = Round(seconds * 60);
        float now = rumble.ProcessVibrations();
        for (int i = 0; i < frames; ++i) now = rumble.ProcessVibrations();
        return now;
    };
    rumble.Vibrate(1, 2, 0, true);
    rumble.Vibrate(0.4f, 0.5f, 0, false);
    // Two rumbles of 1 and 0.4 give 1, not 1.4: the strongest counts, and they aren't summed.
    EXPECT_EQ(level(0), 1);
    EXPECT_EQ(level(0.9f), 1);
    EXPECT_NEAR(level(0.6f), 0.75f, 0.03f);
    // By now more than 2 seconds of steps have passed, the length of the longer rumble, so both
    // must have been removed from the list.
    level(0.6f);
    EXPECT_TRUE(rumble.activeVibrations.empty());

    GameOptions& options = *GameOptions::FindInstance();
    options.vibrationsLevel = GameOptions::VibrationsLevel::Low;
    // At the low level, 0.19 is too weak to be taken in, 0.2 still is, and 0.8 is halved to 0.4.
    // That leaves two entries, and the last is at index 1.
    for (float intensity : {0.19f, 0.2f, 0.8f}) rumble.Vibrate(intensity);
    ASSERT_EQ(rumble.activeVibrations.size(), 2u);
    EXPECT_EQ(rumble.activeVibrations[1].intensity, 0.4f);
    options.vibrationsLevel = GameOptions::VibrationsLevel::Disabled;
    // Empties the list first, so that an empty list afterwards shows that Vibrate added nothing.
    rumble.Clear();
    rumble.Vibrate(1);
    EXPECT_TRUE(rumble.activeVibrations.empty());
}
}
