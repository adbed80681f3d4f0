/*
 * Plays the tutorial from a new player's first start to the first pages of the chosen book. Begin
 * starts the lessons and GoToLesson brings the hero to the zone of a step, whose enemies, wall and
 * taskDone flag are then watched. Each lesson sets limits on the heroes, such as blocked shooting
 * or a disabled combo, and these must be gone in ordinary play. TutorialUI holds the progress,
 * which reaches NumSteps when the tutorial is over and decides whether the lessons come again.
 */
#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "coop/lobby/multiplayer_lobby.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/settings/game_options.h"
#include "devtools/self_play/self_player.h"
#include "engine/data/texts.h"
#include "engine/input/scripted_input.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hazards/blockade_wall.h"
#include "hero/platformer_character_2d.h"
#include "progression/tutorial_ui.h"
#include "tutorial_tools.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/in_game_ui.h"
#include "ui/popups/action_popups.h"
#include "ui/ui_root.h"
#include "world/world_map.h"

#include <gtest/gtest.h>

namespace {
class TutorialTest : public testing::Test {
protected:
    using Step = Tutorial::TutorialStep;
    using Progress = TutorialUI::LinearTutorialStep;

    // Both are looked up on each call, because the tests begin, quit and continue runs in between.
    static PlatformerCharacter2D& Pupil() { return *SessionData::FindInstance()->player; }
    static TutorialUI& Window() { return *UIRoot::Get()->TutorialUI(); }

