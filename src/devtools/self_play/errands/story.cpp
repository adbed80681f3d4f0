#include "common/current.h"
#include "core/game_master.h"
#include "devtools/self_play/use_errand.h"
#include "engine/scenes/scene.h"
#include "npcs/epilogue/epilogue_main_boss_doors.h"
#include "npcs/interactable_item_ui.h"
#include "progression/continue_prompt.h"
#include "progression/story_exit.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
// The self-playing hero hears the author, takes and unlocks blueprints, and rings for a friend. Their windows go on
// with Submit.
class MeetPeople : public UseErrand {
    static constexpr std::string_view kPeople[] = {"PackageMrScrivo", "PackageBlueprintUnlock", "SketchBlueprint",
                                                   "PackageChooseNPC"};

    Ref<InteractableItem> Find(const Bot&) override {
        for (const Ref<InteractableItem>& item : FindAllIn<InteractableItem>(Scenes::Active()))
            if (std::ranges::count(kPeople, item->Class().name)) return item;
        return {};
    }
};
ERRAND(MeetPeople, Urgency::Fetch)

// The self-playing hero goes to read a boss's letter, and leaves a story room again.
class PassStoryExit : public UseErrand {
    Ref<InteractableItem> Find(const Bot&) override {
        const Ref<StoryExit> exit = FindFirstIn<StoryExit>(Scenes::Active());
        return exit && !exit->wasVisited ? exit : nullptr;
    }
};
ERRAND(PassStoryExit, Urgency::Fetch)

// Reads pages of the story. A window that has opened over one is answered first.
class ReadOn : public Errand {
    bool Play(Bot& bot) override {
        const bool isMenuOpen = UIRoot::Get() && UIRoot::Get()->MainMenu()->Object().IsActive();
        if (isMenuOpen || InteractableItemUI::Shown() || !FindFirstIn<ContinuePrompt>(Scenes::Active()) ||
            GameMaster::gm->GetGameState() == GameMaster::GameState::GameOver)
            return false;
        bot.controls.Tap("Use2");
        return true;
    }
};
ERRAND(ReadOn, Urgency::Screen)

// The self-playing hero goes through the last boss's doors when they are open and he has seen every room in reach.
class PassLastDoors : public UseErrand {
    Ref<InteractableItem> Find(const Bot& bot) override {
        const Ref<EpilogueMainBossDoors> doors = FindFirstIn<EpilogueMainBossDoors>(Scenes::Active());
        if (!doors || !doors->opened || bot.options.staysInRoom || bot.IsLed()) return {};
        const World& world = *World::FindInstance();
        const bool isShutIn = world.currentLevel->hasBlockedEnterances;
        return isShutIn || std::ranges::all_of(world.RoomsOfGrid(), &Level::wasVisited) ? doors : nullptr;
    }
};
ERRAND(PassLastDoors, Urgency::Travel)

// Death's portal leads back into a comic book and throws the run away. Only one that began in the epilogue takes it.
bool WantsPortal(const Bot& bot) {
    return bot.options.book == kEpilogue + 1 && !bot.options.pages && !bot.options.staysInRoom;
}

class TakePortal : public UseErrand {
    Ref<InteractableItem> Find(const Bot& bot) override {
        if (!WantsPortal(bot)) return {};
        for (const Ref<InteractableItem>& item : FindAllIn<InteractableItem>(Scenes::Active()))
            if (item->Class().name == "EpilogueWorldPortal") return item;
        return {};
    }
};
ERRAND(TakePortal, Urgency::Fetch)

class DeclinePortal : public Errand {
    bool Play(Bot& bot) override {
        const Ref<InteractableItemUI> window =
            World::FindInstance() && !bot.hero && !WantsPortal(bot) ? InteractableItemUI::Shown() : nullptr;
        if (!window || window->Class().name != "EpilogueWorldPortalUI") return false;
        bot.controls.Tap("Cancel");
        return true;
    }
};
ERRAND(DeclinePortal, Urgency::Screen)
}
