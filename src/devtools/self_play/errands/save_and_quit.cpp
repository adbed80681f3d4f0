#include "common/current.h"
#include "common/texts.h"
#include "core/run/session_data.h"
#include "devtools/describe_run.h"
#include "devtools/self_play/errand.h"
#include "engine/log.h"
#include "engine/physics/physics.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "hazards/collectible.h"
#include "hero/platformer_character_2d.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/panels/quit_panel.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
void LogRun(std::string_view moment) {
    for (const std::string& line : CommonTools::Split(DescribeRun(), '\n'))
        if (!line.empty()) Log(moment, ": ", line);
}

// Whoever is in the air above a trap when the run is saved begins his way through the room again.
bool StandsOnRock(const Ref<PlatformerCharacter2D>& hero) {
    return hero->isOnGround && Physics::Ray(Vec2(hero->Position()) + Vec2(0, 0.5f), {0, -1}, 1, kWalls);
}

// Leaves the run through the pause menu when its time has come. The log says how a run was left and how it was found
// again, for .ci/break_off to compare.
class SaveAndQuit : public Errand {
    bool Play(Bot& bot) override {
        if (bot.hero && !hasPlayed_) {
            hasPlayed_ = true;
            if (World::FindInstance()->worldLoadedFromSave) LogRun("Continued");
        }
        if (!hasPlayed_ || bot.options.saveAfter == 0 || Time::Now() < bot.options.saveAfter) return false;
        if (UIRoot::Get()->QuitPanel()->IsActiveAndEnabled()) {
            Collectible::Deliver(); // as the game does when it stores the run
            if (!hasSaved_) LogRun("Saved");
            hasSaved_ = true;
            bot.controls.Tap("Submit");
            return true;
        }
        if (const Ref<PauseMenuPanel> menu = UIRoot::Get()->PauseMenuPanel(); menu->IsActiveAndEnabled()) {
            // The room may have closed in the very frame of the press. Then the first button goes on with the game.
            if (menu->saveAndQuitButton->interactable)
                EventSystem::Current()->Select(menu->saveAndQuitButton->Object());
            bot.controls.Tap("Submit");
            return true;
        }
        if (bot.hero && IsGoodMoment()) bot.controls.Tap("Pause");
        return false; // the other errands play on up to the last frame
    }

    static bool IsGoodMoment() {
        // A room that is still in pencil a moment after its event is inked when the run goes on.
        const std::shared_ptr<Level> room = CurrentRoom(); // none on the title, where a lost run ends
        const bool isToBeInked = room && room->isSketchActive && !IsInEpilogue();
        return !isToBeInked && GameData::CanSaveAndQuit() &&
               std::ranges::all_of(SessionData::FindInstance()->activePlayers, StandsOnRock);
    }

    bool hasPlayed_ = false, hasSaved_ = false;
};
ERRAND(SaveAndQuit, Urgency::Screen)
}
