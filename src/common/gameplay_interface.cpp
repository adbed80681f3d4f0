/*
 * Shows and hides parts of the HUD, runs an action behind a full-screen fade, and selects a first
 * button in a menu. The fade is a routine that holds a Cover across all its waits, from before the
 * colour rises until it has gone again.
 */
#include "common/gameplay_tools.h"

#include "core/game_master.h"
#include "core/game_options.h"
#include "engine/animation/animator.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "ui/health_bar.h"
#include "ui/in_game_ui.h"
#include "ui/ui_root.h"

namespace {
// As long as it lives the screen is covered and nobody gives orders. It goes with its routine, however that ends.
class Cover {
public:
    explicit Cover(const Ref<SceneObject>& overlay) : overlay_(overlay), events_(EventSystem::Current()) { Set(true); }
    ~Cover() { Set(false); }
    Cover(const Cover&) = delete;

private:
    // Uncovering doesn't bring back former values: navigation is on and input unblocked
    // afterwards, whatever they were before.
    void Set(bool covered) {
        if (overlay_) overlay_->SetActive(covered);
        if (events_) events_->sendsNavigation = !covered;
        if (Ref<GameOptions> options = GameOptions::FindInstance()) options->blockInput = covered;
    }
    Ref<SceneObject> overlay_;
    Ref<EventSystem> events_;
};
}

void GameplayTools::InGameUI(bool general, bool health, bool ink) {
    // The leading :: is needed because the plain name means this function here, not the class.
    Ref<::InGameUI> hud = GameMaster::gm ? GameMaster::gm->inGameUi : nullptr;
    if (!hud) return;
    hud->GetComponent<CanvasGroup>()->alpha = general;
    for (const Ref<HealthBar>& bar : hud->healthBars) bar->GetComponent<CanvasGroup>()->alpha = health;
    if (hud->scoreText) hud->scoreText->Object().Parent()->Parent()->GetComponent<CanvasGroup>()->alpha = ink;
    hud->showSessionTime = general;
    if (hud->enemiesInRoomText) hud->enemiesInRoomText->Object().Parent()->SetActive(false);
}

Routine GameplayTools::FadeOutAndInvokeMethod(std::function<void()> action, Color fadeColor) {
    Ref<Animator> fade = UIRoot::Get()->GUIFade;
    Ref<SceneObject> overlay = fade->Object().Parent();
    if (overlay->IsActiveSelf()) co_return;
    // Must follow the check, since it activates the very overlay that is checked. A call turned
    // away there has no Cover, whose end would uncover the fade still running.
    Cover cover(overlay);
    fade->GetComponentInChildren<Image>(true)->color = fadeColor;
    co_await Until([fade] { return fade->HasPassed("Fade_Idle", 0); });
    action();
    co_await EndOfFrame();
    co_await EndOfFrame();
    fade->SetTrigger("Next");
    // The overlay is switched off when the routine ends, so without this wait the fade-out would
    // be cut short.
    co_await Until([fade] { return !fade->InTransition() && fade->HasPassed("Fade_Out"); });
}

void GameplayTools::HighlightFirstButton(const Ref<SceneObject>& parent) {
    Ref<EventSystem> events = EventSystem::Current();
    if (!events) return;
    for (const Ref<Button>& button : parent->GetComponentsInChildren<Button>()) {
        if (!button->IsInteractable()) continue;
        events->Select(button->Object());
        if (Ref<Animator> animator = button->GetComponent<Animator>()) animator->SetTrigger("Highlighted");
        return;
    }
}

// Takes the Ref by value, because the routine still needs it after the wait.
Routine GameplayTools::HighlightButtonNextFrame(Ref<SceneObject> buttonToHighlightParent) {
    co_await EndOfFrame();
    HighlightFirstButton(buttonToHighlightParent);
}
