/*
 * Three galleries share one helper that plays a scripted scene once for each language and screen
 * shape, and collects the pictures of each pass in a sheet of its own. A gallery hands over two
 * functions: one brings a fresh bench to its first screen, the other fills the profile or the run
 * with something to show and walks through the screens by scripted input. The second gets a
 * callback for pictures, so the wait before a picture and its scale are decided in one place.
 */
#include "core/game_master.h"
#include "engine/data/texts.h"
#include "engine/render/renderer.h"
#include "gallery.h"
#include "give_item.h"
#include "hero/platformer_character_2d.h"
#include "menu_tools.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"
#include "presentation/devices/android_game_center.h"
#include "progression/records/achievements_panel.h"
#include "ui/handbook/handbook_panel.h"
#include "ui/panels/pause_menu_panel.h"

namespace {
// Plays once in English at 16:9, and in German at 4:3, 21:9 and a phone's size. `start` leads to the first screen.
void InEveryShape(const std::string& name, void (*start)(GameBench&),
                  void (*play)(GameBench&, const std::function<void()>& shoot)) {
    // The width becomes part of the sheet's name, as in stats_1280 or stats_844, so each width may
    // appear only once here. A new shape needs a width of its own, even with another language.
    const std::tuple<const char*, int, int> shapes[] = {
        {"en", 1280, 720}, {"de", 960, 720}, {"de", 1680, 720}, {"de", 844, 390}};
    for (const auto& [language, width, height] : shapes) {
        const std::string title = name + "_" + std::to_string(width);
        if (!IsWanted(title)) continue;
        Sheet sheet(title);
        // The bench is built after the check of the title, so a shape that isn't wanted doesn't
        // start the engine.
        GameBench game;
        start(game);
        Texts::SetLanguage(language);
        Renderer::SetScreen(width, height, false);
        // The callback holds references to this pass's bench and sheet. It must not be kept beyond
        // the call.
        play(game, [&] {
            game.Seconds(0.5f);
            // Wide screens shrink to about 640 pixels and narrower ones are never enlarged: 1280
            // gives a scale of 0.5, 960 about 0.67, and anything up to 640 stays at 1.
            sheet.Add(ShootScreen(std::min(1.f, 640.f / float(Renderer::Width()))));
        });
    }
}

void StartInRun(GameBench& game) {
    game.StartRun();
}
void StartAtDesk(GameBench& game) {
    MenuTools::OpenDesk(game);
}
}

// The four pages of a hero's stats, and an achievement's popup.
GALLERY(stats) {
    InEveryShape("stats", StartInRun, [](GameBench& game, const auto& shoot) {
        for (const char* item : {"Helmet_Knight_02", "Body_Paladin_03", "Shoes_Knight_02", "Apple", "Apple", "Apple",
                                 "Ankh", "GunOil", "InkMagnet", "CoughSyrup", "MonksBlessing"})
            GiveItem(item);
        const Inventory& inventory = *SessionData::FindInstance()->player->inventory;
        // An item of type Blessing must be in the inventory by now, as the result is used at once.
        // The assignment replaces its whole list, so the page shows these two values whatever the
        // item came with.
        inventory.GetInventoryItemByType(ItemType::Blessing)->GetComponent<ItemInfo>()->properties = {
            {Modifier::ReloadSpeed, 20}, {Modifier::HealthDropCollectionRange, 30}};
        // The highest index is 20, so the table needs at least 21 challenges.
        for (const size_t open : {3u, 7u, 13u, 20u}) GameData::FindInstance()->challenges[open].isUnlocked = true;
        UIRoot::Get()->achievementPopup->Add("HappyPacifist");
        // With the half second inside shoot, the popup is pictured 1.5 seconds after it was added.
        game.Seconds(1);
        shoot();
        game.Seconds(5);
        // The first action opens the stats and the other three browse, which makes four pictures
        // for four pages.
        for (const char* action : {"Hero Stats", "MenuBumpersBrowse", "MenuBumpersBrowse", "MenuBumpersBrowse"}) {
            game.Press(action);
            shoot();
        }
    });
}

