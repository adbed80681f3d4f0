#pragma once
#include "progression/tutorial.h"
#include "run_tools.h"

// Ways into the tutorial, for tests and pictures.
namespace TutorialTools {
inline void Begin(GameBench& game, int book = 0) {
    Tutorial::isLeftOut = false;
    game.StartRun(book);
    game.Seconds(0.5f);
}

// Passes the rooms before it without playing them.
inline Ref<Tutorial> GoToLesson(GameBench& game, Tutorial::TutorialStep step) {
    for (const World::Room& room : RunTools::WayTo(RunTools::TheWorld().levelsGrid.array2DAsList.back())) {
        if (std::ranges::count(FindAllIn<Tutorial>(Scenes::Active()), step, [](auto& zone) { return zone->step; }))
            break;
        RunTools::GoTo(game, room);
    }
    for (const Ref<Tutorial>& zone : FindAllIn<Tutorial>(Scenes::Active()))
        if (zone->step == step) return zone;
    throw GameError(Join("no room teaches ", NameOf(step)));
}
}
