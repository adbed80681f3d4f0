/*
 * Plays the lessons of the tutorial and, in other worlds, the one about the map. Each call first
 * tries the tasks of active zones, which press a key at once or deal with the zone's nearest
 * living enemy. If none takes the call, the hero walks on to a zone that still waits behind its
 * wall. Nothing is kept between calls, so each step is judged by where hero and enemy are now.
 */
#include "progression/tutorial.h"
#include "combat/damageable_object_enemy.h"
#include "devtools/self_play/errand.h"
#include "hero/platformer_character_2d.h"
#include "progression/tutorial_ui.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
// Does what the tutorial asks for. Shooting, ink and combos are left to the errands that do them everywhere.
class TakeLessons : public Errand {
    using Step = Tutorial::TutorialStep;
    static constexpr float kStrikesFrom = 3, kThrowsFrom = 9, kJumpsFrom = 4; // units
    static constexpr float kAbove = 1.4f, kHighEnough = 4;                    // units beside and over the enemy's feet
    static constexpr float kBeyond = 2;                                       // units behind the line of a zone

    bool Play(Bot& bot) override {
        if (!World::FindInstance()->isTutorial) {
            if (TutorialUI::Progress() != TutorialUI::LinearTutorialStep::Map) return false;
            // Again and again, because a host may be closing his map just then.
            if (UIRoot::Get()->TutorialUI()->isShowingTutorial) bot.controls.Tap("QuickViewMap", 1);
            return true;
        }
        Ref<Tutorial> next;
        for (const Ref<Tutorial>& zone : FindAllIn<Tutorial>(Scenes::Active())) {
            if (zone->isActive && !zone->taskDone && DoTask(bot, *zone)) return true;
            if (!zone->isActive && zone->blockadeWall) next = zone;
        }
        // For a zone at x 10 he heads for 14 and may stop 2 short of it, at 12, which is still
        // past the line.
        return next && bot.pilot.GoTo(next->Position() + Vec3(2 * kBeyond, 0), kBeyond) != Pilot::Trip::NoWay;
    }

    static bool DoTask(Bot& bot, const Tutorial& zone) {
        switch (zone.step) {
        case Step::Dash: bot.controls.Tap("Dash"); return true;
        // This takes two calls: one finds him on the ground and jumps, a later one finds him in
        // the air and dashes.
        case Step::AirDash: bot.controls.Tap(bot.hero->isOnGround ? "Jump" : "Dash"); return true;
        case Step::Superpower: bot.controls.Tap("SuperPower1"); return true;
        case Step::Melee: return Attack(bot, zone, "Melee", kStrikesFrom);
        case Step::Grenades: return Attack(bot, zone, "SuperPower2", kThrowsFrom);
        case Step::Stomp: return Stomp(bot, zone);
        default: return false;
        }
    }

    static Ref<DamageableObjectEnemy> Nearest(const Bot& bot, const Tutorial& zone) {
        const auto distance = [&](const auto& enemy) { return (enemy->Position() - bot.hero->Position()).Length(); };
        Ref<DamageableObjectEnemy> nearest;
        for (const Ref<DamageableObjectEnemy>& enemy : zone.enemies)
            if (enemy && !enemy->isDead && (!nearest || distance(enemy) < distance(nearest))) nearest = enemy;
        return nearest;
    }

    // Aims while still on the way, but acts only within range. False means that no enemy of the
    // zone is left alive.
    static bool Attack(Bot& bot, const Tutorial& zone, std::string_view action, float range) {
        const Ref<DamageableObjectEnemy> enemy = Nearest(bot, zone);
        if (!enemy) return false;
        bot.controls.AimAt(bot.hero->playerCenter->Position(), enemy->BodyCenter());
        if (bot.pilot.GoTo(enemy->Position(), range) == Pilot::Trip::Arrived) bot.controls.Tap(action);
        return true;
    }

    static bool Stomp(Bot& bot, const Tutorial& zone) {
        const Ref<DamageableObjectEnemy> enemy = Nearest(bot, zone);
        if (!enemy) return false;
        const Vec2 way = enemy->Position() - bot.hero->Position();
        // A leap that the pilot has begun is left to GoTo, or the steering below would interfere
        // with it.
        if (bot.hero->isOnGround || bot.pilot.IsLeaping()) {
            if (bot.pilot.GoTo(enemy->Position(), kJumpsFrom) != Pilot::Trip::Arrived) return true;
            bot.controls.PressAnew("Jump");
        } else if (std::abs(way.x) < kAbove && -way.y > kHighEnough) {
            // With the hero at (10, 6) and the enemy at (11, 1) the way is (1, -5): 1 is under 1.4
            // and 5 is over 4, so down is held. From (8, 6) he is 3 units off to the side, so he
            // holds Jump and drifts right instead.
            bot.controls.Hold("Vertical", -1);
        } else {
            bot.controls.Hold("Jump");
            bot.controls.Hold("Horizontal", std::abs(way.x) < kAbove ? 0 : std::copysign(1.f, way.x));
        }
        return true;
    }
};
ERRAND(TakeLessons, Urgency::Danger)
}
