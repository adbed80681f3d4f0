/*
 * Checks what the game remembers and how it shows it: the stats screens, the handbook, the
 * achievements with their notices, and the local leaderboards. The screen tests press actions or
 * click widgets and then read the labels of the panel that is open, found by name through Widget
 * and TextOf. The board tests mostly work without screens: one service writes the file and a
 * second one loads it, so that only what reached the disk counts. Two last tests cover popups that
 * interrupt the game.
 */
#include "common/current.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "engine/data/files.h"
#include "engine/data/texts.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "give_item.h"
#include "hero/platformer_character_2d.h"
#include "menu_tools.h"
#include "presentation/devices/android_game_center.h"
#include "presentation/devices/device_popups.h"
#include "progression/records/achievements_panel.h"
#include "progression/records/stat_lines.h"
#include "run_tools.h"
#include "ui/hud/boss_ui.h"
#include "ui/hud/in_game_ui.h"
#include "ui/items/item_icon.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/popups/ui_killed_bosses_comic_unlocked.h"
#include "ui/widgets/ui_buttons.h"

#include <gtest/gtest.h>

namespace {
using Screen = MainMenu::Panel;
using Board = LocalGamesService::Board;
using Medal = GameData::AchievementName;

// Follows names down from the screen that is open.
Ref<SceneObject> Widget(std::initializer_list<const char*> way) {
    // Each name is looked up below the widget found before it. The result is empty if the last
    // name isn't there, which the tests use to check that something is not shown.
    Ref<SceneObject> found = Menu().currentPanelObject;
    for (const char* name : way) found = found->FindChild(name, false);
    return found;
}
// The widget has to exist and carry a Label itself; for one that may be missing, ask Widget first.
std::string TextOf(std::initializer_list<const char*> way) {
    return Widget(way)->GetComponent<Label>()->text;
}

struct RecordScreensTest : testing::Test {
    void Tap(const char* action) {
        game.Press(action);
        // Leaves the screen time to open or close before the next step reads it.
        game.Seconds(0.3f);
    }
    void OpenTitle() {
        MenuTools::OpenDesk(game);
        Tap("Cancel");
        // Together with the wait inside Tap, this gives the title a full second to appear.
        game.Seconds(0.7f);
    }
    static GameData::Achievement& Record(Medal name) { return GameData::FindInstance()->achievements[Index(name)]; }

