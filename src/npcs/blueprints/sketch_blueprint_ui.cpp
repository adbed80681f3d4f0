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
        Vanish();
    }
};
COMPONENT(SketchBlueprint)

// The achievement is for whoever has unlocked everything, in all books.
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
    if (item) Destroy(item); // it was neither taken nor absorbed
    item = nullptr;
}

void SketchBlueprintUI::Update() {
    equipButton->interactable = IsOurs();
    rejectButton->interactable = IsOurs();
    BlueprintUI::Update();
    const bool isRevealingItem = showItem && !animationFinished && !IsClosing();
    if (isRevealingItem) FollowReveal();
}

// Called in each frame while an animation turns the last blueprint into an item. First the item is seen with its
// buttons, and at the end it can be compared and taken.
void SketchBlueprintUI::FollowReveal() {
    const bool isOver = Animation().IsIn("Idle_02");
    const bool isItemSeen = isOver || Animation().IsIn("Unlocked");
    const bool isChoiceShown = rejectButton->Object().IsActiveSelf();
    if (isItemSeen && !isChoiceShown) ShowChoice();
    if (!isOver) return;
    animationFinished = true;
    ShowCompare();
}

// The button that has unlocked the blueprints now takes the item, and another one turns it into ink.
void SketchBlueprintUI::ShowChoice() {
    Caption(*equipButton, LocalizedText("Package.Button.Equip"));
    rejectButton->Object().SetActive(true);
}

bool SketchBlueprintUI::MayAccept() const {
    if (!IsOurs()) return false;
    if (showItem) return animationFinished;
    return selectedBlueprint || TorvexMultiplayer::IsHost(); // a client without a blueprint waits for the host's word
}

// Called for the main button, on this device or by the other one's message. It unlocks one blueprint after the other,
// and then takes the item. Where there is no blueprint, it only closes the window. `hostsNext` is the blueprint with
// which the host has gone on.
void SketchBlueprintUI::DoAccept(bool fromMessage, Selection hostsNext) {
    const bool mayPress = fromMessage || MayAccept();
    if (IsClosing() || !mayPress) return;
    if (!selectedBlueprint) {
        TellPeer(kAcceptAction);
        return Finish();
    }
    if (showItem) return TakeItem();

    UnlockShown();
    const bool drawsNext = !fromMessage && TorvexMultiplayer::IsHost(); // only when the host's own player has pressed
    GoOnWith(drawsNext ? DrawBlueprint(GameData::BlueprintStatus::blueprintDelivered) : hostsNext);
}

// Gives the hero the item that the last blueprint has become.
void SketchBlueprintUI::TakeItem() {
    TellPeer(kAcceptAction);
    const Item taken = item;
    item = nullptr; // the hero's now
    sketchBlueprint->Accept(taken);
    Finish();
}

// The items of the blueprint that is shown may be found from now on.
void SketchBlueprintUI::UnlockShown() const {
    GameData::UnlockItemGroup(SelectedGroup());
    CheckUnlockAllItemsAchievement();
    SoundTrigger::PlayUISound("event:/UserInterface/Blueprints/Build", 1);
}

// Shows the next blueprint on both devices. After the last one, an item is offered.
void SketchBlueprintUI::GoOnWith(Selection next) {
    TellPeer(kAcceptAction, next ? std::to_string(*next) : "");
    if (next) {
        sketchBlueprint->selectedBlueprint = next;
        ShowBlueprint();
    } else {
        OfferItem();
    }
}

// Offers an item of the group that was unlocked last.
void SketchBlueprintUI::OfferItem() {
    CreateItem();
    if (!item) return Finish();
    if (TorvexMultiplayer::IsHost()) {
        TellClientOfItem();
        GameData::FindInstance()->unstoredGift =
            SelectedGroup(); // offered again if the game ends before the run is stored
    }
    ShowItem();
    PlayUnlock(kRevealAnimation);
    showItem = true;
}

// Makes an item of the unlocked group, if one suits the game mode.
void SketchBlueprintUI::CreateItem() {
    item = nullptr;
    for (const Item& original : InteractableItem::GetItemsGroup(SelectedGroup())) {
        if (!original->GetComponent<ItemInfo>()->SuitsGameMode()) continue;
        item = sketchBlueprint->CreateItem(original);
        break;
    }
    if (!item) return;
    item->SetActive(false); // only the window shows it
    item->SetParent(sketchBlueprint->Object(), false);
}

// The client has made the same item, and takes the host's values for it.
void SketchBlueprintUI::TellClientOfItem() const {
    const std::string typeName = NameOf(item->GetComponent<ItemInfo>()->itemType);
    InteractableItemUIActionMessage::Send(kOfferAction, ItemInfo::GetItemJsonString(item, typeName));
}

// Each device rolls the item's values, and the host's hold for both.
void SketchBlueprintUI::AdoptItem(const std::string& json) {
    sketchBlueprint->overwrittenValues = true;
    if (!item) return;
    const Item hosts = sketchBlueprint->CreateShopItemFromString(json, DisplayedHero());
    if (!hosts) return;
    Destroy(item);
    item = hosts;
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

// Turns the item into ink. `fromMessage`: the other player has chosen that, and not a press here.
void SketchBlueprintUI::Reject(bool fromMessage) {
    const bool mayReject = fromMessage || (IsOurs() && animationFinished);
    if (IsClosing() || !item || !mayReject) return;
    TellPeer(kRejectAction);
    sketchBlueprint->AbsorbDropInk(AbsorbValue(), item->name);
    Destroy(item);
    item = nullptr;
    ForgetGiftIfInkIsSafe();
    sketchBlueprint->RestoreUIControl();
    Finish();
}

// A player who closes the game before the run is stored gets the item offered again, unless he keeps the ink that it
// has become. He loses that in hard modes, and where an older record of the run goes on.
void SketchBlueprintUI::ForgetGiftIfInkIsSafe() const {
    GameData& profile = *GameData::FindInstance();
    const bool hasOlderRecord = !profile.jsonSavedWorld.empty();
    const bool isInkSafe = !IsHardOrHarder() && !hasOlderRecord;
    if (isInkSafe) profile.unstoredGift.reset();
}

// Closes the window, and sends away the woman who has unlocked the blueprints.
void SketchBlueprintUI::Finish() {
    showItem = false;
    ExitUI();
    sketchBlueprint->ConsumePackage();
}

// Does what the other device has done in this window.
void SketchBlueprintUI::RemoteActionTaken(int actionIndex, const std::string& json) {
    BlueprintUI::RemoteActionTaken(actionIndex, json);
    constexpr bool kFromMessage = true;
    const bool isHost = TorvexMultiplayer::IsHost();
    if (actionIndex == kAcceptAction) DoAccept(kFromMessage, isHost ? std::nullopt : ParseSelection(json));
    if (actionIndex == kRejectAction) Reject(kFromMessage);
    if (isHost) return; // only the host says which item and which blueprint it is

    if (actionIndex == kOfferAction) AdoptItem(json);
    if (actionIndex != kSelectionAction) return;
    const Selection hosts = ParseSelection(json);
    if (!hosts) return;
    sketchBlueprint->selectedBlueprint = hosts;
    ShowBlueprint();
}
COMPONENT(SketchBlueprintUI)
