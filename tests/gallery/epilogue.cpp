#include "common/current.h"
#include "core/run/session_data.h"
#include "gallery.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

// A room of the epilogue in each of its settings.
GALLERY(settings) {
    GameBench game;
    game.Start("W04_Room_11_21_01");
    game.Seconds(1.5f);
    Sheet sheet("settings");
    using enum Level::EpilogueSetting;
    for (const Level::EpilogueSetting setting : {Vampire, Demon, Viking}) {
        CurrentRoom()->chosenEpilogueSetting = setting;
        CurrentRoom()->ChooseEpilogueVariants();
        game.Frames(2);
        sheet.Add(ShootScreen(0.7f));
    }
}

// Each enemy of the epilogue attacks a hero who stands still.
GALLERY(nightmares) {
    for (const char* name : {"W04_Demon_01", "W04_Demon_01b", "W04_Demon_02", "W04_Vampire_01", "W04_Vampire_02",
                             "W04_Viking_01", "W04_Viking_02"}) {
        if (!IsWanted(name)) continue;
        GameBench game;
        game.Start("W04_PracticeRoom_Stage");
        game.Seconds(2);
        CurrentRoom()->eliteEnemiesCount = 1; // so that it isn't one by chance
        const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
        const Vec3 middle = hero->Position();
        Instantiate(Templates::Find(name), middle + Vec3(9, 0));
        Sheet sheet(name);
        for (int picture = 0; picture < 32; ++picture) {
            game.Seconds(0.25f);
            SessionData::FindInstance()->AddHP(hero, 100);
            sheet.Add(Shoot({middle.x - 6, middle.y - 1, 18, 7}, 24));
        }
    }
}