    GameBench game;
};

TEST_F(RecordScreensTest, TheStatsLeadBackToWhereTheyWereOpened) {
    game.StartRun();
    // Three ways out of the same screen: the cancel action, the action that opened it, and a click
    // on its first prompt.
    for (const std::string way : {"Cancel", "Hero Stats", "the prompt"}) {
        Tap("Hero Stats");
        ASSERT_EQ(Menu().currentPanel, Screen::Stats);
        // A delta of 0 means that the game stands still behind the screen; it has to move again
        // once the screen is left.
        EXPECT_EQ(Time::Delta(), 0);
        way == "the prompt" ? MenuTools::Click(game, *Menu().buttons->LeftButtons[0]) : Tap(way.c_str());
        game.Frames(2);
        EXPECT_EQ(Menu().currentPanel, Screen::None) << way;
        EXPECT_GT(Time::Delta(), 0) << way;
        EXPECT_FALSE(FindObject("PlayerPuppet"));
    }
    Tap("Pause");
    UIRoot::Get()->PauseMenuPanel()->StatsButton();
    Tap("Cancel");
    EXPECT_EQ(Menu().currentPanel, Screen::Pause);
    // Opened from the pause, the stats lead back into it, so time must not start again.
    EXPECT_EQ(Time::Delta(), 0);
}

TEST_F(RecordScreensTest, TheStatsShowWhatTheHeroCarriesAndStackTheBackpack) {
    game.StartRun();
    // Three apples and one ankh make two stacks. The helmet is worn and must not appear among
    // them.
    for (const char* item : {"Apple", "Ankh", "Apple", "Apple", "Helmet_Knight_02"}) GiveItem(item);
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
    hero->playerData.Health = -10; // the last hit took more than he had
    // Health below zero is shown as 0.
    EXPECT_EQ(GameData::FindInstance()->heroStats.GetActualHealth(hero), 0);
    Tap("Hero Stats");
    for (const char* slot : {"FirstGun", "Melee", "Grenades", "Power"}) EXPECT_TRUE(Widget({slot, "Filled"})) << slot;
    EXPECT_FALSE(Widget({"SecondGun", "Filled"}));
    Tap("MenuBumpersBrowse");
    EXPECT_TRUE(Widget({"Helmet", "Filled"}) && !Widget({"Shoes", "Filled"}));

    Tap("MenuBumpersBrowse");
    const auto icons = Widget({"Trinkets"})->GetComponentsInChildren<ItemIcon>();
    ASSERT_EQ(icons.size(), 2u);
    EXPECT_EQ(icons[0]->itemCount->text, "x3");
    // A single item gets no count, instead of "x1".
    EXPECT_EQ(icons[1]->itemCount->text, "");
    Tap("HorizontalMenu");
    EXPECT_EQ(TextOf({"Trinket", "Title"}), "Ankh");

    Tap("MenuBumpersBrowse");
    EXPECT_TRUE(Widget({"ChallengesPage", "Empty"}));
    // Unlocked while the page is open, so it can only show once the page is built again.
    GameData::FindInstance()->challenges[Index(GameData::ChallengeType::ShotgunKills)].isUnlocked = true;
    // Four presses go round all the pages and end on the challenges again. Each page must have
    // something selected, or keys and pads would have nothing to start from.
    for (int tab = 0; tab < 4; ++tab) {
        Tap("MenuBumpersBrowse");
        EXPECT_TRUE(EventSystem::Current()->Selected());
    }
    EXPECT_FALSE(Widget({"ChallengesPage", "Empty"}));
    EXPECT_EQ(Widget({"List", "Grid"})->Children().size(), 2u); // the header and the row
}

TEST_F(RecordScreensTest, TheStatsRememberTheChosenHero) {
    game.StartRun();
    ScriptedPad pad;
    game.Frames(2);
    GameMaster::SetCoopActive(true, Input::Controllers(ControllerType::Joystick).at(0), false);
    game.Seconds(0.3f);
    const Ref<PlatformerCharacter2D> second = SessionData::FindInstance()->activePlayers.at(1);
    // Makes the maximum of the second hero differ, 100 + 25 = 125, so that the text below shows
    // whose values are on the screen.
    SessionData::FindInstance()->ExtendMaxHp(second, 25);
    Tap("Hero Stats");
    Tap("MenuAdditionalAction2");
    EXPECT_TRUE(TextOf({"Values", "Value"}).ends_with("/125")) << "his own health, not the first hero's";
    // Closes and opens the screen again; the second hero must still be the chosen one.
    Tap("Cancel");
    Tap("Hero Stats");
    EXPECT_EQ(TextOf({"PlayerNumber", "Words"}), "Player 2");
    MenuTools::Click(game, *Menu().buttons->LeftButtons[1]);
    EXPECT_EQ(TextOf({"PlayerNumber", "Words"}), "Player 1");
}

TEST_F(RecordScreensTest, WhoOpensTheStatsSeesHisOwn) {
    game.StartRun();
    ScriptedPad pad;
    game.Frames(2);
    GameMaster::SetCoopActive(true, Input::Controllers(ControllerType::Joystick).at(0), false);
    game.Seconds(0.3f);
    // Opens the stats, reads whose they are and closes them again, so each call is a fresh
    // opening.
    const auto openStats = [&] {
        Tap("Hero Stats");
        const std::string plate = TextOf({"PlayerNumber", "Words"});
        Tap("Cancel");
        return plate;
    };
    EXPECT_EQ(openStats(), "Player 1");
    pad.Set("Left Stick X", 1); // from now on his device is the one that was used last
    game.Frames(2);
    EXPECT_EQ(openStats(), "Player 2");
}

TEST_F(RecordScreensTest, FingersTurnTheStatsPagesAndLeave) {
    game.StartRun();
    Tap("Hero Stats");
    // A tap on the middle of the widget, with three frames for each half, so that the press and
    // the release are seen separately.
    const auto touch = [&](const SceneObject& widget) {
        for (const auto step : {Hands::Finger::Down, Hands::Finger::Up}) {
            Hands::Touch(1, step, widget.GetComponent<UiRect>()->Bounds().Center());
            game.Frames(3);
        }
    };
    touch(*Widget({"BackpackTab"}));
    EXPECT_TRUE(Widget({"BackpackPage", "Empty"}) && !Widget({"Values"}));
    touch(*Menu().buttons->LeftButtons[0]);
    EXPECT_EQ(Menu().currentPanel, Screen::None);
}

TEST(PlayTimeTest, HoursGoBeyondADay) {
    // Fractions are cut off and not rounded, so 59.9 gives 59. Hours aren't wrapped into days:
    // 90,184 seconds are 25 hours, 3 minutes and 4 seconds.
    EXPECT_EQ(PlayTimeText(59.9), "00:00:59");
    EXPECT_EQ(PlayTimeText(25 * 3600 + 3 * 60 + 4), "25:03:04");
    EXPECT_EQ(PlayTimeText(100 * 3600), "100:00:00");
}

TEST_F(RecordScreensTest, TheHandbookSumsAnEnemysKinAndHidesWhoWasNeverMet) {
    MenuTools::OpenDesk(game);
    HeroStats& stats = GameData::FindInstance()->heroStats;
    stats.winCount[Index(DamageSource::Sundew02)] = 2;
    stats.winCount[Index(DamageSource::Sundew04)] = 1;
    // A high number that must not be added: the page has to show 2 + 1 = 3 wins, and the 5 losses
    // of yet another relative.
    stats.winCount[Index(DamageSource::Sundew05)] = 40;
    stats.lossCount[Index(DamageSource::Sundew01)] = 5;
    MenuTools::OpenHandbook(game);
    MenuTools::OpenTab(game, HandbookPanel::Page::Stats);
    Tap("MenuTriggersBrowse");
    MenuTools::Click(game, *Widget({"Enemies", "Grid"})->Children().back());
    EXPECT_EQ(TextOf({"Wins", "Value"}), "3");
    EXPECT_EQ(TextOf({"Losses", "Value"}), "5");
    // The lowest button may not reach below the lower edge of its grid, give or take one unit of
    // rounding.
    const auto expectRoom = [] {
        const Ref<SceneObject> grid = Widget({"OpenHandbook", "Grid"});
        EXPECT_GE(grid->Children().back()->GetComponent<UiRect>()->Bounds().y + 1,
                  grid->GetComponent<UiRect>()->Bounds().y);
    };
    expectRoom();
    Tap("MenuTriggersBrowse");
    // No boss has been met in this game, so no details may be given away.
    EXPECT_FALSE(Widget({"Bosses", "Details"}));
    expectRoom();
}

TEST_F(RecordScreensTest, EveryItemOfTheHandbookCanBeShownInEveryState) {
    MenuTools::OpenDesk(game);
    MenuTools::OpenHandbook(game);
    using enum GameData::ItemDiscoverStatus;
    for (const auto status : {neverSeen, itemDiscovered, blueprintDiscovered}) {
        // Set before the tab is opened, because the page takes the states from here as it is
        // built. The change to the stats tab at the end of the round makes the next OpenTab build
        // it anew.
        for (auto& group : GameData::FindInstance()->blueprintsStatusList) group.itemDiscoverdStatus = status;
        MenuTools::OpenTab(game, HandbookPanel::Page::Items);
        EXPECT_EQ(Widget({"Items", "Grid"})->Children().size(), 42u);
        EXPECT_EQ(bool(Widget({"Items", "Facts"})), status == blueprintDiscovered); // the first is a gun
        EXPECT_FALSE(Widget({"Items", "Former"}));
        // Turns pages until there is no button for a next one. If that button led nowhere, the
        // page number would stay the same and the ASSERT would end what would otherwise be an
        // endless loop.
        for (int page = 1;; ++page) {
            ASSERT_TRUE(TextOf({"Items", "PageNumber"}).starts_with(std::to_string(page) + "/"));
            for (const Ref<SceneObject>& button : Widget({"Items", "Grid"})->Children()) {
                button->GetComponent<Button>()->Select();
                // An item that was never seen keeps its name to itself; in both other states it
                // has one.
                EXPECT_EQ(TextOf({"ItemName"}).empty(), status == neverSeen);
            }
            if (!Widget({"Items", "Next"})) break;
            MenuTools::Click(game, *Widget({"Items", "Next", "Button"}));
        }
        MenuTools::OpenTab(game, HandbookPanel::Page::Stats);
    }
}

TEST_F(RecordScreensTest, AwardsAreAnnouncedInTurnAlsoInAPauseAndAreKept) {
    game.StartRun();
    RunTools::GoTo(game, RunTools::RoomsNextTo(*RunTools::TheWorld().currentLevel).at(0)); // stores the run
    Tap("Pause");
    const Ref<AchievementPopup> popup = UIRoot::Get()->achievementPopup;
    // An unknown name must neither be shown nor hold up the awards behind it.
    popup->Add("NoSuchAchievement");
    // Both are met in the same frame, so they have to queue. The first is still up after 5.8
    // seconds, the second is fully visible at 7.3, and by 12.3 the popup is gone, all while the
    // game is paused.
    Record(Medal::AwesomeCombo).conditionMet = Record(Medal::Inker).conditionMet = true;
    game.Seconds(5.8f);
    EXPECT_EQ(popup->achievementDescription->text, "Reach a combo of 15.");
    game.Seconds(1.5f);
    EXPECT_EQ(popup->achievementName->text, Texts::Get("Achievement.Inker"));
    EXPECT_EQ(popup->image->color.a, 1);
    game.Seconds(5);
    EXPECT_FALSE(popup->Object().IsActive());

    UIRoot::Get()->PauseMenuPanel()->AchievementsButton();
    game.Frames(2);
    EXPECT_EQ(TextOf({"Count", "Text"}), "2/47");
    Tap("HorizontalMenu");
    EXPECT_EQ(TextOf({"Chosen", "Name"}), Texts::Get("Achievement.KillBossInShortTime"));
    Tap("Cancel");
    EXPECT_EQ(Menu().currentPanel, Screen::Pause);

    GameData::FindInstance()->StoreKeepingRun();
    // Continuing loads the stored game, so the award below comes from the file and not from
    // memory.
    ASSERT_TRUE(game.ContinueRun());
    EXPECT_TRUE(Record(Medal::Inker).awarded);
    EXPECT_TRUE(AndroidGameCenter::androidGameCenter->service.IsUnlocked("Inker"));
}

TEST_F(RecordScreensTest, TheWordsOfAnAwardComeWithItsSlip) {
    game.StartRun();
    const AchievementPopup& popup = *UIRoot::Get()->achievementPopup;
    for (const Medal award : {Medal::Inker, Medal::AwesomeCombo}) {
        Record(award).conditionMet = true;
        bool wasSeen = false;
        // The condition runs again and again while the popup fades in and out, so the opacity is
        // compared all along the way: the words may be at most 0.1 ahead of their background. It
        // ends once they were fully visible and the popup has closed.
        game.Until([&] {
            const float words = popup.Object().IsActive() ? popup.achievementDescription->color.a : 0;
            EXPECT_LE(words, popup.background->color.a + 0.1f);
            wasSeen |= words == 1;
            return wasSeen && !popup.Object().IsActive();
        });
        EXPECT_TRUE(wasSeen);
    }
}

TEST_F(RecordScreensTest, AnAwardWaitsUntilTheSummaryOfThePageWasRead) {
    game.StartRun();
    const Ref<AchievementPopup> popup = UIRoot::Get()->achievementPopup;
    // The popup's first child is the visible part. It can be hidden while the popup itself still
    // has an award to show, so the test looks at both.
    const Ref<SceneObject> notice = popup->Object().Children().at(0);
    auto isSeen = [&] { return popup->isVisible && notice->IsActive(); };
    Record(Medal::Inker).conditionMet = true;
    ASSERT_TRUE(game.Until(isSeen, 3));
    // Leaves while the first notice is still up. It counts as not yet read, so after the summary
    // it has to come again, before the second award that was earned meanwhile.
    RunTools::LeavePage(game);
    Record(Medal::AwesomeCombo).conditionMet = true;
    game.Seconds(2);
    EXPECT_FALSE(notice->IsActive());
    RunTools::PressOnToNextPage(game);
    EXPECT_TRUE(game.Until(isSeen, 3));
    EXPECT_EQ(popup->achievementName->text, Texts::Get("Achievement.Inker"));
}

TEST_F(RecordScreensTest, AnAwardLiesOnNoPageThatHasToBeRead) {
    game.StartRun();
    const Ref<AchievementPopup> popup = UIRoot::Get()->achievementPopup;
    const Ref<SceneObject> notice = popup->Object().Children().at(0);
    Record(Medal::Inker).conditionMet = true;
    ASSERT_TRUE(game.Until([&] { return popup->isVisible; }, 3));

    UIRoot& screens = *UIRoot::Get();
    for (const Ref<SceneObject>& page : {screens.guiEvent, Ref(screens.uiComicUnlocked->Object()),
                                         Hud()->endWorldCutscene, Ref(screens.BossUI()->Object())}) {
        // Each of these covers the screen in its own way. The notice has to give way to it within
        // two frames and come back after it, without the award being lost.
        page->SetActive(true);
        game.Frames(2);
        EXPECT_FALSE(notice->IsActive()) << page->name;
        page->SetActive(false);
        game.Frames(2);
        EXPECT_TRUE(notice->IsActive()) << page->name;
    }
    game.Press("ShowMap");
    game.Frames(2);
    EXPECT_FALSE(notice->IsActive());
}

TEST_F(RecordScreensTest, TheNoticeHoldsTheTaskOfEveryAchievement) {
    game.StartRun();
    AchievementPopup& popup = *UIRoot::Get()->achievementPopup;
    popup.Object().SetActive(true);
    Label& task = *popup.achievementDescription;
    for (const char* language : {"en", "de"}) {
        Texts::SetLanguage(language);
        for (const Ref<AchievementInfo>& record : UIRoot::Get()->AchievementsPanel()->achievements) {
            task.text = record->GetDescription();
            // The text may take no more height than its box, with one unit for rounding. The next
            // check sees to it that it doesn't fit merely because its letters were shrunk below
            // 12.
            EXPECT_LE(task.TextSize().y, RectOf(task).Size().y + 1) << task.text;
            EXPECT_GE(task.UsedFontSize(), 12) << task.text;
        }
    }
}

TEST_F(RecordScreensTest, EveryAchievementHasItsPictureTextsAndId) {
    game.Start("W01_PracticeRoom_Floors");
    game.Frames(3);
    for (const GameData::Achievement& record : GameData::FindInstance()->achievements) {
        EXPECT_TRUE(record.icon && !record.nameForGooglePlayGames.empty()) << record.name;
        // Both keys are made from the record's name: "Inker" needs "Achievement.Inker" and
        // "Achievement.Inker_Desc".
        EXPECT_TRUE(Texts::Has("Achievement." + record.name) && Texts::Has("Achievement." + record.name + "_Desc"))
            << record.name;
    }
}

TEST_F(RecordScreensTest, TheTitleLeadsToTheBoardsWhichTurnPagesToTheLastRowAndNoFarther) {
    OpenTitle();
    for (int score = 1; score <= 105; ++score) AndroidGameCenter::ReportScore(Board::HighestComboNew, score);
    // This board keeps only the player's best, 70 of the three, while the combo board above keeps
    // all 105 scores. With the 90 of the other player there are two rows here, and 70 comes
    // second.
    for (const int score : {30, 70, 50}) AndroidGameCenter::ReportScore(Board::TotalEnemiesKilled, score);
    // The last character of this name can't be drawn by the game, and the row must show a question
    // mark in its place.
    AndroidGameCenter::androidGameCenter->service.Report(Board::TotalEnemiesKilled, {"Bö\U00013000", 90});
    Tap("HorizontalMenu");
    EXPECT_EQ(EventSystem::Current()->Selected(), Widget({"Achievements"}));
    Tap("VerticalMenu");
    Tap("Submit");
    ASSERT_EQ(Menu().currentPanel, Screen::Leaderboard);
    EXPECT_EQ(TextOf({"Rows", "Name"}), "Bö?");
    EXPECT_EQ(TextOf({"OwnRow", "Rank"}) + ": " + TextOf({"OwnRow", "Score"}), "2: 70");
    EXPECT_EQ(Widget({"Rows"})->GetComponentsInChildren<Button>().size(), 2u);
    EXPECT_FALSE(Widget({"FormerBoard"}) || Widget({"NextPage"}));

    Tap("MenuTriggersBrowse");
    EXPECT_TRUE(Widget({"Empty"}) && !Widget({"OwnRow"}));
    MenuTools::Click(game, *Widget({"NextBoard"}));
    // With 15 rows on a page, 105 scores fill seven pages, numbered here from 0 to 6. Page 6
    // starts with rank 6 * 15 + 1 = 91 and score 105 - 90 = 15; it stands here twice because one
    // more press must stay on it.
    for (const int page : {1, 2, 3, 4, 5, 6, 6}) {
        Tap("MenuBumpersBrowse");
        EXPECT_EQ(TextOf({"Rows", "Rank"}), std::to_string(page * 15 + 1));
        EXPECT_EQ(TextOf({"Rows", "Score"}), std::to_string(105 - page * 15));
    }
    MenuTools::Click(game, *Widget({"FormerPage"}));
    // Page 5 again: 105 - 5 * 15 = 30.
    EXPECT_EQ(TextOf({"Rows", "Score"}), "30");
    Tap("Cancel");
    EXPECT_EQ(Menu().currentPanel, Screen::Main);
}

TEST_F(RecordScreensTest, ADamagedBoardFileIsSetAsideAndBegunAnew) {
    const std::string path = LocalGamesService::Path();
    // Texts that are cut short, have the wrong kind of value at the top, lack the boards, or hold
    // numbers where boards belong.
    for (const char* text : {"", "{\"boards\":[{\"sco", "[]", "{}", "{\"boards\":[1,2,3,4,5]}"}) {
        WriteFile(path, text);
        LocalGamesService service, restarted;
        service.Load();
        // The old content has to be kept word for word next to the new file, so that nothing is
        // lost by starting again.
        EXPECT_EQ(ReadFile(path + ".damaged"), text);
        service.Report(Board::InkPerSessionNew, {"Player", 12});
        service.Finish();
        // A second service sees only what was written, so this shows that the new file can be
        // read.
        restarted.Load();
        EXPECT_EQ(restarted.Scores(Board::InkPerSessionNew).size(), 1u) << text;
    }
}

TEST_F(RecordScreensTest, ABadEntryOrAnotherNumberOfBoardsCostsNoOtherRecord) {
    const std::string path = LocalGamesService::Path();
    const std::string best = R"({"username":"Player","score":90})", won = R"("AwesomeCombo")";
    // Each case puts one oddity next to a good medal and a good score: a score that is a string, a
    // medal that is a number, a sixth board, or only one board instead of five.
    for (const auto& [achievements, scores, more] :
         {std::array<std::string, 3>{won, best + R"(,{"username":"Player","score":"12"})", ",{},{},{},{}"},
          {won + ",7", best, ",{},{},{},{}"},
          {won, best, ",{},{},{},{},{}"}, // of a later version
          {won, best, ""}}) {
        WriteFile(path,
                  Join(R"({"achievements":[)", achievements, R"(],"boards":[{"scores":[)", scores, "]}", more, "]}"));
        LocalGamesService service, restarted;
        service.Load();
        service.Finish();
        restarted.Load();
        EXPECT_TRUE(restarted.IsUnlocked("AwesomeCombo"));
        // The good entry alone must be left, also after the file was written again by the first
        // service and read by the second.
        ASSERT_EQ(restarted.Scores(Board(0)).size(), 1u);
        EXPECT_EQ(restarted.Scores(Board(0))[0].score, 90);
    }
}

TEST_F(RecordScreensTest, WhatIsWonWhileTheBoardsCannotBeReadIsAddedToThem) {
    const std::string path = LocalGamesService::Path();
    // The first writes a score, the second can't read it and earns another, and the third shows
    // what is on the disk in the end.
    LocalGamesService before, meanwhile, restarted;
    before.Report(Board::InkPerSessionNew, {"Player", 12});
    before.Finish();
    std::filesystem::rename(path, path + ".away");
    std::filesystem::create_symlink("/proc/self/mem", path); // the disk fails while it is read
    meanwhile.Load();
    meanwhile.Report(Board::InkPerSessionNew, {"Player", 20});
    meanwhile.SaveIfChanged();
    // The service knows that it failed to read, so it must not save over the place where the old
    // scores may still be.
    EXPECT_TRUE(std::filesystem::is_symlink(path));
    std::filesystem::rename(path + ".away", path);
    // The file is back, so now both are joined: the 12 that was stored and the 20 that was won
    // meanwhile make two rows.
    meanwhile.Finish();
    restarted.Load();
    EXPECT_EQ(restarted.Scores(Board::InkPerSessionNew).size(), 2u);
}

TEST_F(RecordScreensTest, ARunHasOneRowOnABoardHoweverOftenItIsReported) {
    // Reporting happens inside GetSessionStats, which is called here for that effect. Returns how
    // many rows the board has afterwards.
    const auto reportKills = [](int kills) {
        GameData& data = *GameData::FindInstance();
        data.gameMode = GameData::GameMode::Normal; // easy runs set no records
        data.sessionData->heroStats[StatsNames::EnemiesKilled] = kills;
        data.GetSessionStats();
        return AndroidGameCenter::androidGameCenter->service.Scores(Board::EnemiesKilledSessionNew).size();
    };
    game.StartRun();
    EXPECT_EQ(reportKills(5), 1u);
    GameData::FindInstance()->Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    // The continued run is still the same one, so its 8 kills take the place of the 5. Only the
    // new run below adds a second row.
    EXPECT_EQ(reportKills(8), 1u);
    game.StartRun();
    EXPECT_EQ(reportKills(9), 2u);
}

TEST_F(RecordScreensTest, ScoresThatTheDiskRefusedAreWrittenAtTheEnd) {
    const std::string path = LocalGamesService::Path();
    // A folder with the name of the file makes each attempt to write it fail.
    std::filesystem::create_directories(path); // nothing can be written there
    LocalGamesService service, restarted;
    service.Report(Board::InkPerSessionNew, {"Player", 12});
    service.Finish();
    std::filesystem::remove_all(path);
    // The first Finish failed, but the score must still be waiting in the service, so that the
    // second can write it.
    service.Finish();
    restarted.Load();
    EXPECT_EQ(restarted.Scores(Board::InkPerSessionNew).size(), 1u);
}

TEST_F(RecordScreensTest, StrangersSeeANameThatStaysAndSaysNothing) {
    game.Start();
    const std::string name = LocalGamesService::UserName();
    // The size of a literal includes its closing zero, hence the - 1: the name has 11 characters,
    // four of them after the space.
    EXPECT_TRUE(name.starts_with("Player ") && name.size() == std::size("Player 1234") - 1) << name;
    game.Restart();
    // The name must survive a restart, or the player would turn up on the boards under several
    // names.
    EXPECT_EQ(LocalGamesService::UserName(), name);
}

TEST_F(RecordScreensTest, AChangeOfUserEndsTheRunAndLeavesTheInterfaceWhole) {
    game.StartRun();
    std::vector<Ref<SceneObject>> parts = UIRoot::Get()->Object().Children();
    // Only the parts that are shown now have to be there again afterwards; hidden ones may stay
    // hidden.
    std::erase_if(parts, [](const auto& part) { return !part->IsActive(); });
    UIRoot::Get()->UIPlayerChanged()->Object().SetActive(true);
    Tap("Cancel");
    game.Seconds(1);
    EXPECT_FALSE(UIRoot::Get()->UIPlayerChanged()->Object().IsActive());
    EXPECT_NE(Menu().currentPanel, Screen::None);
    for (const Ref<SceneObject>& part : parts) EXPECT_TRUE(part->IsActive()) << part->name;
    EXPECT_TRUE(EventSystem::Current());
}

TEST_F(RecordScreensTest, AnInvitationPausesTheGameAndTakesTheMenusInput) {
    game.StartRun();
    UIInvitedUserDiffers::SetShouldShow();
    // The call only asks for the popup, which opens in one of the next frames.
    game.Frames(3);
    EXPECT_EQ(Time::Delta(), 0);
    // Without a current event system, no menu behind the popup can react to a press. Once it
    // closes, the system must be back, with the Continue button of the open menu selected.
    EXPECT_FALSE(EventSystem::Current());
    UIRoot::Get()->UIInvitedUserDiffers()->Object().SetActive(false);
    EXPECT_EQ(EventSystem::Current()->Selected(), Widget({"Continue"}));
}
}
