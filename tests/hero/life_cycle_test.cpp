/*
 * Checks that heroes come through interruptions in a sound state: falling out of the room,
 * changing scenes, pauses, a second hero who joins or leaves, control from another device, and
 * damage. The tests often write straight into the hero, for example its position, its speed or its
 * input record, and then step frames so that the game reacts. Those with two heroes switch co-op
 * on first and find the second hero at index 1 of the session's players. Settings changed on the
 * way, such as the time scale, influence the frames that follow.
 */
#include "hero_test.h"

#include "core/game_master.h"
#include "engine/input/scripted_input.h"
#include "engine/physics/physics.h"
#include "engine/time.h"
#include "hazards/check_player_trigger.h"
#include "hero/placing.h"
#include "hero/powers/super_power.h"
#include "presentation/camera/camera_controller.h"
#include "world/world.h"

namespace {
class HeroLifeTest : public HeroTest {};

TEST_F(HeroLifeTest, WhoFallsOutOfTheRoomComesBack) {
    Enter("Slopes");
    const float lowest = World::FindInstance()->currentLevel->lowestColliderYPosition;
    // Five units below the lowest collider, so nothing can catch the hero there and the game
    // itself has to bring it back.
    hero->SetPosition({3, lowest - 5});
    game.Frames(1);
    // The hero may come back up to about one unit to the side of where it fell, but not somewhere
    // else in the room.
    EXPECT_NEAR(hero->Position().x, 3, 1.01f);
    EXPECT_GE(Feet(), lowest - 0.5f);
}

TEST_F(HeroLifeTest, RestsInTheMenuAndComesBackForTheNextRoom) {
    Enter("Slopes");
    Scenes::Load("MainMenu");
    game.Frames(3);
    EXPECT_FALSE(hero->Object().IsActive());
    EXPECT_FALSE(hero->facingRight);
    Scenes::Load("W01_PracticeRoom_Floors");
    game.Seconds(0.5f);
    EXPECT_TRUE(hero->IsActiveAndEnabled());
    EXPECT_TRUE(hero->isOnGround);
}

TEST_F(HeroLifeTest, AFriendWhoCrouchedAsHeLeftComesBackAtFullHeight) {
    Enter("Slopes");
    const Ref<PlatformerCharacter2D> other = LetFriendJoin();
    game.Seconds(0.5f);
    // Measured while the friend stands at rest, as the value that must be restored exactly.
    const Vec3 middle = other->playerCenter->LocalPosition();
    game.Hold("Vertical", -1, 1);
    game.Seconds(0.3f);
    EXPECT_LT(other->playerCenter->LocalPosition().y, middle.y);
    // Co-op ends while the key is still down, so the friend leaves crouched. Releasing the key
    // first would give him the chance to stand up, and the test would prove nothing.
    GameMaster::SetCoopActive(false, {}, false);
    game.Release("Vertical", 1);
    game.Frames(3);
    LetFriendJoin();
    game.Seconds(0.5f);
    // The reference from the first joining is used again, so the test also relies on the second
    // hero being the same object after he left and came back.
    EXPECT_EQ(other->playerCenter->LocalPosition(), middle);
}

TEST_F(HeroLifeTest, TheDeviceInUseDecidesHowTheHeroAimsAndAllOfThemDash) {
    Enter("Slopes");
    auto dashes = [&] {
        game.Frames(3);
        return hero->isDashing;
    };
    ScriptedPad pad;
    game.Frames(2);
    GameMaster::AssignAllControllersToPlayer(0);
    pad.Set("Right Shoulder", 1);
    EXPECT_TRUE(dashes());
    EXPECT_TRUE(hero->usesPad);
    pad.Set("Right Shoulder", 0);
    // Gives the last dash time to end. If it still ran, the next check would pass without the new
    // device having done anything.
    game.Seconds(0.3f);
    Hands::SetKey(Key::LeftShift, true);
    EXPECT_TRUE(dashes());
    EXPECT_FALSE(hero->usesPad);
    Hands::SetKey(Key::LeftShift, false);
    game.Seconds(0.3f);
    Input::TouchControls().Set("RB", 1);
    EXPECT_TRUE(dashes());
    // Touch controls count as a pad here, unlike the keyboard.
    EXPECT_TRUE(hero->usesPad);
    Input::TouchControls().Set("RB", 0);
}

TEST_F(HeroLifeTest, APressInAPauseIsNoJump) {
    Enter("Slopes");
    Time::SetScale(0);
    game.Frames(1);
    game.Hold("Jump");
    game.Frames(2);
    EXPECT_TRUE(hero->blockJumpInput);
    game.Release("Jump");
    // Time has to run again before the last check, since a hero in stopped time would not rise in
    // any case.
    Time::SetScale(1);
    game.Frames(3);
    EXPECT_FALSE(hero->blockJumpInput);
    EXPECT_LT(Rise(0.3f), 0.1f);
}

TEST_F(HeroLifeTest, TwoHeroesAtRestMakeRoomForEachOther) {
    Enter("Floors");
    GameMaster::SetCoopActive(true, {}, false);
    const Ref<PlatformerCharacter2D> other = SessionData::FindInstance()->players[1];
    other->SetPosition(hero->Position() + Vec3(0.5f, 0.1f));
    game.Seconds(1);
    // They start half a unit apart and must end at about two, which is the width of a hero.
    EXPECT_GT(other->Position().x, hero->Position().x + 1.9f);
    EXPECT_TRUE(other->coopMarker->IsActive());
}

TEST_F(HeroLifeTest, NobodyMakesRoomTowardAVentThatPauses) {
    Enter("Floors");
    GameMaster::SetCoopActive(true, {}, false);
    const float x = hero->Position().x;
    game.Put("JungleVent", Vec2(hero->Position()) - Vec2(1.75f, 0));
    // The friend stands to the right, so making room would push the hero to the left, toward the
    // vent 1.75 units away. The hero may give way by no more than 0.1.
    SessionData::FindInstance()->players[1]->SetPosition(hero->Position() + Vec3(0.5f, 0.1f));
    game.Seconds(1);
    EXPECT_GT(hero->Position().x, x - 0.1f);
}

// A boss's card opens while the hero still comes up through the floor, or dashes in.
TEST_F(HeroLifeTest, WhoIsPutSomewhereInAPauseStandsThere) {
    Enter("Floors");
    const Vec3 place = hero->Position();
    // Each entry starts a movement that would carry the hero away from the place if anything of it
    // were left after the pause.
    const std::pair<const char*, std::function<void()>> doings[] = {
        {"lift",
         [&] {
             hero->stopAtOneWayPlatform = true, Velocity() = {0, 35};
         }},
        {"dash", [&] { hero->StartDash(); }},
        {"stomp", [&] { hero->isStomping = true, hero->StartStomp(); }},
    };
    for (const auto& [name, begin] : doings) {
        hero->SetPosition(place + Vec3(0, 4));
        game.Frames(1);
        begin();
        // No frame runs between Pause and UnPause, so PlaceHero has to end the movement itself.
        // With the lift's speed of 35 left over, a single sixtieth of a second would raise the
        // hero by 0.58 units, far above the 0.1 allowed below.
        GameMaster::gm->Pause(hero->Object());
        PlaceHero(*hero, place);
        GameMaster::gm->UnPause(hero->Object());
        EXPECT_LT(Rise(0.5f), 0.1f) << name;
        EXPECT_NEAR(hero->Position().x, place.x, 0.05f) << name;
        EXPECT_FALSE(hero->isDashing || hero->isStomping) << name;
    }
}

TEST_F(HeroLifeTest, AtAWallTwoHeroesShareAPlaceAndNoLongFramePushesThemIntoIt) {
    Enter("Floors");
    const Ref<PlatformerCharacter2D> other = LetFriendJoin();
    const Vec2 belt = hero->Position() + Vec3(0, 1.5f);
    // The ray starts 1.5 units above the feet and finds the wall to the right. The places below
    // are measured back from it.
    const float wall = Physics::Ray(belt, {1, 0}, 100, kWalls).point.x, floor = hero->Position().y;
    // The last argument shifts the hero sideways where there is room: wall - 6 and 2 give wall -
    // 4.
    PlaceHero(*other, {wall - 6, floor}, 2);
    EXPECT_NEAR(other->Position().x, wall - 4, 0.01f);
    PlaceHero(*hero, {wall - 1, floor});
    // Here the same kind of shift would put the middle of the hero at the wall itself, so he stays
    // at wall - 1 and shares the place with the other.
    PlaceHero(*other, {wall - 1, floor}, 1);
    EXPECT_NEAR(other->Position().x, wall - 1, 0.01f);
    game.Frames(2);
    // Very long frames, because a push that grows with the length of a frame could carry a hero
    // into the wall in one step.
    for (int i = 0; i < 5; ++i) Engine::Frame(0.35f);
    EXPECT_LT(std::max(hero->Position().x, other->Position().x), wall - 0.8f);
    EXPECT_GT(std::abs(hero->Position().x - other->Position().x), 1.5f);
}

TEST_F(HeroLifeTest, WhoJoinsLeavesTheCameraAsFarAwayAsTheFightWantsIt) {
    Enter("Floors");
    GameMaster::mainCamera->SetCameraDistance(40, 0, 0);
    LetFriendJoin();
    EXPECT_EQ(GameMaster::mainCamera->GetTargetCameraDistance(), 40);
}

TEST_F(HeroLifeTest, AFriendsHeroIsWhereTheOtherDeviceSays) {
    Enter("Floors");
    GameMaster::SetCoopActive(true, {}, true);
    const Ref<PlatformerCharacter2D> other = SessionData::FindInstance()->players[1];
    other->isLocalPlayer = false;
    for (const float away : {4.f, 1.f, 0.05f}) {
        // Down while the hero is put in place and settles. It goes up again just before a new
        // remotePosition is written, so the one from the last pass is not meant to count in
        // between.
        other->hasReceivedRemotePositionInCurrentLevelYet = false;
        other->SetPosition(hero->Position() + Vec3(4, 0));
        game.Seconds(0.3f);
        other->hasReceivedRemotePositionInCurrentLevelYet = true;
        other->remotePosition = Vec2(other->Position()) + Vec2(away, 0);
        for (int frame = 0; frame < 30; ++frame) {
            other->remotePositionUpdatedTime = 0; // it says so again and again
            game.Frames(1);
        }
        EXPECT_NEAR(other->remotePosition.x - other->Position().x, 0, 0.05f) << away;
    }
}

// Frames may pass before the next news from there.
TEST_F(HeroLifeTest, APressOnTheFriendsDeviceCountsOnce) {
    Enter("Floors");
    GameMaster::SetCoopActive(true, {}, true);
    const Ref<PlatformerCharacter2D> other = SessionData::FindInstance()->players[1];
    other->isLocalPlayer = false;
    game.Frames(2);
    SuperPower& power = *other->superPowers.at(0);
    // Two, so that a press that counted twice would show as 0 and not be hidden by an empty stock.
    power.availableUsages = 2;
    // The test sets these once and does not clear them. The game has to take use back itself, or
    // the same press would count again in the following frames.
    other->userControl->playerInput.superpower = other->userControl->playerInput.use = true;
    game.Frames(3);
    EXPECT_EQ(power.availableUsages, 1);
    EXPECT_FALSE(other->userControl->playerInput.use);
}

TEST_F(HeroLifeTest, SpikesHurtAndThrowTheHeroOut) {
    // Starts without Enter, so hero has to be set here before Fall can use it.
    game.Start("W01_PracticeRoom_Pit");
    game.Seconds(0.5f);
    hero = SessionData::FindInstance()->player;
    const int health = hero->playerData.Health;
    Fall({5, -8});
    ASSERT_TRUE(game.Until([&] { return hero->playerData.Health < health; }, 2));
    EXPECT_GT(Rise(2), 2); // the first blow stops the fall, the next one throws the hero out
}
}