    GameBench game;
};

// This test takes some seconds, because it plays the whole way of a new player.
TEST_F(TutorialTest, ANewPlayerGetsFromTheLogoThroughEveryLessonIntoTheBook) {
    // The flag has to be cleared before the game starts, so that the start leads into the lessons.
    Tutorial::isLeftOut = false;
    game.Start();
    SelfPlayer bot({});
    std::set<Step> done;
    // Runs on each poll: the bot acts first, then the finished zones of the active scene are
    // collected. The set keeps steps from rooms that have been left and counts a zone once however
    // often it is seen. Asking for a finished step as well keeps a progress that stands at
    // NumSteps too early from ending the wait.
    const auto isTaught = [&] {
        bot.Play();
        for (const Ref<Tutorial>& zone : FindAllIn<Tutorial>(Scenes::Active()))
            if (zone->taskDone) done.insert(zone->step);
        return bot.IsOver() || (!done.empty() && TutorialUI::Progress() == Progress::NumSteps);
    };
    ASSERT_TRUE(game.Until(isTaught, 300));
    ASSERT_FALSE(bot.IsOver()) << bot.Failure();
    EXPECT_TRUE(game.Until([&] { return bot.Play(), CurrentRoom() != RunTools::TheWorld().initialLvl; }, 20));
    // The sets must be equal, so a step too many fails as well as a missing one.
    EXPECT_EQ(done, (std::set{Step::Shooting, Step::Ink, Step::Dash, Step::AirDash, Step::Stomp, Step::Melee,
                              Step::Grenades, Step::Superpower, Step::Combo}));
    // A lesson could be marked as done without its move. These counts show that enemies were
    // really killed by stomping, by melee and by grenades.
    for (StatsNames stat : {StatsNames::StompKills, StatsNames::MeleeKills, StatsNames::KillsWithGrenades})
        EXPECT_GT(SessionData::FindInstance()->heroStats[stat], 0) << NameOf(stat);
    EXPECT_FALSE(Pupil().tutorialBlockMelee || Pupil().tutorialBlockStomping || Pupil().comboSystem->comboDisabled);
}

TEST_F(TutorialTest, EachRoomAllowsWhatItTeachesAndKeepsItsWayOnShut) {
    TutorialTools::Begin(game);
    // The columns say what the hero may do in the room of that step. In the stomp lesson, for
    // example, he can dash and stomp but neither shoot nor strike.
    const struct {
        Step step;
        bool shoots, dashes, stomps, strikes;
    } lessons[] = {{Step::Shooting, true, false, false, false}, {Step::AirDash, true, true, false, false},
                   {Step::Stomp, false, true, true, false},     {Step::Melee, false, true, false, true},
                   {Step::Grenades, false, true, false, false}, {Step::Combo, true, true, true, true}};
    for (const auto& lesson : lessons) {
        SCOPED_TRACE(NameOf(lesson.step));
        const Ref<Tutorial> zone = TutorialTools::GoToLesson(game, lesson.step);
        // The game stores what is blocked and the table what is allowed, so the two must differ.
        // For melee, shoots is false and the block must be true.
        EXPECT_NE(Pupil().playerWeaponController->tutorialBlockShooting, lesson.shoots);
        EXPECT_NE(Pupil().tutorialBlockDashing, lesson.dashes);
        EXPECT_NE(Pupil().tutorialBlockStomping, lesson.stomps);
        EXPECT_NE(Pupil().tutorialBlockMelee, lesson.strikes);
        EXPECT_EQ(Pupil().comboSystem->comboDisabled, lesson.step != Step::Combo);

        const World::Room room = CurrentRoom();
        // The hero starts 3 units to the left of the wall and runs at it for a second. He must end
        // up on the same side and in the same room.
        Pupil().SetPosition(zone->blockadeWall->Position() - Vec3(3, 0));
        game.Hold("Horizontal");
        game.Seconds(1);
        game.Release("Horizontal");
        EXPECT_EQ(CurrentRoom(), room);
        EXPECT_LT(Pupil().Position().x, zone->blockadeWall->Position().x);

        // A hit of 99 must be healed to more than 50 within 0.15 seconds, and the bar on the
        // screen has to follow.
        SessionData::FindInstance()->ReduceHP(Pupil(), 99);
        game.Seconds(0.15f);
        EXPECT_GT(Pupil().playerData.Health, 50);
        EXPECT_GT(Hud()->healthBars[0]->healthBar->fillAmount, 0.5f);
    }
}

TEST_F(TutorialTest, NobodyIsShutInWhenTheEnemiesOrTheirInkAreGone) {
    TutorialTools::Begin(game);
    // Destroying the enemies counts as no kill and leaves no ink, so the lesson can't be finished
    // by its own task any more. It has to notice that and open the way by itself.
    for (Step step : {Step::Ink, Step::Stomp, Step::Melee, Step::Grenades}) {
        const Ref<Tutorial> zone = TutorialTools::GoToLesson(game, step);
        game.Seconds(0.2f);
        EXPECT_FALSE(zone->taskDone) << NameOf(step);
        for (const Ref<DamageableObjectEnemy>& enemy : zone->enemies) Destroy(enemy->Object());
        // The ink lesson gives more time: after 3 seconds it is still open and shows its arrow,
        // and only later does it give up waiting.
        if (step == Step::Ink) {
            game.Seconds(3);
            EXPECT_TRUE(zone->arrow->IsActive() && !zone->taskDone);
        }
        EXPECT_TRUE(game.Until([&] { return zone->taskDone; }, 20)) << NameOf(step);
    }
}

TEST_F(TutorialTest, ALessonByItselfLeadsIntoAnOrdinaryPage) {
    // Starts right in one lesson room, without the way through the others.
    game.Start("W00_Room_01_02_10");
    game.Seconds(1);
    const Ref<Tutorial> lesson = FindFirstIn<Tutorial>(Scenes::Active());
    for (const Ref<DamageableObjectEnemy>& enemy : lesson->enemies) Destroy(enemy->Object());
    ASSERT_TRUE(game.Until([&] { return lesson->taskDone; }, 2));
    // Finishing the task doesn't lift the limits. They go when the hero enters the ordinary room
    // next door.
    EXPECT_TRUE(Pupil().playerWeaponController->tutorialBlockShooting);
    RunTools::GoTo(game, RunTools::RoomsNextTo(*CurrentRoom()).front());
    EXPECT_FALSE(Pupil().playerWeaponController->tutorialBlockShooting || Pupil().comboSystem->comboDisabled);
    EXPECT_FALSE(RunTools::TheWorld().isTutorial);
}

TEST_F(TutorialTest, ALessonThatIsLearntTooLateIsNotTheNextOnesSuccess) {
    TutorialTools::Begin(game);
    const Ref<Tutorial> next = TutorialTools::GoToLesson(game, Step::AirDash);
    Pupil().SetPosition(next->Position() + Vec3(1, 0));
    game.Seconds(1);
    // The window must already show the new lesson. Otherwise the dash below would be tried against
    // the old one and prove nothing.
    ASSERT_EQ(Window().previousTextSet, next->popupText);
    game.Press("Dash");
    game.Seconds(1);
    EXPECT_FALSE(next->taskDone || Window().doneAnimator->GetBool("Visible"));
}

TEST_F(TutorialTest, TheWindowFollowsLanguageAndDevice) {
    TutorialTools::Begin(game);
    TutorialTools::GoToLesson(game, Step::Dash);
    game.Seconds(1);
    EXPECT_EQ(Window().title->text, "Dash");
    Texts::SetLanguage("de");
    // No frame runs after the change of language, so the window has to replace its title during
    // that call.
    EXPECT_EQ(Window().title->text, Texts::Get("Tutorial.DashTitle"));
    ScriptedPad pad;
    // The pad gets some frames to be noticed before its button is pressed. After the press the
    // text must show the icons of that device.
    game.Frames(5);
    pad.Set("A", 1);
    game.Frames(5);
    EXPECT_NE(Window().tutorialText->text.find("KeyIcons_XboxOne"), std::string::npos);
}

TEST_F(TutorialTest, TheLessonInDroppingNamesThePressThatDrops) {
    TutorialTools::Begin(game);
    // A reference to the option itself, so writing to it in the loop changes the setting of the
    // running game.
    bool& isDownEnough = GameOptions::FindInstance()->autoJumpDownEnabled;
    const auto zones = FindAllIn<Tutorial>(Scenes::Active());
    // This lesson is found by the key of its text and not by a step.
    const auto lesson = std::ranges::find(zones, "Tutorial.Drop", &Tutorial::popupText);
    ASSERT_NE(lesson, zones.end());
    Pupil().SetPosition((*lesson)->Position() + Vec3(0.5f, 0));
    // The popup may be switched off at this moment, so inactive ones are searched too. The
    // reference stays valid for reading the hint after each change.
    const std::string& hint = Pupil().GetComponentInChildren<PlayerActionPopup>(kInactiveToo)->textToShowSet;
    for (const bool isEnough : {false, true}) {
        isDownEnough = isEnough;
        game.Seconds(1);
        EXPECT_EQ(hint, isEnough ? "#Crouch / Stomp# Drop down" : "#Crouch / Stomp# + #Jump#\nDrop down");
        // The word may only appear in the lesson when the option is off and dropping needs Jump
        // along with Crouch.
        EXPECT_EQ(Window().tutorialText->text.find("press") == std::string::npos, isEnough);
    }
}

TEST_F(TutorialTest, TheChosenBookOpensOnceTheMapHasBeenSeenAndTheLessonsNeverComeAgain) {
    // The second argument is the index of the chosen book, which must be the current world once
    // the page is turned.
    TutorialTools::Begin(game, 1);
    RunTools::TurnPage(game);
    game.Seconds(2);
    EXPECT_EQ(RunTools::TheWorld().worldIndex, 1);
    EXPECT_EQ(Window().title->text, "Map");
    EXPECT_TRUE(CurrentRoom()->hasBlockedEnterances);
    game.Press("ShowMap");
    game.Frames(2);
    EXPECT_FALSE(CurrentRoom()->hasBlockedEnterances);
    const Ref<SceneObject> note = RunTools::TheWorld().worldMap->Object().Parent()->FindChild("Tutorial");
    EXPECT_TRUE(note->IsActive()) << "it explains the arrows";
    // This press closes the map and the next one opens it again. The note belongs to the first
    // look only and must be gone by the second.
    game.Press("ShowMap");
    game.Frames(2);
    game.Press("ShowMap");
    game.Frames(2);
    EXPECT_FALSE(note->IsActiveSelf());

    // After the lessons and the map there must be no run to continue, and a new run has to begin
    // without the tutorial.
    Engine::Quit();
    game.Frames(1);
    EXPECT_FALSE(game.ContinueRun()) << "it would lead back to the lessons";
    game.StartRun();
    EXPECT_FALSE(RunTools::TheWorld().isTutorial);
}

TEST_F(TutorialTest, TheMapLessonNamesTheLeftStickOnlyWhileItShowsTheMap) {
    TutorialTools::Begin(game);
    RunTools::TurnPage(game);
    game.Seconds(2);
    ScriptedPad pad;
    game.Frames(2);
    // The button is never released, so it stays held while the option changes. Going from on to
    // off and back shows that hint and window follow in both directions.
    pad.Set("X", 1);
    const std::string& hint = Pupil().GetComponentInChildren<PlayerActionPopup>(kInactiveToo)->textToShowSet;
    for (const bool isOn : {true, false, true}) {
        GameOptions::FindInstance()->leftStickMapEnabled = isOn;
        game.Frames(2);
        EXPECT_EQ(hint, isOn ? "#Quick View Map# Hold for the map" : "#Show Map# Map");
        EXPECT_EQ(Window().tutorialText->text.find("hold") != std::string::npos, isOn);
    }
}

TEST_F(TutorialTest, TheBookOpensAlsoWhenAFriendOnlineLooksAtTheMap) {
    TutorialTools::Begin(game);
    RunTools::TurnPage(game);
    game.Seconds(2);
    ASSERT_TRUE(CurrentRoom()->hasBlockedEnterances);
    // Stands in for the friend's look at the map. No key is pressed here, and the entrances must
    // open all the same.
    RunTools::TheWorld().worldMap->remotePlayerWantsShowMap = true;
    game.Frames(2);
    EXPECT_FALSE(CurrentRoom()->hasBlockedEnterances);
}

TEST_F(TutorialTest, AFriendLearnsAlongAndKeepsNoLimitsAfterLeaving) {
    TutorialTools::Begin(game);
    ScriptedPad pad;
    // The pad needs a frame before it is listed among the controllers, and at(0) would throw on an
    // empty list.
    game.Frames(1);
    GameMaster::SetCoopActive(true, Input::Controllers(ControllerType::Joystick).at(0), false);
    // Kept as a reference beyond the end of coop, because the last check asks whether this hero
    // lost his limits.
    PlatformerCharacter2D& second = *SessionData::FindInstance()->players.at(1);
    game.Frames(1);
    EXPECT_TRUE(second.tutorialBlockDashing) << "in the middle of a lesson";
    const auto hintOf = [](const PlatformerCharacter2D& hero) {
        const Ref<PlayerActionPopup> hint = hero.GetComponentInChildren<PlayerActionPopup>();
        EXPECT_TRUE(hint->canvasObject->IsActive());
        return hint->canvasObject->GetComponent<UiRect>()->Bounds();
    };
    // The second hint must begin where the first one ends or higher, so that neither covers the
    // other while the heroes stand together.
    EXPECT_GE(hintOf(second).y, hintOf(Pupil()).Max().y) << "side by side";

    TutorialTools::GoToLesson(game, Step::Melee);
    EXPECT_TRUE(second.playerWeaponController->tutorialBlockShooting);
    EXPECT_NEAR(second.Position().x, Pupil().Position().x + 2, 0.5f);
    // Unlike the hit of 99 that is healed in a lesson, this one kills, and after half a second the
    // hero must still be dead.
    SessionData::FindInstance()->ReduceHP(second, 100);
    game.Seconds(0.5f);
    EXPECT_TRUE(second.isDead && second.playerData.Health <= 0) << "only the living are healed";

    GameMaster::SetCoopActive(false, {}, false);
    RunTools::TurnPage(game);
    EXPECT_FALSE(second.playerWeaponController->tutorialBlockShooting || second.comboSystem->comboDisabled);
}

TEST_F(TutorialTest, WhoHelpsAFriendThroughItOnlineKeepsItBehindHim) {
    TutorialTools::Begin(game);
    // The player has finished the tutorial before and now joins as a guest. Neither reaching the
    // map lesson nor leaving the page may set his progress back.
    TutorialUI::SetProgress(Progress::NumSteps);
    TorvexMultiplayer::Lobby()->isHost = false;
    TutorialTools::GoToLesson(game, Step::Map);
    EXPECT_EQ(TutorialUI::Progress(), Progress::NumSteps);
    RunTools::LeavePage(game);
    EXPECT_EQ(TutorialUI::Progress(), Progress::NumSteps);
}

TEST_F(TutorialTest, LeavingItHalfwayBeginsItAnew) {
    // Melee is left with shooting blocked and the map lesson without that block. Both must end in
    // the menu with no limits and no window.
    for (const Step step : {Step::Melee, Step::Map}) {
        TutorialTools::Begin(game, 1);
        TutorialTools::GoToLesson(game, step);
        EXPECT_EQ(Pupil().playerWeaponController->tutorialBlockShooting, step == Step::Melee);
        GameplayTools::QuitGameAndGotoMenu(false, true);
        game.Seconds(0.5f);
        EXPECT_FALSE(Window().canvas->IsActive());
        EXPECT_FALSE(Pupil().playerWeaponController->tutorialBlockShooting || Pupil().comboSystem->comboDisabled)
            << "a friend's game may be next";
    }
    // Begun without a book this time, so the index 1 from the rounds above must not survive, and
    // the progress starts from the beginning.
    TutorialTools::Begin(game);
    EXPECT_EQ(RunTools::TheWorld().initialWorldIndex, 0) << "the book that was chosen now";
    EXPECT_TRUE(RunTools::TheWorld().isTutorial);
    EXPECT_EQ(TutorialUI::Progress(), Progress::Initial);
    EXPECT_EQ(Window().title->text, Texts::Get("Tutorial.RunTitle"));
}

TEST_F(TutorialTest, WhoAsksForItInARunFinishesThatRunFirst) {
    game.StartRun();
    Tutorial::isLeftOut = false;
    game.Press("Jump"); // the run's clock starts with the first press
    game.Seconds(0.5f);
    // The wish is stored along with an ordinary run that is under way. Continuing must lead
    // through that run's next pages, and only a new beginning brings the lessons.
    GameData::FindInstance()->isTutorialAskedFor = true;
    GameData::FindInstance()->Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    for (const int page : {1, 2}) {
        game.Seconds(0.5f);
        RunTools::TurnPage(game);
        EXPECT_FALSE(RunTools::TheWorld().isTutorial);
        EXPECT_EQ(RunTools::TheWorld().worldSubIndex, page);
    }
    TutorialTools::Begin(game);
    EXPECT_TRUE(RunTools::TheWorld().isTutorial);
}

TEST_F(TutorialTest, ANewcomerWhoClosesTheGameBeforeTheMapIsThroughWithIt) {
    TutorialTools::Begin(game);
    game.Press("Jump");
    RunTools::TurnPage(game);
    game.Seconds(2);
    // The lessons are over at this point, but the map has not been opened yet.
    ASSERT_EQ(TutorialUI::Progress(), Progress::Map);
    GameData::FindInstance()->Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    game.Seconds(0.5f);
    // Turning the page after continuing must complete the progress even though the map was never
    // looked at.
    RunTools::TurnPage(game);
    EXPECT_EQ(TutorialUI::Progress(), Progress::NumSteps);
    EXPECT_FALSE(RunTools::TheWorld().isTutorial);
}
}
