// From page to page: the turn, the page before a main boss, and the end of a book.
#include "core/run/run_life_cycle.h"
#include "engine/data/texts.h"
#include "engine/render/renderer.h"
#include "engine/time.h"
#include "gallery.h"
#include "run_tools.h"
#include "world/map_render_camera.h"
#include "world/world_map.h"

GALLERY(page_turn) {
    struct Moment {
        bool presses; // Submit, before the wait
        float seconds;
    };
    const struct {
        const char* name;
        int book, page;
        std::vector<Moment> moments;
    } kPassages[] = {
        {"turn",
         0,
         0,
         {{false, 0.3f},
          {false, 1.25f},
          {false, 0.5f},
          {false, 0.15f},
          {false, 0.15f},
          {false, 3},
          {true, 0.4f},
          {false, 2}}},
        {"boss", 1, 2, {{false, 2}, {true, 1.2f}}},
        {"book", 0, 3, {{false, 1.5f}, {true, 0.7f}, {true, 0.55f}}},
        {"epilogue", 3, 0, {{false, 0.15f}}},
    };
    GameBench game;
    for (const auto& passage : kPassages) {
        if (!IsWanted(passage.name)) continue;
        Sheet sheet(std::string("page_") + passage.name);
        game.Restart("W01_PracticeRoom_Pit");
        game.Frames(2);
        Texts::SetLanguage(passage.book == 1 ? "de" : "en");
        game.StartRun(passage.book, passage.page);
        if (passage.book == kEpilogue)
            GameplayTools::RestartGameCutScene(kEpilogue, true);
        else
            RunTools::LeavePage(game);
        ShootScreen(); // without a window, the map's camera draws only when a picture is taken
        for (const Moment& moment : passage.moments) {
            if (moment.presses) game.Press("Submit");
            game.Seconds(moment.seconds);
            if (Time::Scale() == 0) RunTools::TheWorld().worldMap->mapRenderCamera->RenderMap(true);
            ShootScreen(); // letters take their size from the picture before
            sheet.Add(ShootScreen());
            if (moment.seconds < 1 || Time::Scale() != 0) continue;
            for (const int width : {960, 1680, 1280}) { // what stays a while is also shown on other shapes of screen
                Renderer::SetScreen(width, 720, false);
                game.Frames(2);
                if (width != 1280) sheet.Add(ShootScreen(0.35f));
            }
        }
    }
}
