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
    if (sketchBlueprint) ShowBlueprint();
}

void SketchBlueprintUI::ShowBlueprint() {
    Select(sketchBlueprint->selectedBlueprint);
}

// Shows another blueprint, which the woman also keeps: the window may be opened anew.
void SketchBlueprintUI::GoOnWith(Selection blueprint) {
    sketchBlueprint->selectedBlueprint = blueprint;
    ShowBlueprint();
}

// Called when the window opens. At first it has only one button, which unlocks blueprints.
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

// Called in each frame. Only the player whose window it is can press its buttons.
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

// Returns whether the main button works for the player at this device just now.
bool SketchBlueprintUI::MayAccept() const {
    if (!IsOurs()) return false;
    if (showItem) return animationFinished; // then he has seen the item
    const bool waitsForHostsChoice = !selectedBlueprint && TorvexMultiplayer::IsClient();
    return !waitsForHostsChoice;
}

// Called when the main button was pressed, here or on the other device. It takes the item if one is offered, and else
// unlocks the blueprint that is shown. The host's message says which blueprint follows on the client.
void SketchBlueprintUI::DoAccept(bool fromMessage, Selection hostsNext) {
    if (IsClosing()) return;
    if (!selectedBlueprint) return LeaveWithoutBlueprint();
    if (showItem) return TakeItem();
    UnlockShown(); // so that it isn't drawn again
    ShowNext(fromMessage ? hostsNext : DrawNextAsHost());
}

// Only the host chooses blueprints, so none follows when the client's player has pressed.
SketchBlueprintUI::Selection SketchBlueprintUI::DrawNextAsHost() {
    return TorvexMultiplayer::IsHost() ? DrawBlueprint(GameData::BlueprintStatus::blueprintDelivered) : std::nullopt;
}

// Called when a blueprint was unlocked. The next one is shown on both devices, or an item if there is none.
void SketchBlueprintUI::ShowNext(Selection next) {
    TellPeer(kAcceptAction, next ? std::to_string(*next) : "");
    if (next)
        GoOnWith(next);
    else
        OfferItem();
}

// A continued run may find the woman's work done.
void SketchBlueprintUI::LeaveWithoutBlueprint() {
    TellPeer(kAcceptAction);
    Finish();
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

// Offers an item of the group that was unlocked last. From now on the window shows that instead of a blueprint.
void SketchBlueprintUI::OfferItem() {
    CreateItem();
    if (!item) return Finish();
    if (TorvexMultiplayer::IsHost()) {
        TellClientOfItem();
        // If the game ends before the run is stored, the next one offers it again.
        GameData::FindInstance()->unstoredGift = SelectedGroup();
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
    sketchBlueprint->overwrittenValues = true; // the text lists the random properties, too
    if (!item) return;
    const Item hosts = sketchBlueprint->CreateShopItemFromString(json, DisplayedHero());
    if (!hosts) return;
    Destroy(item);
    item = hosts;
    ShowItem();
}

// Shows the item with its name, its picture and what it does for the hero whose window it is.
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

// Called when the second button was pressed here. It works for the window's player, once he has seen the item.
void SketchBlueprintUI::Absorb() {
    if (IsOurs() && animationFinished) Reject();
}

// Turns the item into ink.
void SketchBlueprintUI::Reject() {
    if (IsClosing() || !item) return;
    TellPeer(kRejectAction);
    sketchBlueprint->AbsorbDropInk(AbsorbValue(), item->name);
    Destroy(item);
    item = nullptr;
    ForgetGiftIfInkIsSafe();
    sketchBlueprint->RestoreUIControl();
    Finish();
}

// Called when the item has become ink. If the player closed the game now, the next run would offer him the item again.
// That is only right if he loses the ink by that, or he would have both.
void SketchBlueprintUI::ForgetGiftIfInkIsSafe() const {
    GameData& profile = *GameData::FindInstance();
    const bool goesOnFromOlderRecord = !profile.jsonSavedWorld.empty();
    const bool wouldLoseInk = IsHardOrHarder() || goesOnFromOlderRecord;
    if (!wouldLoseInk) profile.unstoredGift.reset();
}

// Closes the window, and sends away the woman who has unlocked the blueprints.
void SketchBlueprintUI::Finish() {
    showItem = false;
    ExitUI();
    sketchBlueprint->ConsumePackage();
}

// Does what the other device has done in this window. Only the host says which blueprint and which item it shows.
void SketchBlueprintUI::RemoteActionTaken(int actionIndex, const std::string& json) {
    const bool isFromHost = TorvexMultiplayer::IsClient();
    const Selection hostsBlueprint = isFromHost ? ParseSelection(json) : std::nullopt; // if the message names one
    switch (actionIndex) {
    case kAcceptAction: return DoAccept(/*fromMessage=*/true, hostsBlueprint);
    case kRejectAction: return Reject();
    case kSelectionAction:
        if (hostsBlueprint) GoOnWith(hostsBlueprint);
        return;
    case kOfferAction:
        if (isFromHost) AdoptItem(json);
        return;
    default: return BlueprintUI::RemoteActionTaken(actionIndex, json);
    }
}
COMPONENT(SketchBlueprintUI)
