#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "core/start/common_elements_loader.h"
#include "devtools/self_play/errand.h"
#include "engine/time.h"
#include "engine/ui/selectable.h"
#include "npcs/interactable_item_ui.h"
#include "ui/panels/main_panel.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
// The questions that a player calls up himself. He expects them, and notices them sooner than what comes by itself.
constexpr std::string_view kLosesRun = "LoseProgressPanel";
constexpr std::string_view kQuestions[] = {"ConfirmPanel", "QuitPanel", kLosesRun};
constexpr std::string_view kUnaskedPages[] = {"ChangeDifficultyOnStartPanel",
                                              "ChooseGoreOnStartPanel",
                                              "DeathUI",
                                              "DeathResurrectionUI",
                                              "EndWorldPanel",
                                              "GameOverPanel",
                                              "UIEvent",
                                              "UIKilledBossesComicUnlocked"};

// A page that a player must not miss.
struct PageThatMatters {
    Ref<Component> screen;
    double noticedAfter = 0; // seconds

    static PageThatMatters Find() {
        if (!UIRoot::Get()) return {};
        const bool isReward = World::FindInstance() && World::FindInstance()->waitingForRewardsCollection;
        for (const Ref<Component>& part : UIRoot::Get()->GetComponentsInChildren<Component>()) {
            const std::string_view name = part->Class().name;
            if (std::ranges::count(kQuestions, name)) return {part, 0.5};
            if (std::ranges::count(kUnaskedPages, name) || (isReward && As<InteractableItemUI>(part.Get())))
                return {part, 1};
        }
        return {};
    }
};

// The title of somebody who has a run to lose.
Ref<MainPanel> TitleWithStoredRun() {
    const Ref<MainPanel> title = UIRoot::Get() ? UIRoot::Get()->MainPanel() : nullptr;
    return title && title->IsActiveAndEnabled() && title->isOnTop && GameData::canContinueLastGame ? title : nullptr;
}

// Without a page, a player taps through the menu to his run, and for a while after his death.
bool IsOnTheWay() {
    return CommonElementsLoader::isMainMenu || (World::FindInstance() && SessionData::FindInstance()->IsNobodyLeft());
}

// A hasty player taps jump and Enter until he has noticed a new page. Then the other errands answer it, and he taps
// again from the next run on. With a stored run he first wants to begin another one, and changes his mind.
class TapOn : public Errand {
    static constexpr float kTapsEvery = 0.15f; // seconds

    bool Play(Bot& bot) override {
        if (!bot.options.isHasty) return false;
        LookForPage(bot);
        isTapping_ = bot.hero || (isTapping_ && !HasNoticedPage());
        if (bot.hero) return false;
        const bool isAskedToLoseRun = HasNoticedPage() && page_.screen->Class().name == kLosesRun;
        if (isAskedToLoseRun) {
            hasChangedMind_ = true;
            bot.controls.Tap("Cancel");
            return true;
        }
        if (const Ref<MainPanel> title = TitleWithStoredRun()) title->buttons.at(hasChangedMind_ ? 0 : 1)->Select();
        const bool tapsOn = !HasNoticedPage() && (page_.screen || (isTapping_ && IsOnTheWay()));
        if (!tapsOn) return false;
        bot.controls.Tap("Submit", kTapsEvery);
        bot.controls.Tap("Jump", kTapsEvery);
        return true;
    }

    void LookForPage(Bot& bot) {
        const PageThatMatters page = bot.hero ? PageThatMatters() : PageThatMatters::Find();
        if (page.screen == page_.screen) return;
        if (page_.screen && !HasNoticedPage()) bot.missedPage = page_.screen->Class().name;
        page_ = page;
        shownAt_ = Time::Now();
    }
    bool HasNoticedPage() const { return page_.screen && Time::Now() > shownAt_ + page_.noticedAfter; }

    PageThatMatters page_;
    double shownAt_ = 0;
    bool isTapping_ = true, hasChangedMind_ = false;
};
ERRAND(TapOn, Urgency::Interruption)
}
