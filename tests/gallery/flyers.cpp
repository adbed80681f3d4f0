#include "core/run/session_data.h"
#include "gallery.h"
#include "hero/platformer_character_2d.h"

// The flyers of each book attack a hero who stands still, a picture every 0.4 seconds.
GALLERY(flyers) {
    for (int book = 1; book <= 3; ++book) {
        GameBench game;
        game.Start(Join("W0", book, "_PracticeRoom_Flyers"));
        game.Frames(3);
        const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
        hero->SetPosition(hero->Position() + Vec3(12, 0));
        Sheet sheet(Join("flyers_W0", book));
        game.Seconds(0.6f);
        for (int picture = 0; picture < 12; ++picture) {
            game.Seconds(0.4f);
            SessionData::FindInstance()->AddHP(hero, 100);
            sheet.Add(ShootScreen(0.45f));
        }
    }
}
