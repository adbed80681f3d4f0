/*
 * Drives a running practice room and reads the bubble over the hero to check which hint shows,
 * when it goes, where it lies and whose buttons it names. The tests set game state directly, let
 * frames pass so that the popup takes it in, and then compare its text or bounds. Within a test
 * the steps build on each other, so their order matters. The last test covers the popups that
 * belong to things in the world instead of the hero.
 */
#include "ui/popups/action_popups.h"

#include "combat/melee_weapon.h"
#include "combat/player_weapon_controller.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/input/scripted_input.h"
#include "engine/physics/collider.h"
#include "engine/render/camera.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "presentation/camera/camera_controller.h"
#include "world/world.h"
#include "world/world_generator.h"
#include "world/world_map.h"

#include <gtest/gtest.h>

namespace {
class HintTest : public testing::Test {
protected:
    GameBench game;
    Ref<PlatformerCharacter2D> hero;
    Ref<PlayerActionPopup> popup;
    Ref<GameData> data;
    Ref<World> world;

    void SetUp() override {
        game.Start("W01_PracticeRoom_Slopes");
        game.Seconds(0.5f);
        hero = SessionData::FindInstance()->player;
        popup = hero->GetComponentInChildren<PlayerActionPopup>(kInactiveToo);
        data = GameData::FindInstance();
        world = World::FindInstance();
        world->worldMap = SceneObject::Make("Map")->AddComponent<WorldMap>();
        // With a gun in the backpack the hint about swapping weapons would compete with the
        // others, so a test that wants it adds one itself.
        hero->playerWeaponController->firearmsInBackpack.clear();
    }
    // Each call moves the game on by two frames, which counts in tests that measure time. A hidden
    // bubble gives an empty string, whatever text it held last.
    std::string Hint() {
        game.Frames(2);
        return popup->canvasObject->IsActive() ? popup->textToShowSet : "";
    }
    void PutInDeadEnd() { // with nothing else to do
        world->worldMap->canShowMap = true;
        world->worldGenerator = std::make_shared<WorldGenerator>(*world); // of a room without openings
        world->currentLevel->numTimesWasLeft = hero->teleportUsagesCounter = 1;
    }
    // The offset counts from the hero's centre point and not from his position.
    Ref<SceneObject> PutEnemy(Vec2 fromHero) {
        Ref<SceneObject> enemy = SceneObject::Make("Enemy");
        enemy->layer = Layers::Find("Enemy");
        enemy->AddComponent<BoxCollider>()->isTrigger = true;
        enemy->SetPosition(hero->FindPlayerCenterPoint()->Position() + Vec3(fromHero));
        return enemy;
    }
};

TEST_F(HintTest, AHintIsGoneInTheFrameInWhichItsReasonGoes) {
    PutInDeadEnd();
    ASSERT_NE(Hint(), "");
    // The world comes in as a parameter because a coroutine keeps its parameters in its own frame,
    // while a lambda's captures would be gone with the lambda.
    const auto goOn = [](Ref<World> page) -> Routine { // as when the hero walks into the next room
        co_await NextFrame();
        page->currentLevel->hasPackage = true;
    };
    world->StartRoutine(goOn(world));
    // One frame and a direct look at the bubble. Hint() would run two frames and so miss a bubble
    // that goes one frame late.
    game.Frames(1);
    EXPECT_FALSE(popup->canvasObject->IsActive());
}

// Reasons for hints are piled up, and each new one has to win over those still standing: fast
// travel gives way to swapping weapons, that to the melee attack, and the tutorial's map hint
// comes before what is left.
TEST_F(HintTest, TheFirstRuleThatHasSomethingToSayIsShown) {
    EXPECT_EQ(Hint(), "");

    PutInDeadEnd();
    world->currentLevel->numTimesWasLeft = 0;
    EXPECT_EQ(Hint(), "") << "nobody travels before he has left the first room";
    world->currentLevel->numTimesWasLeft = 1;
    EXPECT_EQ(Hint(), "#Show Map#\nFast travel");
    world->currentLevel->hasPackage = true;
    EXPECT_EQ(Hint(), "");
    world->currentLevel->hasPackage = false;

    hero->playerWeaponController->firearmsInBackpack.push_back({});
    EXPECT_EQ(Hint(), "#Swap Weapons# Swap weapon");
    hero->isNearPackage = world->currentLevel->hasPackage = true; // its own bubble would lie under this one
    EXPECT_EQ(Hint(), "");
    hero->isNearPackage = world->currentLevel->hasPackage = false;

    hero->meleeWeapon = SceneObject::Make("Blade")->AddComponent<MeleeWeapon>();
    // The same 60 is long enough for somebody without melee kills and too short for somebody with
    // 20, which the lines below check by changing the kills alone.
    popup->timeSinceLastMeleeAttack = 60;
    game.Put("GrenadeBox", Vec2(hero->Position()) + Vec2(3, 0.5f));
    EXPECT_NE(Hint(), "#Melee Attack# Melee attack") << "it would blow up in the hero's face";
    Ref<SceneObject> enemy = PutEnemy({3, 0});
    EXPECT_EQ(Hint(), "#Melee Attack# Melee attack");
    data->heroStats[StatsNames::MeleeKills] = 20; // the better one is, the rarer it comes
    EXPECT_NE(Hint(), "#Melee Attack# Melee attack");
    data->heroStats[StatsNames::MeleeKills] = 0;
    EXPECT_EQ(Hint(), "#Melee Attack# Melee attack");
    enemy->SetPosition(hero->Position() - Vec3(0, 5)); // in the ground
    // More than a second may pass here, so the hint needn't go in the very frame in which the
    // enemy is out of reach.
    game.Seconds(1.1f);
    EXPECT_NE(Hint(), "#Melee Attack# Melee attack");

    data->currentTutorialStep = 1;
    EXPECT_EQ(Hint(), "#Show Map# Map");
    world->currentLevel->isSecretLevel = true;
    EXPECT_EQ(Hint(), "");
    world->currentLevel->isSecretLevel = false;
    EXPECT_EQ(Hint(), "#Show Map# Map");
    hero->isDead = true;
    EXPECT_EQ(Hint(), "");
}

TEST_F(HintTest, WhoeverComesToAnOpeningFirstLearnsForWhomItWaits) {
    // The wish is set again before each frame, and no frame runs after the last one, so two calls
    // in a row count as one unbroken push.
    const auto push = [&](float seconds) { // the opening says so in every frame
        for (float left = seconds; left > 0; left -= GameBench::kFrame) {
            hero->wantsToLeaveLevel = true;
            game.Frames(1);
        }
        return popup->canvasObject->IsActive() ? popup->textToShowSet : "";
    };
    EXPECT_EQ(push(2), "") << "nobody waits for a hero who is alone";
    GameMaster::SetCoopActive(true, {}, false);
    game.Seconds(1);
    EXPECT_EQ(push(0.8f), "") << "a friend is often right behind";
    // Together with the push before it this makes 1.3 seconds, so the hint has to start somewhere
    // between 0.8 and 1.3.
    EXPECT_EQ(push(0.5f), "Wait for your friend");
    game.Seconds(0.5f);
    EXPECT_EQ(Hint(), "");
}

TEST_F(HintTest, AHintIsWholeAtThePicturesEdge) {
    data->currentTutorialStep = 1;
    Camera& camera = *Camera::Main();
    for (const float side : {-1.f, 1.f}) {
        GameMaster::mainCamera->SetEnabled(false);
        // With side -1 the camera stands half a view to the right of the hero, which puts him at
        // the picture's left edge; with 1 he is at the right edge.
        camera.Object().SetPosition(hero->Position() - Vec3(side * camera.HalfView().x, 0, -camera.Position().z));
        ASSERT_NE(Hint(), "");
        const Rect bubble = popup->canvasObject->GetComponent<UiRect>()->Bounds();
        // The bubble's farther side has to lie within the picture. With half a view of 10 and a
        // bubble 4 wide, its centre may be about 8 from the middle.
        EXPECT_LT(std::abs(bubble.Center().x - camera.Position().x) + bubble.width / 2, camera.HalfView().x + 0.01f);
    }
    // Now the hero is at the upper edge. The limit of 0.8 of the half height below keeps the top
    // tenth of the picture free.
    camera.Object().SetPosition(hero->Position() - Vec3(0, camera.HalfView().y, -camera.Position().z));
    // Called for its two frames, in which the bubble moves to its new place.
    Hint();
    const Rect bubble = popup->canvasObject->GetComponent<UiRect>()->Bounds();
    EXPECT_LT(bubble.Max().y - camera.Position().y, 0.8f * camera.HalfView().y) << "the HUD covers it";
}

TEST_F(HintTest, NoHeroesHintCoversTheOthers) {
    GameMaster::SetCoopActive(true, {}, false);
    game.Frames(2);
    PlatformerCharacter2D& second = *SessionData::FindInstance()->players.at(1);
    const Ref<PlayerActionPopup> others = second.GetComponentInChildren<PlayerActionPopup>(kInactiveToo);
    world->isTutorial = true; // lessons say which hints are shown
    GameMaster::mainCamera->SetEnabled(false);
    Camera& camera = *Camera::Main();
    const Vec3 place = hero->Position() + Vec3(0, 6);
    for (const float below : {0.f, 0.8f}) // where the first hero is: in the picture's middle, and at its upper edge
        for (const char* hint : {"#Jump# Jump", "#Show Map#\nFast travel"})
            for (const Vec2 apart : {Vec2(0, 0), Vec2(0.5f, -1.5f), Vec2(-1, -0.5f), Vec2(1, 1)}) {
                // Lowering the camera by 0.8 of half a view shows the heroes that far above the
                // middle.
                camera.Object().SetPosition({place.x, place.y - below * camera.HalfView().y, camera.Position().z});
                popup->SetPopupText(hint);
                others->SetPopupText("#Jump# Jump");
                for (int frame = 0; frame < 2; ++frame) { // they fall
                    hero->SetPosition(place);
                    second.SetPosition(place + Vec3(apart));
                    game.Frames(1);
                }
                const Rect one = popup->canvasObject->GetComponent<UiRect>()->Bounds();
                const Rect two = others->canvasObject->GetComponent<UiRect>()->Bounds();
                // Two rectangles are apart if one lies wholly to the left, right, below or above
                // the other; touching edges are allowed.
                EXPECT_TRUE(one.Max().x <= two.x || two.Max().x <= one.x || one.Max().y <= two.y ||
                            two.Max().y <= one.y)
                    << hint << " at " << apart.x << ", " << apart.y << (below > 0 ? " below the HUD" : "");
            }
}

TEST_F(HintTest, TheGunIsMentionedForTenSeconds) {
    world->worldMap->canShowMap = true;
    hero->playerWeaponController->firearmsInBackpack.push_back({});
    game.Seconds(9);
    EXPECT_NE(Hint(), "");
    // Brings the time to about 10.5 seconds, past the ten. Assigning a weapon afterwards has to
    // bring the hint back.
    game.Seconds(1.5f);
    EXPECT_EQ(Hint(), "");
    hero->playerWeaponController->AssignNewWeapon(hero->playerWeaponController->firearms.at(0), 1);
    EXPECT_NE(Hint(), "");
}

TEST_F(HintTest, ButtonsAreThoseOfTheDeviceInHand) {
    data->currentTutorialStep = 1;
    Hands::SetKey(Key::D, true);
    game.Frames(2);
    Hands::SetKey(Key::D, false);
    EXPECT_EQ(Hint(), "#Show Map# Map");
    // textToShowSet keeps the action's name between its # signs, whereas the text component holds
    // the icon put in its place, so the device's icon set has to be looked up here.
    EXPECT_NE(popup->popupText->text.find("KeyIcons_PC"), std::string::npos) << popup->popupText->text;
    // Made only now, so that no scripted pad exists during the keyboard's half of the test.
    ScriptedPad pad;
    game.Frames(2);
    pad.Set("A", 1);
    game.Frames(4);
    EXPECT_EQ(Hint(), "#Quick View Map# Hold for the map");
    EXPECT_NE(popup->popupText->text.find("KeyIcons_XboxOne"), std::string::npos) << popup->popupText->text;
    // The next step ends the lesson's map hint, which would otherwise hide the one for the dead
    // end.
    data->currentTutorialStep = 2;
    PutInDeadEnd();
    EXPECT_EQ(Hint(), "#Quick View Map#\nFast travel");
}

TEST_F(HintTest, ThingsSpeakToThoseWhoPlayHere) {
    Ref<ActionPopUp> thing = SceneObject::Make("Barrel")->AddComponent<ActionPopUp>();
    game.Frames(2);
    hero->isLocalPlayer = false;
    thing->EnablePopUp(hero, "#Use2# Push");
    EXPECT_FALSE(thing->actionPopUp->IsActive());
    hero->isLocalPlayer = true;
    thing->EnablePopUp(hero, "#Use2# Push");
    EXPECT_TRUE(thing->actionPopUp->IsActive());
    EXPECT_NE(thing->actionText->text.find("<sprite"), std::string::npos);
    // An empty text hides the bubble, so no separate call is needed to take it away.
    thing->SetPopupText(hero, "");
    EXPECT_FALSE(thing->actionPopUp->IsActive());
}
}
