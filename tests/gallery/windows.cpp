#include "engine/data/texts.h"
#include "engine/render/renderer.h"
#include "gallery.h"
#include "npc_windows.h"

// Each box and person, and its window in German, whose words are the longer ones.
GALLERY(windows) {
    Sheet sheet("windows");
    for (const NpcWindow& window : kNpcWindows) {
        if (!IsWanted(window.name)) continue;
        GameBench game;
        game.StartRun();
        Texts::SetLanguage("de");
        game.Seconds(1);
        const Ref<InteractableItem> owner = PutBesideHero(game, window);
        owner->SetPosition(owner->Position() + Vec3(2.4f, 0));
        game.Seconds(1);
        sheet.Add(ShootScreen());
        PressUse(game);
        game.Seconds(0.5f);
        for (const int width : {960, 1680, 1280}) { // 4:3, 21:9, 16:9
            Renderer::SetScreen(width, 720, false);
            game.Frames(3);
            sheet.Add(ShootScreen());
        }
    }
}

// What comes out of trapped boxes.
GALLERY(box_traps) {
    Sheet sheet("box_traps");
    for (const bool isMonster : {false, true}) {
        GameBench game;
        game.StartRun();
        game.Seconds(1);
        const Ref<InteractableItem> box = PutBesideHero(game, kNpcWindows[0]);
        box->SetPosition(box->Position() + Vec3(5, 0));
        isMonster ? box->EnablePackageMonster() : box->EnableSkullTrap();
        game.Seconds(0.9f);
        sheet.Add(ShootScreen(0.75f));
    }
}
