/*
 * Photographs one enemy after another beside an idle hero, with a new game and a sheet of twelve
 * pictures for each.
 */
#include "core/run/session_data.h"
#include "gallery.h"
#include "hero/platformer_character_2d.h"

// Each of the factory's soldiers and machines meets a hero who stands still, a picture every 0.3 seconds.
GALLERY(barracks) {
    const struct {
        const char* name;
        Vec2 place; // from the hero
    } cast[] = {{"W02_Grenadier_01", {11, 0}}, {"W02_Officer_01", {10, 0}}, {"W02_AcidSoldier_01", {-10, 0}},
                {"W02_Sniper_01", {-12, 0}},   {"W02_Tank_01", {-11, 0}},   {"W02_SpiderBot_01", {8, 1}},
                {"EnemyDoor", {7, 0}},         {"SpiderHatch", {0, 9}}};
    for (const auto& [name, place] : cast) {
        if (!IsWanted(name)) continue;
        // A new game for each name keeps the earlier enemies out of the picture.
        GameBench game;
        game.Start("W02_PracticeRoom_Stage");
        game.Seconds(2);
        const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
        // The offset is added to where the hero stands after two seconds, so {-10, 0} is ten units
        // to his left.
        game.Put(name, Vec2(hero->Position()) + place);
        Sheet sheet(Join("barracks_", name));
        // Twelve steps of 0.3 seconds cover 3.6 seconds of the meeting.
        for (int picture = 0; picture < 12; ++picture) {
            game.Seconds(0.3f);
            SessionData::FindInstance()->AddHP(hero, 100);
            sheet.Add(ShootScreen(0.5f));
        }
    }
}
