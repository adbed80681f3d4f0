#include "npcs/blueprints/sketch_blueprint_ui.h"

#include "common/current.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/ui/image.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "npcs/item_info.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/items/item_icon.h"
#include "ui/items/item_ui.h"
#include "ui/widgets/localized_text_label.h"

namespace {
constexpr int kRevealAnimation = 1;

void Caption(const Button& button, const std::string& text) {
    button.GetComponentInChildren<Label>(kInactiveToo)->text = text;
}
}

// The draughtswoman who waits in a run's first room with the delivered blueprints. She keeps the room shut meanwhile.
class SketchBlueprint : public InteractableItem {
public:
    BlueprintUI::Selection selectedBlueprint;

    void ChooseBlueprintToUnlock() {
        const BlueprintUI::Selection delivered =
            BlueprintUI::DrawBlueprint(GameData::BlueprintStatus::blueprintDelivered);
        if (delivered && TorvexMultiplayer::IsHost()) selectedBlueprint = delivered;
    }

    void Start() override {
        InteractableItem::Start();
        ChooseBlueprintToUnlock();
        // A continued run may find her work done. Online a press sends her away, so that both devices agree.
        if (!selectedBlueprint && !TorvexMultiplayer::Get()->isOnlineMultiplayer) return ConsumePackage();
        if (!GetComponent<RoomClosing>()) Object().AddComponent<RoomClosing>()->challengeBlockade = true;
    }

    void ChooseUI() override { UseWindow("SketchBlueprintUI"); }

    void OpenPackage() override {
        InteractableItem::OpenPackage();
        BlueprintUI::SendSelection(selectedBlueprint);
    }

    void ConsumePackage() override {
        if (isGoingToBeDestroyed) return;
        OpenRoom();
        Vanish(false);
    }
};
COMPONENT(SketchBlueprint)

void SketchBlueprintUI::CheckUnlockAllItemsAchievement() {
    for (int book = 0; book <= kEpilogue; ++book)
        if (!GameData::HasEverythingUnlocked(book)) return;
    GameData::FindInstance()->achievements[Index(GameData::AchievementName::UnlockAllItems)].conditionMet = true;
}

void SketchBlueprintUI::SetDisplayedPackage(const Ref<InteractableItem>& package, int playerIndex) {
    BlueprintUI::SetDisplayedPackage(package, playerIndex);
    sketchBlueprint = package->GetComponent<SketchBlueprint>();
    ShowBlueprint();
}

void SketchBlueprintUI::ShowBlueprint() {
    if (sketchBlueprint) Select(sketchBlueprint->selectedBlueprint);
}

void SketchBlueprintUI::Enabled() {
    BlueprintUI::Enabled();
    showItem = false;
    rejectButton->Object().SetActive(false);
    Caption(*equipButton, LocalizedText("NPC.Unlock"));
}

void SketchBlueprintUI::Disabled() {
    BlueprintUI::Disabled();
    if (item) Destroy(std::exchange(item, nullptr)); // it was neither taken nor absorbed
}

void SketchBlueprintUI::Update() {
    equipButton->interactable = rejectButton->interactable = IsOurs();
    BlueprintUI::Update();
    if (!showItem || animationFinished || IsClosing()) return;
    const bool isRevealed = Animation().IsIn("Idle_02");
    if ((isRevealed || Animation().IsIn("Unlocked")) && !rejectButton->Object().IsActiveSelf()) {
        Caption(*equipButton, LocalizedText("Package.Button.Equip"));
        rejectButton->Object().SetActive(true);
    }
    animationFinished = isRevealed;
    if (isRevealed) ShowCompare();
}

bool SketchBlueprintUI::MayAccept() const {
    if (!IsOurs()) return false;
    if (showItem) return animationFinished;
    return selectedBlueprint || TorvexMultiplayer::IsHost(); // a client without a blueprint waits for the host's word
}

// The first press unlocks the blueprint and the second takes the item. Without a blueprint the first one only says
// goodbye.
void SketchBlueprintUI::DoAccept(bool fromMessage, Selection hostsNext) {
    if (IsClosing() || (!fromMessage && !MayAccept())) return;
    if (selectedBlueprint && !showItem) return Unlock(fromMessage, hostsNext);
    TellPeer(kAcceptAction);
    if (selectedBlueprint) sketchBlueprint->Accept(std::exchange(item, nullptr));
    Finish();
}

