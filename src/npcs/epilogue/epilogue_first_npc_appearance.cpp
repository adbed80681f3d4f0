#include "npcs/epilogue/epilogue_first_npc_appearance.h"

#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "engine/animation/animator.h"
#include "engine/input/input.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "npcs/windows/confirm_prompt.h"

namespace {
constexpr float kIntroductionGone = 0.8f; // of the closing animation
}

void EpilogueFirstNPCAppearance::Introduce(const Ref<InteractableItem>& person) {
    SetDisplayedPackage(person, person->player->playerIndex);
    Object().SetActive(true);
}

void EpilogueFirstNPCAppearance::Enabled() {
    InteractableItemUI::Enabled();
    isLeaving_ = false;
    ShowConfirmPrompt(*this, "Continue", [this] { OnSubmit(); });
}

void EpilogueFirstNPCAppearance::Update() {
    if (isLeaving_) return;
    InteractableItemUI::Update();
    if (WasPressed("Submit")) OnSubmit();
}

void EpilogueFirstNPCAppearance::OnSubmit() {
    if (!IsOurs() || isLeaving_) return;
    TellPeer(kCloseAction);
    GoOn();
}

void EpilogueFirstNPCAppearance::RemoteActionTaken(int actionIndex, const std::string&) {
    if (actionIndex == kCloseAction) GoOn();
}

// Called when the player has read the introduction. The shop's owner runs the routine, because this window ends it.
void EpilogueFirstNPCAppearance::GoOn() {
    if (isLeaving_) return;
    isLeaving_ = true;
    displayedInteractableItem->StartRoutine(OpenShopAfterClosingThis());
}

// Plays the way out of the introduction, and then has the shop opened of whoever has introduced himself. The host opens
// it for both devices. If it does so before this window is gone, the shop closes the window.
Routine EpilogueFirstNPCAppearance::OpenShopAfterClosingThis() {
    const Ref<Animator> animator = GetComponent<Animator>();
    animator->SetTrigger("Hide");
    while (Object().IsActive() && !animator->HasPassed("ItemPanel_Hide", kIntroductionGone)) co_await NextFrame();
    const bool wasClosedByShop = !Object().IsActive();
    if (wasClosedByShop) co_return;

    Object().SetActive(false);
    const Ref<InteractableItem> shop = displayedInteractableItem;
    GameMaster::gm->Pause(shop->Object()); // until OpenPackage, for which a client waits
    if (TorvexMultiplayer::IsHost()) shop->OpenPackage();
}
COMPONENT(EpilogueFirstNPCAppearance)
