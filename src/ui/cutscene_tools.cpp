#include "ui/cutscene_tools.h"

#include "coop/overlays/ui_online_session_status.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "ui/ui_root.h"
#include "ui/widgets/puppet_view.h"
#include "ui/widgets/ui_buttons.h"

namespace {
Ref<Component> screenThatOffers; // the one whose "Continue" is shown
}

// Shows "Continue" as the only prompt. Screens call it in each frame, so it does nothing when the prompt is there.
void Cutscene::OfferToContinue(Component& screen, std::function<void()> whenClicked) {
    UIButtons& prompts = *UIRoot::Get()->UIButtons();
    const Ref<SceneObject>& prompt = prompts.RightButtons.at(0);
    const bool isOffered = prompt->IsActive() && screenThatOffers.Get() == &screen;
    if (isOffered) return;
    screenThatOffers = screen;
    prompts.Object().SetActive(true);
    prompts.DeactivateAllButtons();
    prompts.Offer(prompt, Prompt::Continue, screen, std::move(whenClicked));
}

void Cutscene::HidePrompts() {
    screenThatOffers = nullptr;
    if (UIRoot::Get() && UIRoot::Get()->UIButtons()) UIRoot::Get()->UIButtons()->DeactivateAllButtons();
}

// Makes puppets of the heroes that stand still, and shows them on the screen.
std::vector<Ref<SceneObject>> Cutscene::ShowHeroes(const SceneObject& screen) {
    return PuppetView::ShowHeroes(screen, {.scale = 0.87f});
}

// Moves the second of two heroes beside the first one. All puppets begin in the same place, so that is done once they
// are seen to stand in each other.
void Cutscene::SetApart(const std::vector<Ref<SceneObject>>& puppets) {
    constexpr float kGap = 1.7f; // units
    const bool areTwo = puppets.size() > 1 && puppets[0] && puppets[1];
    if (!areTwo) return;
    const bool standInEachOther = puppets[0]->LocalPosition() == puppets[1]->LocalPosition();
    if (standInEachOther) PuppetView::Shift(puppets[1], kGap);
}

bool Cutscene::LacksHostsPage() {
    return TorvexMultiplayer::IsClient() && TorvexMultiplayer::Get()->isAwaitingForWorldData;
}

// Called in each frame before a page is turned. Returns true while that has to wait for the host's page, and tells the
// player so. Until the page begins, the game counts as loading.
bool Cutscene::WaitForHostsPage() {
    if (!LacksHostsPage()) return false;
    UIRoot::Get()->onlineSessionStatusUi->EnableAndSetMessage("OnlineSessionStatus.AwaitingForHostToLoadLevels");
    GameMaster::gm->SetGameState(GameMaster::GameState::LoadingWorld);
    return true;
}
