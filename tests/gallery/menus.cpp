/*
 * Photographs the menus, the popups and the overlays of an online session, each group in a game of
 * its own. The menu gallery walks a table of screens and opens each on several screen shapes, page
 * by page. The other two set game data and session state by hand to bring up what normally appears
 * by itself. They share the list of shapes, and sizes, languages and modes stay as set until
 * something changes them.
 */
#include "combat/combo_system.h"
#include "coop/overlays/ui_online_session_notification.h"
#include "coop/overlays/ui_online_session_status.h"
#include "core/game_master.h"
#include "engine/data/texts.h"
#include "engine/net/memory_network.h"
#include "engine/render/renderer.h"
#include "gallery.h"
#include "hero/platformer_character_2d.h"
#include "menu_screens.h"
#include "presentation/sound/rhythm_based_time.h"
#include "run_tools.h"
#include "ui/panels/confirm_panel.h"
#include "ui/panels/main_panel.h"
#include "ui/popups/ui_error_popup.h"
#include "ui/popups/ui_killed_bosses_comic_unlocked.h"

// Menus and online pictures are scaled to a height of 300 pixels whatever the shape: 1280 by 720
// becomes 533 wide, 844 by 390 becomes 649.
constexpr std::pair<int, int> kShapes[] = {{1280, 720}, {1024, 768}, {1680, 720}, {844, 390}};

// Every menu screen with all its pages, on four shapes of screen: the first and the last in English, the others in
// German. A word picks screens by their names.
GALLERY(menus) {
    GameBench game;
    Network::Use(MemoryNetwork().MakeService());
    Sheet sheet("menus");
    // Where the previous screen was opened from; empty before the first.
    std::optional<MainMenu::Panel> place;
    for (const MenuScreens::Screen& screen : MenuScreens::kAll) {
        if (!IsWanted(screen.name)) continue;
        // Neighbours in the table that open from the same place share a game. Another starting
        // place needs a restart, except for the first screen, whose game is still fresh.
        if (place && place != screen.from) game.Restart();
        // The exchange stores the new place and compares the old one. An empty place differs from
        // any panel, so the first screen also gets its way there.
        if (std::exchange(place, screen.from) != screen.from) MenuScreens::GoTo(game, screen.from);
        // Set for each screen, and so again after a restart.
        GameData::FindInstance()->heroStats.winCount.at(Index(DamageSource::W01BossMain02)) = 1;
        for (size_t i = 0; i < std::size(kShapes); ++i) {
            Renderer::SetScreen(kShapes[i].first, kShapes[i].second, false);
            Texts::SetLanguage(i == 1 || i == 2 ? "de" : "en");
            screen.open ? screen.open() : MenuScreens::ButtonTo(screen)->Click();
            game.Seconds(2);
            const Ref<SceneObject> shown = MenuScreens::Shown(screen); // none for a notice that comes only once
            // No picture if nothing is shown, one for a screen without tabs, otherwise one for
            // each tab.
            const size_t pages = shown ? std::max<size_t>(1, MenuScreens::TabsOf(*shown).size()) : 0;
            for (size_t page = 0; page < pages; ++page) {
                sheet.Add(ShootScreen(300.f / float(kShapes[i].second)));
                game.Press("MenuBumpersBrowse");
                game.Seconds(0.5f);
            }
            // Back to the starting place, from which the next shape opens the screen again.
            game.Press("Cancel");
            game.Seconds(1);
        }
    }
}

