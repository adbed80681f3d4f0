#include "gallery.h"
#include "run_tools.h"

// The map of each book, after a walk through the middle of the page.
GALLERY(map) {
    Sheet sheet("map");
    for (int book = 0; book < 4; ++book) {
        GameBench game;
        game.StartRun(book);
        const std::vector<World::Room> rooms = RunTools::TheWorld().RoomsOfGrid();
        RunTools::GoTo(game, rooms.at(rooms.size() / 2));
        game.Press("ShowMap");
        game.Seconds(0.4f);
        sheet.Add(ShootScreen(0.75f));
    }
}
