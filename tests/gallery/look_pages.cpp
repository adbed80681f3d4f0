/*
 * Opens the handbook on four screen sizes and clicks through its pages by the names of their
 * widgets, with a picture after each group of clicks. The handbook is closed before the next size
 * is set. A last picture shows the look page in the rhythm mode.
 */
#include "core/game_master.h"
#include "engine/data/texts.h"
#include "engine/render/renderer.h"
#include "engine/ui/selectable.h"
#include "gallery.h"
#include "menu_tools.h"
#include "ui/handbook/handbook_panel.h"
#include "ui/looks/customize_hero_ui.h"

// The handbook's pages for look, heads and loadout: in English, then in German on other screens, the last in co-op.
GALLERY(look_pages) {
    GameBench game;
    Sheet sheet("look_pages");
    MenuTools::OpenDesk(game);
    GameData::FindInstance()->challenges[Index(GameData::ChallengeType::MeleeWeaponChallenge1)].isCompleted = true;
    const auto shootAfter = [&](std::initializer_list<std::string_view> clicks, float scale) {
        // The widgets are gathered anew for each name, since a click can bring up those that the
        // next name needs. A name that isn't found is passed over without a word.
        for (const std::string_view name : clicks)
            for (const Ref<Selectable>& widget : UIRoot::Get()->HandbookPanel()->GetComponentsInChildren<Selectable>())
                if (widget->Name() == name) MenuTools::Click(game, widget->Object());
        game.Seconds(0.4f);
        sheet.Add(ShootScreen(scale));
    };
    for (const auto& [width, height] : {std::pair(1280, 720), {960, 720}, {1680, 720}, {844, 390}}) {
        // The low screen is shot at full size, as half of 390 pixels would be too small to read.
        const float scale = height < 720 ? 1 : 0.5f;
        Renderer::SetScreen(width, height, false);
        Texts::SetLanguage(width == 1280 ? "en" : "de");
        if (height < 720) GameMaster::SetCoopActive(true, nullptr, false);
        MenuTools::OpenHandbook(game);
        shootAfter({"TabLook", "Hero", "Hair", "Beard"}, scale);
        if (width == 1280) shootAfter({"Pumpkin", "Devil"}, scale);
        shootAfter({"MoreHeads"}, scale);
        shootAfter({"ToOwn"}, scale);
        shootAfter({"ToGallery", "TabLoadout", "FireAxe", "BulletTime"}, scale);
        game.Press("Cancel");
        game.Seconds(1.5f);
    }
    // Screen size, German and co-op are still those of the last round here.
    GameData::FindInstance()->gameMode = GameData::GameMode::RhythmBased;
    CustomizeHeroUI::Find()->DressForGameMode();
    MenuTools::OpenHandbook(game);
    shootAfter({"TabLook"}, 1);
}