// What comes up unasked: notices, tips, the attract mode, thanks, and the rhythm mode's grid.
GALLERY(popups) {
    GameBench game;
    Sheet sheet("popups");
    // Switches the screen off again afterwards, so that it doesn't show in the next picture.
    const auto show = [&](SceneObject& screen, float seconds = 1.2f) {
        screen.SetActive(true);
        game.Seconds(seconds);
        sheet.Add(ShootScreen());
        screen.SetActive(false);
    };
    MenuScreens::GoTo(game, MainMenu::Panel::Main);
    UIRoot& screens = *UIRoot::Get();
    GameData& data = *GameData::FindInstance();
    data.gameMode = GameData::GameMode::RhythmBased;
    game.Frames(2);
    sheet.Add(ShootScreen());
    data.gameMode = GameData::GameMode::Normal;
    MenuScreens::FromTitle(MainMenu::Panel::AttractMode)();
    show(*Menu().attractMode);
    Menu().GoToMainMenu(true);
    // The kind of error is chosen first; the helper then only shows the popup and waits.
    screens.UIErrorPopup()->Enable(UIErrorPopup::ErrorType::SaveFail);
    show(screens.UIErrorPopup()->Object());
    show(screens.FindPanel("ThankYouForPlayingPanel")->Object());

    Menu().GoToMainMenu(true);
    data.WasModeShownFlag = ~0;
    // Set before the play button is pressed, as the story is shot on the way into the run.
    data.lastStoryVariantIdx = GameData::StoryVariant::W02FirstPageIntroStory;
    screens.MainPanel()->PlayButton();
    game.Seconds(1);
    screens.DeskPanel()->OpenCurrentlySelectedComic();
    game.Seconds(1);
    sheet.Add(ShootScreen());
    RunTools::PressOnToNextPage(game);
    game.Seconds(2);
    RunTools::LeavePage(game);
    game.Seconds(3);
    sheet.Add(ShootScreen());
    RunTools::PressOnToNextPage(game);
    data.gameMode = GameData::GameMode::RhythmBased;
    game.Seconds(2);
    SessionData::FindInstance()->player->comboSystem->actualCombo = 5;
    // Called by hand because no frame runs between setting the combo and taking the picture.
    GameMaster::gm->rhythmBasedTime->Update();
    sheet.Add(ShootScreen());
    show(*screens.guiEvent);
    // Both wins are on record before the popup becomes active.
    for (const DamageSource boss : {DamageSource::W01BossMain01, DamageSource::W01BossMain03})
        data.heroStats.winCount.at(Index(boss)) = 1;
    show(screens.uiComicUnlocked->Object());
}

// What players see of an online session: every wait, and who plays.
GALLERY(online) {
    // The ends of text keys; the loop puts "OnlineSessionStatus." before them.
    constexpr const char* kWaits[] = {"AwaitingForHostToLoadLevels",
                                      "AwaitingForHostToRestart",
                                      "AwaitingForHostToStart",
                                      "AwaitingForTheOtherPlayerToContinue",
                                      "BossFight",
                                      "ClientIsConnecting",
                                      "ClientIsLoading",
                                      "JoiningSession",
                                      "OtherPlayerPaused",
                                      "SpecialEvent"};
    GameBench game;
    Sheet sheet("online");
    game.StartRun();
    // Must come before the lines below, which need a second player: at(1) throws if there is none.
    GameMaster::SetCoopActive(true, {}, true);
    SessionData::FindInstance()->players.at(0)->playerInfo = {"Bob", 1};
    SessionData::FindInstance()->players.at(1)->playerInfo = {"Maximiliane_2000", 2};
    SessionData::FindInstance()->players.at(1)->isLocalPlayer = false;
    UIRoot& screens = *UIRoot::Get();
    for (size_t i = 0; i < std::size(kWaits); ++i) {
        // Four shapes and two languages go round together, so a shape always has the same
        // language: the first and third English, the others German.
        const auto [width, height] = kShapes[i % std::size(kShapes)];
        Renderer::SetScreen(width, height, false);
        Texts::SetLanguage(i % 2 ? "de" : "en");
        screens.UIOnlineSessionNotification()->EnableAndSetMessage("OnlineSessionNotification.PlayerJoined",
                                                                   "Maximiliane_2000");
        screens.onlineSessionStatusUi->EnableAndSetMessage(Join("OnlineSessionStatus.", kWaits[i]));
        game.Seconds(1.2f);
        sheet.Add(ShootScreen(300.f / float(height)));
    }
    // The loop ended with its tenth wait, so the pictures from here on are 1024 by 768 and in
    // German.
    screens.onlineSessionStatusUi->Object().SetActive(false);
    game.Seconds(3);
    sheet.Add(ShootScreen(1)); // the HUD of two, one of them far away
    game.Press("Pause");
    game.Seconds(0.5f);
    screens.PauseMenuPanel()->PlayersButton();
    game.Seconds(0.5f);
    const Ref<SceneObject> second = Menu().ScreenOf(MainMenu::Panel::Players)->FindChild("Second");
    // Switched on by hand, so that the picture has a row for the second player.
    second->SetActive(true);
    sheet.Add(ShootScreen());
    Texts::SetLanguage("de");
    // The action is empty, so the question can be shown without a ban behind it.
    UIRoot::Get()->ConfirmPanel()->Ask(
        MainMenu::Panel::Players, second->Parent(), [] {}, "MainMenu.Ban.Text");
    game.Seconds(0.5f);
    sheet.Add(ShootScreen());
}
