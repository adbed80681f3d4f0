/*
 * Opens each trap room in a bench of its own and takes two pictures, after 2.5 and 3.4 seconds, to
 * catch the traps at different moments of their movement.
 */
#include "gallery.h"

// Each book's traps and platforms at a few moments.
GALLERY(traps) {
    Sheet sheet("traps");
    for (const char* room : {"W01_PracticeRoom_Traps", "W02_PracticeRoom_Traps", "W03_PracticeRoom_Traps",
                             "W04_PracticeRoom_Traps", "W01_PracticeRoom_RareTraps", "W02_PracticeRoom_RareTraps"}) {
        if (!IsWanted(room)) continue;
        GameBench game;
        game.Start(room);
        for (float wait : {2.5f, 0.9f}) {
            game.Seconds(wait);
            sheet.Add(ShootScreen(0.7f));
        }
    }
}
