#include "npcs/interactable_item.h"

#include "common/button_glyphs.h"
#include "common/current.h"
#include "common/lifetimes.h"
#include "core/game_master.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "presentation/devices/android_input.h"
#include "ui/main_menu.h"
#include "ui/ui_root.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
Ref<PlatformerCharacter2D> VisitorOf(const Collider& collider) {
    return collider.Object().tag == "PlayerTrigger" ? collider.GetComponentInParent<PlatformerCharacter2D>(true)
                                                    : nullptr;
}

void OfferUseButton(bool isOffered) {
    if (const Ref<AndroidInput> touch = GameMaster::gm->androidInput) touch->useButtonActive = isOffered;
}
}

void InteractableItem::Enabled() {
    if (const Ref<Canvas> bubble = GetComponentInChildren<Canvas>(true)) canvasPopUp = bubble->Object();
    showGUI = false; // the heroes may have left the room from here
    SetShown(canvasPopUp, false);
}

void InteractableItem::Start() {
    player = OrFirstHero(player);
}

void InteractableItem::TriggerEntered(const Ref<Collider>& other) {
    const Ref<PlatformerCharacter2D> hero = VisitorOf(*other);
    if (!hero || !IsEnabled()) return;
    player = hero;
    showGUI = SessionData::FindInstance()->player->isNearPackage = true;
    RefreshLocalizedText();
    if (!std::ranges::count(playersInRange, hero)) playersInRange.push_back(hero);
}

void InteractableItem::TriggerLeft(const Ref<Collider>& other) {
    const Ref<PlatformerCharacter2D> hero = VisitorOf(*other);
    if (!hero || !std::erase(playersInRange, hero)) return;
    showGUI = SessionData::FindInstance()->player->isNearPackage = false;
    SetShown(canvasPopUp, false);
    OfferUseButton(false);
}

void InteractableItem::RefreshLocalizedText() {
    if (!canvasPopUp) return;
    popUpText = GetPopupText();
    const auto& heroes = SessionData::FindInstance()->players;
    CommonTools::ShowActionGlyphs(canvasPopUp->GetComponentInChildren<RichText>(true), popUpText,
                                  player->isLocalPlayer ? player : heroes.at(1 - player->playerIndex));
}

bool InteractableItem::CanOpenInteractableItem() {
    if (!showGUI || !CheckPlayerInput()) return false;
    const Ref<WorldMap> map = World::FindInstance()->worldMap;
    const Ref<UIRoot> screens = UIRoot::Get();
    const auto* reward = static_cast<const Component*>(screens->challengeRewardUi.Owner());
    return !(map && map->canvas && map->canvas->IsEnabled()) && !screens->MainMenu()->Object().IsActive() &&
           !(reward && reward->Object().IsActive());
}

bool InteractableItem::CheckPlayerInput() {
    if (Time::Delta() == 0) return false;
    for (const Ref<PlatformerCharacter2D>& hero : playersInRange) {
        const bool mayUse = !hero->isDead && !hero->blockUseInput;
        OfferUseButton(mayUse);
        if (!mayUse ||
            !(hero->isLocalPlayer ? hero->controller->WasPressed("Use2") : hero->userControl->playerInput.use))
            continue;
        player = hero;
        return true;
    }
    return false;
}
COMPONENT(InteractableItem)