// The host goes on with the next delivered blueprint, and names it so that the client does the same.
void SketchBlueprintUI::Unlock(bool fromMessage, Selection next) {
    GameData::UnlockItemGroup(SelectedGroup());
    CheckUnlockAllItemsAchievement();
    SoundTrigger::PlayUISound("event:/UserInterface/Blueprints/Build", 1);
    if (!fromMessage && TorvexMultiplayer::IsHost())
        next = DrawBlueprint(GameData::BlueprintStatus::blueprintDelivered);
    TellPeer(kAcceptAction, next ? std::to_string(*next) : "");
    if (next) {
        sketchBlueprint->selectedBlueprint = next;
        return ShowBlueprint();
    }
    CreateItem();
    if (!item) return Finish();
    if (TorvexMultiplayer::IsHost()) GameData::FindInstance()->unstoredGift = SelectedGroup();
    ShowItem();
    PlayUnlock(kRevealAnimation);
    showItem = true;
}

void SketchBlueprintUI::CreateItem() {
    const InteractableItem::Items group = InteractableItem::GetItemsGroup(SelectedGroup());
    const auto gift = std::ranges::find_if(
        group, [](const auto& thing) { return thing->template GetComponent<ItemInfo>()->SuitsGameMode(); });
    item = gift == group.end() ? nullptr : sketchBlueprint->CreateItem(*gift);
    if (!item) return;
    item->SetActive(false); // only the window shows it
    item->SetParent(sketchBlueprint->Object(), false);
    if (TorvexMultiplayer::IsHost())
        InteractableItemUIActionMessage::Send(
            kOfferAction, ItemInfo::GetItemJsonString(item, NameOf(item->GetComponent<ItemInfo>()->itemType)));
}

// Each device rolls the item's values, and the host's hold for both.
void SketchBlueprintUI::AdoptItem(const std::string& json) {
    sketchBlueprint->overwrittenValues = true;
    const Item hosts = item ? sketchBlueprint->CreateShopItemFromString(json, DisplayedHero()) : nullptr;
    if (!hosts) return;
    Destroy(std::exchange(item, hosts));
    ShowItem();
}

void SketchBlueprintUI::ShowItem() const {
    itemUi->SetDisplayedObject(item, DisplayedHero());
    itemUi->DisplayName(item);
    itemNameText->text = ItemTitle(item);
    itemPicture->SetDisplayedObject(item, DisplayedHero());
    itemColorfulPicture->sprite = item->GetComponent<ItemInfo>()->GetInterfaceImage();
    Caption(*rejectButton, AbsorbText(AbsorbValue()));
}

int SketchBlueprintUI::AbsorbValue() const {
    return sketchBlueprint->AbsorbValueOf(item);
}

void SketchBlueprintUI::RefreshUI() {
    if (item) ShowItem();
}

void SketchBlueprintUI::SwapPlayer() {
    BlueprintUI::SwapPlayer();
    RefreshUI();
    if (item && animationFinished) ShowCompare();
}

void SketchBlueprintUI::Reject(bool fromMessage) {
    if (IsClosing() || !item || (!fromMessage && !(IsOurs() && animationFinished))) return;
    TellPeer(kRejectAction);
    sketchBlueprint->AbsorbDropInk(AbsorbValue(), item->name);
    // That ink outlives a closed window, except in hard modes, and where an older record of the run goes on.
    GameData& profile = *GameData::FindInstance();
    if (!IsHardOrHarder() && profile.jsonSavedWorld.empty()) profile.unstoredGift.reset();
    Destroy(std::exchange(item, nullptr));
    sketchBlueprint->RestoreUIControl();
    Finish();
}

void SketchBlueprintUI::Finish() {
    showItem = false;
    ExitUI();
    sketchBlueprint->ConsumePackage();
}

void SketchBlueprintUI::RemoteActionTaken(int actionIndex, const std::string& json) {
    BlueprintUI::RemoteActionTaken(actionIndex, json);
    if (actionIndex == kAcceptAction) DoAccept(true, TorvexMultiplayer::IsHost() ? std::nullopt : ParseSelection(json));
    if (actionIndex == kRejectAction) Reject(true);
    if (actionIndex == kOfferAction && TorvexMultiplayer::IsClient()) AdoptItem(json);
    if (actionIndex == kSelectionAction && TorvexMultiplayer::IsClient() && ParseSelection(json)) {
        sketchBlueprint->selectedBlueprint = ParseSelection(json);
        ShowBlueprint();
    }
}
COMPONENT(SketchBlueprintUI)
