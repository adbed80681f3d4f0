#include "npcs/blueprints/sketch_blueprint_collector_ui.h"

#include "coop/torvex_multiplayer.h"
#include "engine/animation/animator.h"
#include "engine/ui/selectable.h"
#include "npcs/shops/package_shop.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/widgets/ui_buttons.h"

namespace {
constexpr int kPostedAnimation = 2;
}

void SketchBlueprintCollectorUI::SetDisplayedPackage(const Ref<InteractableItem>& package, int playerIndex) {
    BlueprintUI::SetDisplayedPackage(package, playerIndex);
    shop = package->GetComponent<PackageShop>();
}

void SketchBlueprintCollectorUI::Enabled() {
    BlueprintUI::Enabled();
    isLeaving_ = false;
}

// Draws which of the heroes' blueprints is handed over next, and shows it. The host does that for both devices.
void SketchBlueprintCollectorUI::ChooseBlueprintDelivered() {
    if (TorvexMultiplayer::IsClient()) return;
    const Selection carried = DrawBlueprint(GameData::BlueprintStatus::hasBlueprint);
    if (!carried) return;
    Select(carried);
    SendSelection(carried);
}

// Called when the button was pressed on this device. It only works for the player whose window it is.
void SketchBlueprintCollectorUI::HandOver() {
    if (IsOurs() && !isLeaving_) DoAccept();
}

// Hands over the blueprint that is shown. Then the next one follows, or the window closes.
void SketchBlueprintCollectorUI::DoAccept() {
    if (!selectedBlueprint) return;
    TellPeer(kHandOverAction); // before the next one is chosen, or the peer would hand over that
    GameData::DeliverBlueprint(SelectedGroup());
    SoundTrigger::PlayUISound("event:/UserInterface/Blueprints/Stamp", 1);

    const bool staysOpen = GameData::HasBlueprint() && !IsFriendOnline(); // online the shop opens it anew for each one
    if (staysOpen)
        ChooseBlueprintDelivered();
    else
        BeginLeaving();
}

// Plays the last animation, after which the window is gone.
void SketchBlueprintCollectorUI::BeginLeaving() {
    isLeaving_ = true;
    buttons->DeactivateAllButtons();
    PlayUnlock(kPostedAnimation);
}

// Does what the other device has done in this window.
void SketchBlueprintCollectorUI::RemoteActionTaken(int actionIndex, const std::string& json) {
    if (actionIndex == kHandOverAction) DoAccept();
    const bool isHostsChoice = actionIndex == kSelectionAction && TorvexMultiplayer::IsClient();
    if (!isHostsChoice) return;
    const Selection hosts = ParseSelection(json);
    if (hosts) Select(hosts);
}

// Called in each frame. When nothing is left to hand over, a last animation plays before the window is gone.
void SketchBlueprintCollectorUI::Update() {
    handOverButton->interactable = IsOurs();
    if (isLeaving_)
        CloseAfterAnimation();
    else
        BlueprintUI::Update(); // a window that leaves can't be passed on: online the next shop would belong to both
}

// Called in each frame while the last animation plays.
void SketchBlueprintCollectorUI::CloseAfterAnimation() {
    const bool isInLastState = Animation().HasPassed("ItemPanel_Hide 1", 0);
    if (!isInLastState) return;
    animationFinished = true;
    Object().SetActive(false);
}

// The window is gone, and the shop opens where the heroes came to buy. On a client, the host's message opens it.
void SketchBlueprintCollectorUI::Disabled() {
    BlueprintUI::Disabled();
    const Ref<PackageShop> nextShop = shop;
    shop = nullptr; // or it would open again when this window is switched off once more
    const bool isShopThere = nextShop && nextShop->Object().IsActive();
    if (isShopThere && TorvexMultiplayer::IsHost()) nextShop->OpenPackage();
}
COMPONENT(SketchBlueprintCollectorUI)
