/*
 * The main button drives the window in stages: a press unlocks the shown blueprint's group and
 * shows the next delivered one, and when none follows, an item of that last group is revealed to
 * be taken or turned into ink. Equip and Absorb check whether the player at this device may press,
 * while DoAccept and Reject also serve messages, which arrive through RemoteActionTaken. The host
 * alone draws blueprints, and its item values replace the client's.
 */
#pragma once
#include "npcs/blueprints/blueprint_ui.h"

class Button;
class ItemIcon;
class ItemUI;
class SketchBlueprint;

// Unlocks the delivered blueprints one by one, and then offers an item of the last one's group.
class SketchBlueprintUI : public BlueprintUI {
public:
    Ref<Label> itemNameText;
    Ref<Image> itemColorfulPicture;
    Ref<ItemIcon> itemPicture;
    Ref<ItemUI> itemUi;
    Ref<Button> equipButton, rejectButton;
    FIELDS(itemNameText, itemColorfulPicture, itemPicture, itemUi, equipButton, rejectButton)
    OPERATIONS(Equip, Absorb)
    NEEDS("states: Unlocked Idle_02")

    Ref<SketchBlueprint> sketchBlueprint;
    // Switches what DoAccept does: unlock a blueprint while false, hand over the item while true.
    bool showItem = false;
    // TakeItem clears this before closing, since Disabled destroys whatever is still held here.
    Item item;

    static void CheckUnlockAllItemsAchievement();
    void Equip() {
        if (MayAccept()) DoAccept(/*fromMessage=*/false);
    }
    void Absorb(); // a press on this device
    // hostsNext counts only with fromMessage; if empty, an item follows.
    void DoAccept(bool fromMessage, Selection hostsNext = {});
    using BlueprintUI::DoAccept;
    void Reject();

    void SetDisplayedPackage(const Ref<InteractableItem>& package, int playerIndex) override;
    void RefreshUI() override;
    void SwapPlayer() override;
    void RemoteActionTaken(int actionIndex, const std::string& json) override;
    void DoDefaultTestAction() override { Equip(); }
    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    bool MayAccept() const; // a press on this device counts
    void FollowReveal();
    void ShowChoice();
    void UnlockShown() const;
    static Selection DrawNextAsHost();
    void ShowNext(Selection next);
    void ShowBlueprint();
    void GoOnWith(Selection blueprint);
    void LeaveWithoutBlueprint();
    void TakeItem();
    void ForgetGiftIfInkIsSafe() const;
    void OfferItem();
    void CreateItem();
    void TellClientOfItem() const;
    void AdoptItem(const std::string& json);
    void ShowItem() const;
    void ShowCompare() const { ShowComparison(item, DisplayedHero()); }
    int AbsorbValue() const;
    void Finish();
};
