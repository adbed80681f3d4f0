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
    hasAll_ = false;
}

void SketchBlueprintCollectorUI::ChooseBlueprintDelivered() {
    const Selection carried = DrawBlueprint(GameData::BlueprintStatus::hasBlueprint);
    if (!carried || TorvexMultiplayer::IsClient()) return;
    Select(carried);
    SendSelection(carried);
}

void SketchBlueprintCollectorUI::DoAccept(bool fromMessage) {
    if (!selectedBlueprint || (!fromMessage && (!IsOurs() || hasAll_))) return;
    TellPeer(kHandOverAction); // before the next selection, or the peer would hand over that one
    GameData::DeliverBlueprint(SelectedGroup());
    SoundTrigger::PlayUISound("event:/UserInterface/Blueprints/Stamp", 1);
    hasAll_ = IsFriendOnline() || !GameData::HasBlueprint(); // online, the host's shop opens it anew for the next one
    if (!hasAll_) return ChooseBlueprintDelivered();
    buttons->DeactivateAllButtons();
    PlayUnlock(kPostedAnimation);
}

void SketchBlueprintCollectorUI::RemoteActionTaken(int actionIndex, const std::string& json) {
    if (actionIndex == kHandOverAction) DoAccept(true);
    if (actionIndex == kSelectionAction && TorvexMultiplayer::IsClient() && ParseSelection(json))
        Select(ParseSelection(json));
}

void SketchBlueprintCollectorUI::Update() {
    handOverButton->interactable = IsOurs();
    // Nobody passes it on any more, or online the shop that opens next would belong to both.
    if (!hasAll_) return BlueprintUI::Update();
    if (!Animation().HasPassed("ItemPanel_Hide 1", 0)) return;
    animationFinished = true;
    Object().SetActive(false);
}

// The host's shop opens that of the client.
void SketchBlueprintCollectorUI::Disabled() {
    BlueprintUI::Disabled();
    const Ref<PackageShop> opener = std::exchange(shop, nullptr);
    if (opener && opener->Object().IsActive() && TorvexMultiplayer::IsHost()) opener->OpenPackage();
}
COMPONENT(SketchBlueprintCollectorUI)
