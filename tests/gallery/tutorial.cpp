#include "combat/damageable_object_enemy.h"
#include "engine/data/texts.h"
#include "gallery.h"
#include "hero/platformer_character_2d.h"
#include "tutorial_tools.h"
#include "ui/ui_root.h"

// The opening page, what a player sees on crossing each zone, and the lesson about the map.
GALLERY(tutorial) {
    for (const char* language : {"en", "de"}) {
        const std::string name = Join("tutorial_", language);
        if (!IsWanted(name)) continue;
        GameBench game;
        Sheet sheet(name);
        const auto shootAfter = [&](float seconds) {
            game.Seconds(seconds);
            sheet.Add(ShootScreen());
        };
        TutorialTools::Begin(game);
        Texts::SetLanguage(language);
        UIRoot::Get()->introPanelTutorial->SetActive(true);
        shootAfter(4);
        game.Press("Submit");
        for (const World::Room& room : RunTools::TheWorld().RoomsOfGrid()) {
            RunTools::GoTo(game, room);
            std::vector<Ref<Tutorial>> zones = FindAllIn<Tutorial>(Scenes::Active());
            std::ranges::sort(zones, {}, [](const Ref<Tutorial>& zone) { return zone->Position().x; });
            for (const Ref<Tutorial>& zone : zones) {
                if (!zone->isActive) SessionData::FindInstance()->player->SetPosition(zone->Position() + Vec3(1, 0));
                shootAfter(1);
            }
        }
        for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(Scenes::Active()))
            Destroy(enemy->Object());
        shootAfter(1);
        RunTools::TurnPage(game);
        shootAfter(3);
    }
}
