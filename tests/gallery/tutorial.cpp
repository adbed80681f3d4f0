/*
 * Plays the tutorial once for each input device, with a language and a screen width to go with it.
 * After the opening page, a short gesture on the device tells the game what the player holds. Then
 * the hero is put into one zone after another, room by room, with a picture at each stop, before
 * the enemies are removed and the page is turned.
 */
#include "combat/damageable_object_enemy.h"
#include "engine/data/texts.h"
#include "engine/input/scripted_input.h"
#include "engine/render/renderer.h"
#include "gallery.h"
#include "hero/platformer_character_2d.h"
#include "tutorial_tools.h"
#include "ui/ui_root.h"

// The opening page, what a player sees on crossing each zone, and the lesson about the map: with keys, with a pad on a
// narrow screen, and by touch on a phone's.
GALLERY(tutorial) {
    const struct {
        const char *name, *language;
        InputKind device;
        int width;
    } players[] = {{"tutorial_keys", "en", InputKind::KeyboardAndMouse, 1280},
                   {"tutorial_pad", "de", InputKind::Pad, 960},
                   {"tutorial_touch", "de", InputKind::Touch, 1600}};
    for (const auto& [name, language, device, width] : players) {
        if (!IsWanted(name)) continue;
        GameBench game;
        Sheet sheet(name);
        const auto shootAfter = [&](float seconds) {
            game.Seconds(seconds);
            sheet.Add(ShootScreen());
        };
        TutorialTools::Begin(game);
        Renderer::SetScreen(width, 720, false);
        Texts::SetLanguage(language);
        UIRoot::Get()->introPanelTutorial->SetActive(true);
        shootAfter(4);
        game.Press("Submit");
        game.Frames(2);
        ScriptedPad pad;
        // Idle, pressed and idle again gives the game a change in both directions, with three
        // frames to notice each. The mouse moves from 360 to 300 and back instead of clicking.
        for (const bool isDown : {false, true, false}) {
            if (device == InputKind::KeyboardAndMouse) Hands::MoveMouse({700, isDown ? 300.f : 360.f});
            if (device == InputKind::Pad) pad.Set("A", isDown);
            if (device == InputKind::Touch)
                Hands::Touch(1, isDown ? Hands::Finger::Down : Hands::Finger::Up, {800, 400});
            game.Frames(3);
        }
        for (const World::Room& room : RunTools::TheWorld().RoomsOfGrid()) {
            RunTools::GoTo(game, room);
            std::vector<Ref<Tutorial>> zones = FindAllIn<Tutorial>(Scenes::Active());
            // Sorted from left to right, so the lessons come in the order of a walk through the
            // room rather than in the order of the search.
            std::ranges::sort(zones, {}, [](const Ref<Tutorial>& zone) { return zone->Position().x; });
            for (const Ref<Tutorial>& zone : zones) {
                // A zone that is already active is pictured where the hero stands. For the others
                // he is set one unit to the right of the zone's position.
                if (!zone->isActive) SessionData::FindInstance()->player->SetPosition(zone->Position() + Vec3(1, 0));
                shootAfter(1);
            }
        }
        // Enemies are cleared from the active room, the last one visited, before the page is
        // turned.
        for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(Scenes::Active()))
            Destroy(enemy->Object());
        shootAfter(1);
        RunTools::TurnPage(game);
        shootAfter(3);
    }
}
