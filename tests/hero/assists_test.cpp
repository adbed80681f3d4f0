/*
 * Plays the movement helps in small rooms, with scripted input and real frames. A test enters a
 * room, places the hero relative to a named marker, holds a button and waits until a flag of the
 * hero or the height of his feet shows that the help set in. Heights are compared with the ground
 * measured at the start, so that reading has to come before the hero moves. Tests that loop
 * release their input and let some frames pass, so that one round doesn't leak into the next.
 */
#include "core/settings/game_options.h"
#include "hero_test.h"

// What forgives a near miss: each from start to end.
namespace {
class AssistsTest : public HeroTest {};

TEST_F(AssistsTest, ALowWallIsRunUpAndAHighOneIsNot) {
    Enter("Slopes");
    const float ground = Feet();
    Stand(At("Wall") + Vec3(-2, 0));
    game.Hold("Horizontal");
    // Until gives up after the stated seconds, so the assertion checks both that the help comes
    // and that it comes in time.
    ASSERT_TRUE(game.Until([&] { return hero->wasWallAssistUsed; }, 0.5f));
    EXPECT_GE(Velocity().y, 20);
    // Being on the ground isn't enough here, because the hero may still touch the floor he started
    // from. The height rules that out: the wall's top is 3 up.
    ASSERT_TRUE(game.Until([&] { return hero->isOnGround && Feet() > ground + 2.5f; }, 1.5f));
    game.Frames(1); // the ground is felt just before it is touched
    EXPECT_NEAR(Feet(), ground + 3, 0.1f);
    // The button is still held, so the hero runs on by himself.
    game.Seconds(1); // against the next one, which is higher
    EXPECT_NEAR(Feet(), ground + 3, 0.1f);
    EXPECT_FALSE(hero->wasWallAssistUsed);
}

TEST_F(AssistsTest, WhoSwitchesTheWallAssistOffHasToJump) {
    Enter("Slopes");
    GameOptions::FindInstance()->wallAssistEnabled = false;
    const float ground = Feet();
    Stand(At("Wall") + Vec3(-2, 0));
    game.Hold("Horizontal");
    // The same start and input as in the test before, where the help came within half a second. A
    // whole second without gaining height therefore shows that the option is obeyed.
    game.Seconds(1);
    EXPECT_NEAR(Feet(), ground, 0.1f);
}

TEST_F(AssistsTest, WhoIsHelpedUpInTheAirStepsOntoTheLedgeAndIsNotThrownOverIt) {
    Enter("Floors");
    const float ledge = Feet() + 4.5f;
    // Different run-ups make the hero meet the wall at different points of the same short jump.
    for (float away : {7.f, 7.5f, 8.f}) {
        Stand(At("Ledges") + Vec3(-away, 0));
        game.Hold("Horizontal");
        game.Hold("Jump");
        game.Seconds(0.1f);
        game.Release("Jump");
        ASSERT_TRUE(game.Until([&] { return hero->wasWallAssistUsed; }, 0.5f)) << away;
        const float from = Feet();
        // The ledge is 4.5 above the ground, so the height reached may be at most 5.2: enough to
        // step onto it, too little to fly over it.
        EXPECT_LT(from + Rise(0.4f), ledge + 0.7f) << away;
        game.Release("Horizontal");
        game.Frames(2);
    }
}

TEST_F(AssistsTest, AFallThatWouldJustMissALedgeLandsOnIt) {
    Enter("Floors");
    const Vec3 ledge = At("Ledges") + Vec3(-3.5f, 4.5f); // its left edge
    bool isHelped = false;
    // Each round starts a little farther out, so the falls range from a near miss to a wide one.
    // It isn't fixed which of them gets help, only that at least one does and that the sideways
    // push stays within 4.5.
    for (float missing = 0.3f; missing < 2.5f; missing += 0.1f) {
        Fall(ledge + Vec3(-6 - missing, 6));
        hero->jumpCountNow = 1;
        game.Hold("Horizontal");
        // The comma gathers the flag on each check while only the landing ends the wait. Reading
        // it after the landing could miss a help that was already over.
        game.Until([&] { return isHelped |= hero->wasEdgeAssistUsed, hero->isOnGround; }, 2);
        EXPECT_LE(std::abs(hero->edgeAssistVelocity), 4.5f);
        game.Release("Horizontal");
        game.Frames(2);
    }
    EXPECT_TRUE(isHelped);
}

TEST_F(AssistsTest, AJumpBesideAnOpeningSlidesIntoIt) {
    Enter("Shaft");
    Stand(At("Opening"));
    const float ground = Feet(), from = hero->Position().x;
    game.Hold("Jump");
    ASSERT_TRUE(game.Until([&] { return hero->wasUpAssistVelocityUsed; }, 0.3f));
    // A rise of more than 5 is possible only through the opening, so the height proves that the
    // sideways push came early enough.
    EXPECT_GT(Rise(0.8f) + Feet() - ground, 5); // the ceiling would have stopped it at 3
    EXPECT_GT(hero->Position().x, from + 0.3f);
    EXPECT_FALSE(hero->wasUpAssistVelocityUsed);
}

TEST_F(AssistsTest, OpeningsAreInReachFromAsFarAtAnyFrameRate) {
    Enter("Shaft");
    // The reach ends between 1.3 and 1.7 to the left. Testing one place on either side of 1.5
    // catches a reach that grows or shrinks with the length of a frame.
    for (int framesPerSecond : {30, 60, 144, 240})
        for (float x : {-1.3f, -1.7f}) {
            Stand({x, At("Opening").y, At("Opening").z});
            for (int frame = 0; frame < 3; ++frame) Engine::Frame(1 / float(framesPerSecond)); // steps follow frames
            game.Hold("Jump");
            bool isHelped = false;
            // A quarter of a second at each rate: 7 frames at 30, 60 frames at 240. The flag is
            // gathered in each frame because it may be cleared again before the loop ends.
            for (int frame = 0; frame < framesPerSecond / 4; ++frame) {
                Engine::Frame(1 / float(framesPerSecond));
                isHelped |= hero->wasUpAssistVelocityUsed;
            }
            EXPECT_EQ(isHelped, x > -1.5f) << x << " at " << framesPerSecond;
            EXPECT_EQ(Feet() > At("Opening").y + 3.5f, isHelped) << x << " at " << framesPerSecond;
            game.Release("Jump");
            game.Seconds(1);
        }
}

TEST_F(AssistsTest, CrouchingHalfOverAFloorSlidesOffTheSolidGroundAndDrops) {
    Enter("Floors");
    Stand(At("Brink"));
    const float ground = Feet(), from = hero->Position().x;
    game.Hold("Vertical", -1);
    // The slide has to start before the drop: first the push of 20 sets in, and only then do the
    // feet get past the edge.
    ASSERT_TRUE(game.Until([&] { return hero->jumpDownAssistVelocity == 20; }, 0.3f));
    ASSERT_TRUE(game.Until([&] { return Feet() < ground - 2; }, 1.5f));
    EXPECT_GT(hero->Position().x, from);
}

TEST_F(AssistsTest, AFloorWithALedgeUnderItsEndLetsTheHeroDownThere) {
    Enter("Floors");
    const Vec3 middle = At("Brink") + Vec3(3, 0);
    for (float side : {-1.f, 1.f}) {
        const Ref<SceneObject> ledge = SceneObject::Make("Ledge");
        ledge->AddComponent<BoxCollider>()->size = {0.5f, 0.5f};
        // The ledge lies 2 below the floor and 1.8 to the side, while the hero stands 1 to the
        // same side. Feet 2.5 lower have therefore come down past its centre instead of resting on
        // it.
        ledge->SetPosition(middle + Vec3(side * 1.8f, -2));
        Stand(middle + Vec3(side, 0));
        const float ground = Feet();
        game.Hold("Vertical", -1);
        EXPECT_TRUE(game.Until([&] { return Feet() < ground - 2.5f; }, 0.5f)) << side;
        game.Release("Vertical");
        // It has to be gone before the other side is tried, or that round would have a ledge under
        // both ends.
        DestroyNow(ledge);
    }
}

TEST_F(AssistsTest, WhoComesInFromBelowStopsOnTheFloor) {
    Enter("Floors");
    const Vec3 floor = At("Brink") + Vec3(2, 0);
    // Sets up the middle of a jump by hand: 2.5 below the floor, one jump used, rising at 35 and
    // already marked to stop at the floor. Old movement is cleared first so that it can't mix with
    // these values.
    hero->ResetMovement();
    hero->SetPosition(floor + Vec3(0, -2.5f));
    hero->stopAtOneWayPlatform = true;
    hero->stopAtOneWayPlatformTime = 0;
    hero->jumpCountNow = 1;
    Velocity() = {0, 35};
    ASSERT_TRUE(game.Until([&] { return !hero->stopAtOneWayPlatform; }, 1));
    EXPECT_LT(Feet(), floor.y + 3);
    game.Seconds(0.8f);
    EXPECT_NEAR(Feet(), floor.y, 0.1f);
}

// Else whoever restarts on his way up through a floor flies to the ceiling of the next run's first room.
TEST_F(AssistsTest, WhoIsPlacedElsewhereIsNotLiftedAnyFurther) {
    Enter("Slopes");
    const float ground = Feet();
    hero->stopAtOneWayPlatform = true;
    // He is placed where he already is, so any height gained afterwards could only come from the
    // mark set above.
    Stand(hero->Position());
    game.Seconds(0.3f);
    EXPECT_NEAR(Feet(), ground, 0.1f);
}

TEST_F(AssistsTest, APlacedHeroStandsOnTheGroundBelowWithoutLanding) {
    Enter("Slopes");
    const float ground = Feet();
    hero->SetPosition(hero->Position() + Vec3(0, 8));
    hero->alignWithGround = true;
    // One frame is far too short to fall 8 units, so the feet can be down only because the hero
    // was set there.
    game.Frames(1);
    EXPECT_NEAR(Feet(), ground, 0.07f);
    EXPECT_TRUE(hero->isOnGround);
    hero->SetPosition({0, -60}); // nothing below
    hero->alignWithGround = true;
    game.Frames(1);
    // The request is dropped even when no ground is found, so it can't pull the hero down later.
    EXPECT_FALSE(hero->alignWithGround);
}

TEST_F(AssistsTest, ACrouchLowersTheHeadAndADashLiftsTheFeet) {
    Enter("Slopes");
    const Rect standing = hero->thisCollider->Bounds();
    game.Hold("Vertical", -1);
    game.Frames(4);
    EXPECT_NEAR(hero->thisCollider->Bounds().Max().y, standing.Max().y - 1, 0.05f);
    EXPECT_NEAR(hero->thisCollider->Bounds().Min().y, standing.Min().y, 0.05f);
    game.Release("Vertical");
    // He has to stand upright again before the dash, or its height would be compared with a
    // crouching shape.
    game.Frames(4);
    game.Hold("Dash");
    game.Frames(3);
    EXPECT_NEAR(hero->thisCollider->Bounds().height, standing.height - 0.5f, 0.05f);
    game.Release("Dash");
}

TEST_F(AssistsTest, AStepIsClimbedWhenSomethingAsksForIt) {
    Enter("Slopes");
    Stand(At("Wall") + Vec3(0, 0.05f));
    hero->singleStepJumpHeight = 3.2f; // the wall counts as a step
    hero->movementInput = 1;
    hero->SetPosition({At("Wall").x + 0.5f, Feet()});
    // Called directly, without a frame in between, so the speeds are exactly those the two calls
    // set: 30 while climbing, and a remainder of 2 once it ends.
    hero->MoveUpWhileBlockedByLowGround();
    EXPECT_TRUE(hero->movingUpBlockedOnSmallPlatform);
    EXPECT_EQ(Velocity().y, 30);
    hero->StopMovingUpWhileBlockedByLowGround();
    EXPECT_EQ(Velocity().y, 2);
}
}
