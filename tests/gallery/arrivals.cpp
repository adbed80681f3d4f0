#include "devtools/developer_tools.h"
#include "gallery.h"
#include "run_tools.h"

#include <set>

// What the player sees on coming through a wall, for each width of room and both sides. The camera then stands at the
// room's very end, where the panel's border and the ends of the backdrop are.
GALLERY(arrivals) {
    DeveloperTools::isPlayerImmortal = true;
    for (int book = 0; book < 4; ++book) {
        const std::string name = Join("arrivals_W0", book + 1);
        if (!IsWanted(name)) continue;
        GameBench game;
        Sheet sheet(name);
        std::set<std::pair<float, Direction>> shown;
        for (int pages = 0; pages < 8 && shown.size() < 6; ++pages) {
            game.StartRun(book);
            World& world = RunTools::TheWorld();
            for (const World::Room& room : world.RoomsOfGrid())
                for (size_t i = 0; i < room->description.entrancesPositions.size(); ++i) {
                    const Direction side = room->description.entrancesDirections[i];
                    if (room->areEntrancesDisabled[i] || room->isDarkLevel || room == world.currentLevel) continue;
                    if (side == Direction::Up || side == Direction::Down) continue;
                    if (room->HasBoss()) continue; // his title page would cover it
                    if (!shown.emplace(room->gridSize.x, side).second) continue;
                    world.enteredEntranceWorldPosition = room->position + room->description.entrancesPositions[i];
                    world.LoadLevel(room);
                    world.OnEnterLevel();
                    game.Seconds(0.5f);
                    sheet.Add(ShootScreen());
                }
        }
    }
    DeveloperTools::isPlayerImmortal = false;
}
