/*
 * Starts a practice stage for each book, clears the hero's hints and crosshair from the picture,
 * then puts the members of that book on stage one at a time. A member acts for a fixed number of
 * frames and is shot twice in the same view, first in colour and then blackened, so the two sheets
 * match picture by picture. Once shot, it is destroyed with the other enemies in the room, which
 * keeps them out of the next picture.
 */
#include "cast.h"

#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "core/run/session_data.h"
#include "engine/render/sprite_renderer.h"
#include "gallery.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "ui/popups/action_popups.h"
#include "world/level.h"

// Each book's enemies at the size they have in the game, in colour and as silhouettes.
GALLERY(cast) {
    // The 7 units of a view come out as 7 * 720 / 26 = 193.8, so 194 pixels.
    constexpr float kPixelsPerUnit = 720 / 26.f;
    for (int book = 1; book <= 4; ++book) {
        if (!IsWanted(Join("W0", book))) continue;
        GameBench game;
        game.Start(Join("W0", book, "_PracticeRoom_Stage"));
        game.Seconds(1);
        CurrentRoom()->eliteEnemiesCount = 1;
        const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
        for (const Ref<PlayerActionPopup>& hint : FindAll<PlayerActionPopup>()) hint->SetEnabled(false);
        hero->crosshair->Object().SetActive(false);
        const Vec3 middle = hero->Position();
        Sheet colours(Join("cast_W0", book)), silhouettes(Join("cast_W0", book, "_black"));

        for (const CastMember& member : WholeCast()) {
            if (member.book != book) continue;
            const Ref<SceneObject> original = Level::GetReplacementForIndex(member.kind);
            const Ref<SceneObject> figure =
                Instantiate(original, member.SpotOnStage(middle, member.place == CastMember::LeftWall ? -1 : 1));
            const Ref<DamageableObjectEnemy> enemy =
                figure->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
            // Until those that hide have come out, but before a flyer is upon the hero.
            for (int frame = 0; frame < (member.place == CastMember::Air ? 25 : 100); ++frame) {
                // Done before each frame, so that hits and shoves don't add up over as many as 100
                // frames and the hero stays where the spots on stage are measured from.
                SessionData::FindInstance()->AddHP(hero, 100);
                hero->SetPosition(middle);
                game.Frames(1);
            }
            // Empty if the figure has no such component, or if the enemy went away during the
            // frames above.
            if (!enemy) continue;
            CurrentRoom()->RemoveAmmo();
            // A floor enemy gets 1 unit below its position and 6 above, the others 3.5 both ways.
            const Rect view{enemy->Position().x - 3.5f,
                            enemy->Position().y - (member.place == CastMember::Floor ? 1 : 3.5f), 7, 7};
            colours.Add(Shoot(view, kPixelsPerUnit, NameOf(member.kind)));
            // This changes the figure itself, so it must follow the colour picture. Alpha stays,
            // which keeps soft edges and faded parts as they were.
            for (const Ref<SpriteRenderer>& part : figure->GetComponentsInChildren<SpriteRenderer>())
                part->color = {0, 0, 0, part->color.a};
            silhouettes.Add(Shoot(view, kPixelsPerUnit));
            DestroyNow(figure);
            // The list is made before the first of them goes, and destroying one may take another
            // with it, hence the check.
            for (const Ref<DamageableObjectEnemy>& companion : FindAll<DamageableObjectEnemy>())
                if (companion) DestroyNow(companion->Object());
        }
    }
}
