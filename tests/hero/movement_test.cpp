/*
 * Pins down how the hero runs, jumps, drops and stands, and checks that the result does not depend
 * on the frame rate. The first tests use the fixture, hold or press actions and compare speed and
 * height with fixed numbers. Further down, EndOf plays a table of written inputs at a chosen frame
 * rate in a game of its own, and the last test feeds in random input and watches the bounds of the
 * room. Numbers that are counted per frame depend on the length of the bench's frames.
 */
#include "hero_test.h"

#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "core/time_manager.h"
#include "engine/animation/animator.h"
#include "engine/input/scripted_input.h"
#include "engine/log.h"
#include "hero/powers/hand_over.h"

#include <cstring>
#include <random>
#include <sstream>

// How the hero feels under the fingers. Whoever changes a number here has played it.
namespace {
class MovementTest : public HeroTest {};

TEST_F(MovementTest, AJumpIsAsHighAsTheButtonIsHeld) {
    Enter("Slopes");
    game.Hold("Jump");
    EXPECT_NEAR(Rise(1.2f), 6.5f, 0.1f);
    game.Release("Jump");
    game.Seconds(0.3f);
    game.Press("Jump");
    // A tap gives a jump between 0.8 and 3.2 units, less than half of the 6.5 units above. The
    // rise is therefore cut when the button comes up early.
    const float hop = Rise(1.2f);
    EXPECT_GT(hop, 0.8f);
    EXPECT_LT(hop, 3.2f);
}

TEST_F(MovementTest, LettingGoOnTheWayDownDoesNotSlowTheFall) {
    Enter("Slopes");
    game.Hold("Jump");
    // The button is let go only once the hero is clearly falling. Before that, letting go is meant
    // to slow it, and the test would measure something else.
    ASSERT_TRUE(game.Until([&] { return Velocity().y < -8; }, 1));
    game.Release("Jump");
    game.Frames(3);
    EXPECT_LT(Velocity().y, -10);
}

TEST_F(MovementTest, TimeShiftsWithTheFasterOfTwoHeroes) {
    Enter("Slopes");
    GameMaster::SetCoopActive(true, {}, false);
    GameData::FindInstance()->gameMode = GameData::GameMode::TimeShift;
    const auto speed = [&] { return hero->userControl->timeManager->specialModeModifier; };
    for (int player : {0, 1}) {
        // Long enough for time to slow down again after the other player's run, so each player has
        // to speed it up alone.
        game.Seconds(2);
        EXPECT_FLOAT_EQ(speed(), 0.1f) << "both rest";
        game.Hold("Horizontal", 1, player);
        game.Frames(3);
        EXPECT_EQ(speed(), 1) << "player " << player;
        game.Release("Horizontal", player);
    }
}

TEST_F(MovementTest, AShortPressWaitsInTheRecordForTheFriend) {
    Enter("Slopes");
    Platformer2DUserControl::PlayerInput& record = hero->userControl->playerInput;
    record.Clear();
    game.Press("Jump");
    game.Frames(4);
    // The button is up again by now, yet the record still holds the press. A press shorter than
    // the time between two messages would be lost otherwise.
    EXPECT_TRUE(record.jumpInput);
}

TEST_F(MovementTest, ADashFollowsTheHillWithoutHopping) {
    Enter("Slopes");
    Stand(At("SpawnPoint_01") + Vec3(10, 6)); // the top
    game.Hold("Horizontal");
    game.Hold("Dash");
    game.Seconds(0.2f);
    for (int i = 0; i < 6; ++i) {
        const float before = Feet();
        game.Frames(1);
        // The feet sink by the same amount in each frame as long as the dash keeps to the slope. A
        // hop would make the difference smaller or even negative.
        EXPECT_NEAR(before - Feet(), 0.28f, 0.02f) << i;
    }
}

TEST_F(MovementTest, RunningStartsAndStopsWithinTwoFrames) {
    Enter("Slopes");
    const float start = hero->Position().x;
    game.Hold("Horizontal");
    game.Frames(2);
    EXPECT_GT(hero->Position().x, start);
    game.Seconds(0.2f);
    // The running speed of 15 units a second, on which several distances in the tests below rest.
    EXPECT_NEAR(Velocity().x, 15, 0.1f);
    game.Release("Horizontal");
    game.Frames(2);
    const float stopped = hero->Position().x;
    game.Seconds(0.3f);
    EXPECT_NEAR(hero->Position().x, stopped, 0.1f);
}

TEST_F(MovementTest, WhoIsHitWhileRunningDoesNotGlideOn) {
    Enter("Flat");
    game.Hold("Horizontal");
    game.Seconds(0.4f);
    ASSERT_TRUE(hero->anim->IsIn("Run"));
    const float start = hero->Position().x;
    hero->DamagePlayer(5, {}, {});
    game.Frames(2);
    ASSERT_TRUE(hero->anim->IsIn("Hit"));
    ASSERT_TRUE(game.Until([&] { return hero->anim->IsIn("Run"); }, 1));
    // At 15 units a second, 3 units are a fifth of a second of running. Whoever kept the speed
    // through the blow would get further before Run begins again.
    EXPECT_LT(hero->Position().x - start, 3);
}

TEST_F(MovementTest, AJumpAskedForJustBeforeLandingStillCome) {
    Enter("Slopes");
    const float ground = Feet();
    for (bool isHeld : {true, false}) {
        Fall(hero->Position() + Vec3(0, 5));
        // Counts as if a jump had been made already, so that the press in the air has to wait for
        // the landing.
        hero->jumpCountNow = 1;
        ASSERT_TRUE(game.Until([&] { return Feet() < ground + 1.5f; }));
        game.Hold("Jump");
        game.Frames(1);
        if (!isHeld) game.Release("Jump");
        ASSERT_TRUE(game.Until([&] { return hero->isOnGround; }, 1));
        // The early press counts only if the button is still down at the landing. After a short
        // tap there is no jump.
        EXPECT_EQ(Rise(0.4f) > 1, isHeld);
        game.Release("Jump");
        game.Seconds(0.8f);
    }
}

TEST_F(MovementTest, AJumpJustPastTheEdgeStillCounts) {
    Enter("Floors");
    struct Case {
        float late; // seconds after the edge
        bool jumps;
    };
    for (const Case& c : {Case{0.1f, true}, Case{0.3f, false}}) {
        Stand(At("SpawnPoint_01") + Vec3(4, 10)); // on the floor above, near its end
        const float floor = Feet();
        // Makes sure that the hero stands on the upper floor. On the ground below there would be
        // no edge to run off.
        ASSERT_GT(floor, At("SpawnPoint_01").y + 4);
        game.Hold("Horizontal");
        ASSERT_TRUE(game.Until([&] { return !hero->isOnGround; }, 2));
        game.Seconds(c.late);
        game.Hold("Jump");
        game.Frames(2);
        // At 0.1 seconds past the edge a jump still starts, at 0.3 it is too late. An upward speed
        // above 20 can only be a new jump, since the hero was falling.
        EXPECT_EQ(Velocity().y > 20, c.jumps) << c.late;
        game.Release("Jump");
        game.Release("Horizontal");
        game.Seconds(1);
    }
}

TEST_F(MovementTest, ThereIsNoSecondJumpInTheAir) {
    Enter("Slopes");
    game.Press("Jump");
    // Close to the 0.1 seconds in which a press past an edge still counts. That grace must not
    // apply to someone who left the ground by jumping.
    game.Seconds(0.12f);
    game.Hold("Jump");
    game.Frames(2);
    EXPECT_LT(Velocity().y, 20);
}

TEST_F(MovementTest, FloorsLetTheHeroUpHoldItAndLetItDown) {
    Enter("Floors");
    const float ground = Feet();
    game.Hold("Jump");
    game.Seconds(1);
    game.Release("Jump");
    // The floor is 4.5 units up and a full jump reaches 6.5, so the hero passes through it from
    // below and comes to rest on top.
    EXPECT_NEAR(Feet(), ground + 4.5f, 0.1f);
    EXPECT_TRUE(hero->isOnOneWayCollision);
    // The same key starts a stomp in the air. On a floor of this kind it has to let the hero drop,
    // which the last check confirms.
    game.Hold("Vertical", -1);
    game.Seconds(0.8f);
    EXPECT_NEAR(Feet(), ground, 0.1f);
    EXPECT_FALSE(hero->isStomping);
}

TEST_F(MovementTest, ADropAnswersInTheFrameOfItsKeyAlsoWithAJump) {
    Enter("Floors");
    Stand(At("Brink") + Vec3(2, 0));
    game.Hold("Vertical", -1);
    game.Hold("Jump");
    // Both keys are down before a single frame runs. The exact -15 shows that the drop wins over
    // the jump and starts without delay.
    game.Frames(1);
    EXPECT_EQ(Velocity().y, -15);
    EXPECT_FALSE(hero->isStomping);
}

TEST_F(MovementTest, WhoDropsByJumpingDownMayUseAnyKeyThatJumps) {
    Enter("Floors");
    // With this option off the down key alone must leave the hero on the floor, and a jump key has
    // to be added.
    GameOptions::FindInstance()->autoJumpDownEnabled = false;
    for (const Key jump : {Key::Space, Key::W}) {
        Stand(At("Brink") + Vec3(2, 0));
        const float floor = Feet();
        Hands::SetKey(Key::S, true);
        game.Seconds(0.5f);
        EXPECT_NEAR(Feet(), floor, 0.1f);
        Hands::SetKey(jump, true);
        game.Seconds(0.3f);
        EXPECT_LT(Feet(), floor - 1) << int(jump);
        for (const Key key : {Key::S, jump}) Hands::SetKey(key, false);
        game.Seconds(0.5f);
    }
}

TEST_F(MovementTest, SlopesAreRunUpAndDownWithoutLeavingTheGround) {
    Enter("Slopes");
    for (float way : {1.f, -1.f}) {
        // Running right starts at the spawn point and running left starts 18 units beyond it, so
        // both ways cross the same hill.
        Stand(At("SpawnPoint_01") + Vec3(way > 0 ? 0 : 18, 0));
        const float ground = Feet(), start = hero->Position().x;
        float top = ground;
        int framesInAir = 0;
        game.Hold("Horizontal", way);
        ASSERT_TRUE(game.Until(
            [&] {
                // The condition also serves as a probe: it notes the highest point and the frames
                // without ground until 17 units are covered.
                top = std::max(top, Feet());
                framesInAir += !hero->isOnGround;
                return std::abs(hero->Position().x - start) > 17;
            },
            2));
        game.Release("Horizontal");
        // Proves that the way led over the hill. On level ground the count of frames in the air
        // would mean little.
        EXPECT_GT(top, ground + 3.5f);
        EXPECT_EQ(framesInAir, 0) << way;
        game.Seconds(0.2f);
    }
}

TEST_F(MovementTest, NobodySlidesDownASlope) {
    Enter("Slopes");
    Stand(At("SpawnPoint_01") + Vec3(6, 5));
    game.Seconds(0.3f);
    const Vec3 stood = hero->Position();
    // Makes sure that the hero stands on the slope and has not come to rest at its foot, where it
    // could not slide anyway.
    ASSERT_GT(stood.y, At("SpawnPoint_01").y + 0.5f);
    game.Seconds(1);
    EXPECT_LT((hero->Position() - stood).Length(), 0.05f);
}

TEST_F(MovementTest, ACrestOrPostIsGroundUnderAnyPartOfTheFeet) {
    Enter("Slopes");
    const Vec3 middle = At("SpawnPoint_01");
    struct Top {
        Vec2 size;
        float degrees;
    };
    // A square of two units turned by 45 degrees has its corner 1.41 above its middle, and the
    // post ends 1.5 above. Feet higher than middle.y + 1 are therefore on the top and not beside
    // it.
    for (const Top& top : {Top{{2, 2}, 45}, Top{{0.3f, 3}, 0}}) {
        const Ref<SceneObject> rock = SceneObject::Make("Rock");
        rock->SetPosition(middle);
        rock->SetLocalRotation(Rotation(top.degrees));
        rock->AddComponent<BoxCollider>()->size = top.size;
        // The hero reaches one unit to either side of its middle, so at up to about 0.8 aside the
        // top is still below a part of its feet.
        for (float aside = -0.8f; aside < 0.85f; aside += 0.05f) {
            Fall(middle + Vec3(aside, 3.5f));
            // The hero must start in the air, or the check after the fall could pass without any
            // landing.
            ASSERT_FALSE(hero->isOnGround);
            game.Seconds(0.6f);
            EXPECT_TRUE(hero->isOnGround) << top.degrees << " degrees, " << aside;
            EXPECT_GT(Feet(), middle.y + 1) << top.degrees << " degrees, " << aside;
        }
        // Removed before the next shape is put in the same place.
        Destroy(rock);
    }
}

TEST_F(MovementTest, MovingFloorsCarryWhoStandsOnThem) {
    Enter("Lifts");
    for (const char* lift : {"JungleLift", "Elevator"}) {
        const Ref<SceneObject> slab = FindObject(lift)->FindChild("Slab");
        Stand(slab->Position() + Vec3(0, 0.1f));
        // The hero's place relative to the slab. It has to stay nearly the same during the four
        // seconds of the loop, wherever the slab goes.
        const Vec3 place = hero->Position() - slab->Position(), before = slab->Position();
        float farthest = 0;
        for (int i = 0; i < 20; ++i) {
            game.Seconds(0.2f);
            EXPECT_LT((hero->Position() - slab->Position() - place).Length(), 0.2f) << lift << i;
            farthest = std::max(farthest, (slab->Position() - before).Length());
        }
        // A slab that stood still would pass all the checks in the loop, so it must have moved
        // noticeably.
        EXPECT_GT(farthest, 0.5f);
    }
}

// A word is what is held for a sixth of a second, which is a frame's end at all rates: < and > run, v is down, then
// Jump, Dash, Fire, Melee and Power, which is bullet time. With H the hero is hit.
struct Script {
    // The first text only names the script in messages. The room is the end of a scene name, and
    // the words are separated by spaces.
    const char *what, *room, *words;
};
// A word names what is down, and whatever it leaves out is let go. In "> >D >JD" the hero runs,
// then dashes while running, then adds a jump. A dot matches no key, so it releases everything.
constexpr Script kScripts[] = {
    {"Two jumps over the hill", "Slopes", ". . . > > >J >J >J >J > > >J >J > > >"},
    {"Up two floors", "Floors", ". . . J J J J . . . J J J J . . > >"},
    {"A dash, then a jump", "Slopes", ". . . > >D >D > >J >J >J >"},
    {"A jump onto a floor's end", "Floors", ". . . > > >J >J >J >"},
    {"Over the gap", "Lifts", ". . . > >J >J >J >J >J >"},
    {"Up the wall", "Slopes", ". . . > >D >D >D >D >D >D >D >D >"},
    {"Jump and crouch at once", "Floors", ". . . Jv J J"},
    {"Along a floor and off its end", "Floors", ". . . J J . . . . . . D D D D"},
    {"Beside an opening", "Shaft", ". . . > > > > >J J J"},
    {"A dash goes on uphill", "Slopes", "D . JD JD J"},
    {"A stomp onto a slope stays there", "Slopes", "J JD Jv J J"},
    {"Down through a floor that it came up through", "Floors", ". . J . . . > >J J J J J J J <J < <v"},
    {"It comes to rest on a slope", "Slopes", ". JD J J <J < < <J < < >J >J >J >J >J < < <"},
    {"Letting go on a wall does not cut the next jump short", "Slopes", ". J <J <J >JD JD JD J JD >D > > >J >"},
    {"A stomp right above a floor", "Floors", ". . . . >D <JD <J <Jv > D"},
    {"A stomp that grazes a corner", "Floors", ". J . . J > > > > J J J J . > >J <v <"},
    {"A head that meets an overhang keeps its jump", "Shaft", ". v D J J > > >D >J <J <JD <J > > > <J <"},
    {"Every jump begins on the ground", "Floors", "<J <JD <JD <JD <J <J < >J > <J . . J Jv J"},
    {"A held dash goes on as a stomp lands", "Shaft", "J Dv D D"},
    {"A jump in the frame of a landing", "Floors", ". <Jv < < <D <D <D <JD <JD >JD JD"},
    {"The help onto an edge stays as it began", "Slopes", "<v < >J > >J <D <D <D <J >J >JD >JD >D"},
    {"The edge of a ledge throws nobody up", "Floors", "<J <J <J <J <J <J > > >J >v > >D >J > >J >J >J >J"},
    {"Recoil", "Flat", ". F F F F F F F F F F F F"},
    {"Two lunges", "Flat", "> >M > >M > >"},
    {"Bullet time", "Flat", "P . > >J >J >J > >D > >"},
    {"A blow from the side", "Flat", ". H"},
    {"A blow in a jump", "Flat", ">J >JH >J >J >J >J"},
};

// Plays one script from a fresh start and returns where the hero ends. The rate should be a
// multiple of 6, because a word lasts a sixth of a second and the division drops the rest: 30
// gives 5 frames a word, 60 gives 10, 144 gives 24 and 240 gives 40.
Vec3 EndOf(const Script& script, int framesPerSecond) {
    GameBench game;
    game.Start(std::string("W01_PracticeRoom_") + script.room);
    auto pass = [&](int sixths) {
        for (int frame = 0; frame < sixths * framesPerSecond / 6; ++frame) Engine::Frame(1 / float(framesPerSecond));
    };
    pass(3);
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
    // The power is given before the script begins, and only to scripts that use it.
    if (std::strchr(script.words, 'P')) HandOver(*hero, PrefabReference::GetPrefab("BulletTimePower"));
    pass(3);
    // The added dot lets go of all keys at the end, so the hero can come to rest.
    std::istringstream words(script.words + std::string(" ."));
    for (std::string word; words >> word; pass(1)) {
        auto has = [&](char key) { return word.find(key) == std::string::npos ? 0.f : 1.f; };
        // Right minus left gives 1, -1 or 0, so one call covers running either way and standing.
        game.Hold("Horizontal", has('>') - has('<'));
        game.Hold("Vertical", -has('v'));
        // The first letter of each action is its key in the script. Another action in this list
        // needs a first letter that is not taken yet.
        for (const char* action : {"Jump", "Dash", "Fire1", "Melee"}) game.Hold(action, has(action[0]));
        game.Hold("SuperPower1", has('P'));
        if (has('H') > 0) hero->DamagePlayer(1, {30, 20}, {});
    }
    // A little over a second to land and settle. Positions taken in the air would differ between
    // the rates by chance.
    pass(8);
    EXPECT_TRUE(hero->isOnGround) << script.what << " at " << framesPerSecond;
    // Bullet time must still be running at the end of a script with P and must not run in any
    // other.
    EXPECT_EQ(hero->bulletTimeModifier > 1, std::strchr(script.words, 'P') != nullptr) << script.what;
    return hero->Position();
}

TEST(FrameRateTest, MakesNoDifference) {
    for (const Script& script : kScripts) {
        // The run at 60 frames a second is the measure. The others may end up to half a unit away
        // from it.
        const Vec3 usual = EndOf(script, 60);
        for (int framesPerSecond : {30, 144, 240}) {
            const Vec3 end = EndOf(script, framesPerSecond);
            EXPECT_LT((end - usual).Length(), 0.5f) << script.what << " at " << framesPerSecond << ": " << end.x << ", "
                                                    << end.y << " instead of " << usual.x << ", " << usual.y;
        }
    }
}

// He runs off a platform that ends below a ledge, where two rows are free.
TEST_F(HeroTest, NoLedgeOfRockCatchesHisHead) {
    game.Start("W02_Room_11_21_01");
    game.Seconds(1);
    hero = SessionData::FindInstance()->player;
    // Damage on the way would change the run and hide what is tested.
    hero->isInvulnerable = true;
    for (int start = 0; start < 24; ++start) {
        // At 15 units a second and 240 frames a second the hero moves 0.0625 units a frame. Starts
        // that are 0.023 apart bring it to the ledge at different points within such a step, since
        // it may catch at some of them only.
        Stand({-3 - 0.023f * float(start), 4.55f});
        game.Hold("Horizontal");
        for (int frame = 0; frame < 180; ++frame) Engine::Frame(1 / 240.f);
        const float x = hero->Position().x;
        // A tenth of a second, in which a running hero covers about 1.5 units. One that moves less
        // than 0.05 is stuck.
        for (int frame = 0; frame < 24; ++frame) Engine::Frame(1 / 240.f);
        EXPECT_GT(std::abs(hero->Position().x - x), 0.05f) << start;
        game.Release("Horizontal");
    }
}

// Whoever hammers on the keys finds no way out of the room and none to break it.
TEST(RandomInputTest, LeavesTheHeroInTheRoomAndAlive) {
    const char* hours = std::getenv("HERO_MINUTES"); // by hand: an hour of game time
    // The time is shared by the four rooms. Two minutes give 2 * 15 * 60 = 1800 frames a room and
    // 7200 in all, which is two minutes at 60 frames a second.
    const int minutes = hours ? std::atoi(hours) : 2;
    int errors = 0;
    ListenToLog([&](LogLevel level, const std::string& text) {
        // The first four errors are reported, and later ones are only counted, so that one fault
        // repeated in each frame does not flood the output.
        if (level == LogLevel::Error && ++errors < 5) ADD_FAILURE() << text;
    });
    for (const char* room : {"Slopes", "Floors", "Shaft", "Lifts"}) {
        GameBench game;
        game.Start(std::string("W01_PracticeRoom_") + room);
        game.Seconds(1);
        const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
        // A fixed seed, set anew for each room, so a failure comes back with the same keys and the
        // frame number in the message can be used to find it.
        std::mt19937 chance(11);
        for (int frame = 0; frame < minutes * 15 * 60; ++frame) {
            // Six of the forty values change a key. In the other frames the keys stay as they are,
            // which leaves time for whole jumps and dashes.
            switch (chance() % 40) {
            case 0: game.Hold("Horizontal", float(int(chance() % 3) - 1)); break;
            case 1: game.Hold("Jump"); break;
            case 2: game.Release("Jump"); break;
            case 3: game.Hold("Vertical", chance() % 3 == 0 ? -1.f : 0.f); break;
            case 4: game.Hold("Dash", float(chance() % 2)); break;
            case 5: game.Press(chance() % 2 ? "SuperPower1" : "SuperPower2"); break;
            }
            game.Frames(1);
            const Vec3 at = hero->Position();
            ASSERT_TRUE(std::abs(at.x) < 17 && std::abs(at.y) < 13)
                << room << " frame " << frame << ": " << at.x << ", " << at.y;
        }
        for (const char* action : {"Horizontal", "Jump", "Vertical", "Dash"}) game.Release(action);
        game.Seconds(2);
        const float before = hero->Position().x;
        // Toward the middle of the room, so that a wall beside the hero cannot be what stops it. A
        // hero that hardly moves here is stuck, although it is still within the bounds.
        game.Hold("Horizontal", before > 0 ? -1 : 1);
        game.Seconds(0.3f);
        EXPECT_GT(std::abs(hero->Position().x - before), 0.5f) << room;
    }
    StopListeningToLog();
}
}
