#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "core/run/session_data.h"
#include "devtools/self_play/errand.h"
#include "engine/input/input.h"
#include "engine/input/scripted_input.h"
#include "engine/physics/physics.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "hero/platformer_character_2d.h"
#include "ui/panels/add_player_panel.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/ui_root.h"
#include "world/level.h"
#include "world/level_entrance.h"

namespace {
// A friend joins on the same device, with a pad. His hero keeps near the first one and shoots at whoever is in sight.
class PlaySecondHero : public Errand {
    static constexpr float kKeepsWithin = 5, kTriesAgainWithin = 12, kSees = 16; // units
    static constexpr float kIsInEarnest = 0.2f; // seconds: who comes in may still push back for a moment

    void EnterRoom() override { way_ = nullptr, waitedFor_ = 0; }

    bool Play(Bot& bot) override {
        if (!UIRoot::Get() || bot.options.isOnline) return false;
        if (bot.isPadAway)
            pad_.reset();
        else if (!pad_ && bot.options.isForTwo)
            pad_.emplace("Second pad");
        if (!SessionData::FindInstance()->IsCoOp()) return Join(bot);
        if (pad_) pad_->Set("A", 0);
        ShowWhoLeads(bot.controls.Player());
        const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->players.at(1);
        const bool canFollow = pad_ && !hero->isDead && hero->isInControl;
        if (canFollow && bot.hero && bot.hero != hero) {
            pilot_.Look(hero);
            Follow(*bot.hero);
            ShootNearest(*hero);
        }
        controls_.Send();
        return false;
    }

    // Menus listen to whoever used a device last, and a friend needs another one than that.
    void ShowWhoLeads(int player) {
        const Ref<Controller> last = Input::LastActive();
        const bool isKnown =
            last && Input::Player(player).Has(last) && (player == 1) == (Input::LastKind() == InputKind::Pad);
        const bool moves = !isKnown && Time::Frame() % 2;
        if (player == 0 && !isKnown) Hands::MoveMouse({1, 10.f * moves});
        if (pad_) pad_->Set("Right Stick X", player == 1 && moves);
    }

    // Neither hero gets through an opening while the other one is far from it.
    void Follow(const PlatformerCharacter2D& first) {
        const auto distance = [&](const auto& entrance) { return (entrance->Position() - first.Position()).Length(); };
        const bool wantsToLeave = first.wantsToLeaveLevel || first.wantedToLeaveLevel;
        waitedFor_ = wantsToLeave ? waitedFor_ + Time::Delta() : 0;
        if (waitedFor_ > kIsInEarnest)
            way_ = std::ranges::min(FindAllIn<LevelEntrance>(Scenes::Active()), {}, distance);
        else if (way_ && distance(way_) > kTriesAgainWithin)
            way_ = nullptr;
        if (way_)
            pilot_.Leave(way_);
        else
            pilot_.GoTo(first.Position(), kKeepsWithin);
    }

    // Brings the friend in, through the pause menu or on the way into a stored run of two.
    bool Join(Bot& bot) {
        UIRoot& screens = *UIRoot::Get();
        if (screens.AddPlayerPanel()->IsActiveAndEnabled()) {
            bot.options.isForTwo = true;
            if (pad_) pad_->Set("A", Time::Frame() / 10 % 2);
            return !bot.isPadAway; // else the interruption must go on, which brings the pad back
        }
        ShowWhoLeads(0);
        if (!bot.options.isForTwo) return false;
        if (const Ref<PauseMenuPanel> menu = screens.PauseMenuPanel(); menu->IsActiveAndEnabled()) {
            EventSystem::Current()->Select(menu->coopButton->Object());
            bot.controls.Tap("Submit");
        } else if (bot.hero) {
            bot.controls.Tap("Pause");
        } else {
            return false;
        }
        return true;
    }

    void ShootNearest(const PlatformerCharacter2D& hero) {
        const Vec2 eye = hero.playerCenter->Position();
        std::optional<Vec2> nearest; // the way to him
        for (const Ref<DamageableObjectEnemy>& enemy : CurrentRoom()->enemiesOnLevel) {
            if (!enemy || enemy->isDead || !enemy->Object().IsActive()) continue;
            const Vec2 way = Vec2(enemy->BodyCenter()) - eye;
            const bool isNearer = way.Length() < (nearest ? nearest->Length() : kSees);
            if (isNearer && !Physics::Ray(eye, way, way.Length() - 1, kWalls)) nearest = way;
        }
        if (!nearest) return;
        controls_.AimAt(eye, eye + *nearest);
        controls_.PressAnew("Fire1");
    }

    Ref<LevelEntrance> way_; // that the first hero wants to take
    float waitedFor_ = 0;    // seconds that he has waited there
    std::optional<ScriptedPad> pad_;
    Controls controls_{1};
    Pilot pilot_{controls_};
};
ERRAND(PlaySecondHero, Urgency::Beside)
}
