// The screens around a run, in the order in which a player meets them.
#include "core/run/session_data.h"
#include "gallery.h"
#include "hero/platformer_character_2d.h"
#include "ui/panels/desk_panel.h"
#include "ui/panels/game_over_panel.h"
#include "ui/ui_root.h"
#include "world/world.h"

// One session runs through all the steps, and each press relies on the screen that the one before
// it left open. A step added or removed in the middle shifts all that follow.
GALLERY(run_screens) {
    GameBench game;
    Sheet sheet("run_screens");
    const auto pressAndShoot = [&](const char* action, float seconds) {
        game.Press(action);
        game.Seconds(seconds);
        sheet.Add(ShootScreen());
    };
    game.Start();
    // Waits until the UI exists and the loading screen is gone, for at most 20 seconds of game
    // time.
    game.Until([] { return UIRoot::Get() && !FindObject("LoadingScreen"); }, 20);
    GameData::FindInstance()->difficultyPanelShown = true;
    game.Seconds(0.5f);
    pressAndShoot("Submit", 0.5f);
    pressAndShoot("Submit", 1);
    for (int comic = 0; comic < 4; ++comic) pressAndShoot("MenuAdditionalAction", 0.4f);
    UIRoot& screens = *UIRoot::Get();
    screens.DeskPanel()->ShowHandbook();
    game.Seconds(0.5f);
    sheet.Add(ShootScreen());
    screens.DeskPanel()->ShowComics();
    pressAndShoot("Submit", 0.6f);
    game.Until([] { return World::FindInstance()->isDoneLoading; }, 30);
    pressAndShoot("Submit", 1.5f);
    pressAndShoot("Pause", 0.5f);
    game.Press("Pause");
    game.Frames(2);

    // Nobody has killed the hero here, so the killer is filled in by hand before the panels open.
    SessionData::FindInstance()->player->killer.source = DamageSource::Skeleton01;
    for (const Ref<GameOverPanel>& page : {screens.GameOverPanel(), screens.endGameGameoverPanel}) {
        // Set again for each panel, so both begin with the same amount whatever the first one did
        // with it.
        GameData::FindInstance()->ink() = 330;
        page->Object().SetActive(true);
        game.Seconds(1.5f);
        sheet.Add(ShootScreen());
        page->Object().SetActive(false);
    }
}
