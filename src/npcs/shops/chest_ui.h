#pragma once
#include "npcs/shops/paying_ui.h"

class Button;
class ItemIcon;
class ItemUI;
class PackageChest;

// The window of a chest. First it shows the price, and can be left. Once that is paid it shows the item, which must be
// taken or turned into ink.
class ChestUI : public PayingUI {
public:
    Ref<SceneObject> chestBox, itemsInfoBox; // the two stages
    Ref<SceneObject> card;
    float besideComparison = 0; // where the card stands when the hero's own item is shown too; else in the middle
    Ref<ItemUI> itemPanel;
    Ref<ItemIcon> itemIcon;
    Ref<Button> acceptButton, denyButton, absorbButton;
    Ref<Label> openPriceText;
    Ref<Image> currencyIcon;
    FIELDS(chestBox, itemsInfoBox, card, besideComparison, itemPanel, itemIcon, acceptButton, denyButton, absorbButton,
           openPriceText, currencyIcon)
    OPERATIONS(OnClickAccept, DoChooseInk)

    Ref<PackageChest> packageChest;

    void OnClickAccept();
    virtual void OpenChest();
    void DoChooseInk();
    bool IsOpen() const { return itemsInfoBox->IsActiveSelf(); }

    void SetDisplayedPackage(const Ref<InteractableItem>& package, int playerIndex) override;
    void DoAccept(const Item& chosenItem) override;
    void SwapPlayer() override;
    void RefreshUI() override;
    void RemoteActionTaken(int actionIndex, const std::string& json) override;
    void DoDefaultTestAction() override;
    void Enabled() override;
    void Update() override;

private:
    void ShowStage(bool isOpen);
    void RefreshLayout(bool itemGoldCoin);
    static void NotePriceOnMap(int price);
    void ShowItem();
    void TellPeerOfItem() const;
    void RepeatOpening(const std::string& itemText);
    void TakeHostsPrice(const std::string& text);
};