// The second hero's stats with a pad in hand, the achievement popup in co-op, and the popups of a console.
GALLERY(stats_coop) {
    InEveryShape("stats_coop", StartInRun, [](GameBench& game, const auto& shoot) {
        // The pad must exist before the controllers are asked for, and gets two frames to be
        // noticed. Without a joystick in the list, at(0) throws.
        ScriptedPad pad;
        game.Frames(2);
        GameMaster::SetCoopActive(true, Input::Controllers(ControllerType::Joystick).at(0), false);
        UIRoot& screens = *UIRoot::Get();
        screens.achievementPopup->Add("HappyPacifist");
        game.Seconds(1);
        shoot();
        game.Seconds(5);
        const auto tap = [&](const char* button) {
            // Press and release each last three frames, so that the game sees both states. One tap
            // takes six frames.
            for (const float amount : {1.f, 0.f}) pad.Set(button, amount), game.Frames(3);
        };
        tap("Start");
        screens.PauseMenuPanel()->StatsButton();
        for (const char* button : {"X", "Right Shoulder", "Right Shoulder", "Right Shoulder"}) tap(button), shoot();
        tap("B"), tap("B");
        // Each popup is switched off before the next one is found, so no two share a picture. They
        // are switched on directly, without the event that would raise them.
        for (const char* name : {"PlayerChanged", "InvitedUserDiffers", "GamepadDisconnected"}) {
            SceneObject& popup = *screens.Object().FindChild(name);
            popup.SetActive(true);
            shoot();
            popup.SetActive(false);
        }
    });
}

// The title's ways to achievements and leaderboards, and the handbook's statistics and items.
GALLERY(records) {
    InEveryShape("records", StartAtDesk, [](GameBench& game, const auto& shoot) {
        GameData& data = *GameData::FindInstance();
        // One achievement stays without its award, so the list shows both looks.
        for (size_t i = 0; i < data.achievements.size(); ++i) data.achievements[i].awarded = i != 4;
        for (size_t i = 0; i < data.heroStats.winCount.size(); ++i) data.heroStats.winCount[i] = int(i % 9);
        // The statuses repeat as 0, 1, 2, 1, 1, so all three values turn up within any five
        // neighbours.
        for (size_t i = 0; i < data.blueprintsStatusList.size(); ++i)
            data.blueprintsStatusList[i].itemDiscoverdStatus = GameData::ItemDiscoverStatus(i % 5 > 2 ? 1 : i % 5);
        data.heroStats.timePlayed = 90184;
        // Reports 19 rising scores, from 7 to 133.
        for (int score = 1; score < 20; ++score)
            AndroidGameCenter::ReportScore(LocalGamesService::Board::HighestComboNew, score * 7);
        game.Press("Cancel");
        game.Seconds(1);
        shoot();
        Menu().GoToPanel(MainMenu::Panel::Achievements, MainMenu::Panel::Main, Menu().currentPanelObject);
        shoot();
        Menu().GoToPanel(MainMenu::Panel::Leaderboard, MainMenu::Panel::Main, Menu().currentPanelObject);
        for (int tab = 0; tab < 2; ++tab) game.Frames(2), game.Press("MenuTriggersBrowse");
        shoot();
        game.Press("Cancel");
        game.Seconds(0.5f);
        game.Press("Submit");
        game.Seconds(1);

        MenuTools::OpenHandbook(game);
        MenuTools::OpenTab(game, HandbookPanel::Page::Stats);
        // The picture comes before the press, so the section that is open at first is included.
        // The third press only moves on from the last picture.
        for (int section = 0; section < 3; ++section) shoot(), game.Press("MenuTriggersBrowse");
        game.Frames(2);
        MenuTools::OpenTab(game, HandbookPanel::Page::Items);
        for (int page = 0; page < 2; ++page) shoot(), game.Press("MenuTriggersBrowse");
    });
}
