/*
 * Starts a run on each page of a book and photographs its first room, then darkens the last room
 * of the last page started and ends with the secret level. A helper loads a room if it isn't the
 * current one and places the player in it. Immortality is a global switch, so it is on for the
 * whole gallery and turned off at the end.
 */
#include "common/current.h"
#include "devtools/developer_tools.h"
#include "gallery.h"
#include "run_tools.h"

// What the player sees of a book: the boss's lair and a room of each page, then a dark room and the secret one.
GALLERY(looks) {
    DeveloperTools::isPlayerImmortal = true;
    for (int book = 0; book < kEpilogue; ++book) {
        const std::string name = Join("looks_W0", book + 1);
        if (!IsWanted(name)) continue;
        GameBench game;
        Sheet sheet(name);
        const auto show = [&](const World::Room& room) {
            World& world = RunTools::TheWorld();
            if (room != world.currentLevel) {
                world.LoadLevel(room);
                world.OnEnterLevel();
                game.Frames(2);
                world.PlacePlayerAtSpawnPoint();
                world.CheckIsSketchbook();
            }
            game.Seconds(1);
            sheet.Add(ShootScreen());
        };
        for (const int page : {kMainBossPage, 2, 1, 0}) {
            game.StartRun(book, page);
            const World::Room room = RunTools::TheWorld().RoomsOfGrid().front();
            // Cleared before the room is shown, so that it appears as a plain room.
            room->isSketchTrapLevel = false;
            show(room);
        }
        const World::Room dark = RunTools::TheWorld().RoomsOfGrid().back();
        // Set before the helper runs, which may load the room.
        dark->isDarkLevel = true;
        dark->EnableDarkness();
        show(dark);
        show(RunTools::TheWorld().secretLevel);
    }
    DeveloperTools::isPlayerImmortal = false;
}
