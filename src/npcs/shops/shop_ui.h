#pragma once
#include "npcs/shops/paying_ui.h"

class Button;
class ItemIcon;
class ItemUI;
class PackageShop;

// The window of all shops: four wares with their prices, and the facts of the selected one. A slot's button only
// selects it; Submit or the prompt "Buy" buys.
class ShopUI : public PayingUI {
public:
    struct Slot {
        Ref<Button> button;
        Ref<ItemIcon> icon;
        Ref<SceneObject> sold;
        Ref<Label> price; // its parent has a CanvasGroup
        Ref<Image> currencyIcon;
        FIELDS(button, icon, sold, price, currencyIcon)
    };

    std::vector<Ref<SceneObject>> shopmasterObjects; // by currency; empty when there is only one keeper
    std::vector<Slot> slots;
    Ref<ItemUI> var1Destription;
    Ref<Label> inkMasterText;
    Ref<SceneObject> tutorial;
    FIELDS(shopmasterObjects, slots, var1Destription, inkMasterText, tutorial)
    OPERATIONS(ShowDesription)

    Ref<PackageShop> package;
    int selectedItem = -1;
    int randomFreeItem = -1; // the slot that costs nothing

    void ShowDesription(int itemIndex);
    void doAccept(int itemIndex);
    void RerollShop();
    virtual void ExitShop();

    void SetDisplayedPackage(const Ref<InteractableItem>& shop, int playerIndex) override;
    int GetPrice(const Item& item) override;
    void RefreshUI() override;
    void SwapPlayer() override;
    void ExitUI() override { ExitShop(); }
    void RemoteActionTaken(int actionIndex, const std::string& json) override;
    void DoDefaultTestAction() override;
    void Enabled() override;
    void Update() override;

protected:
    virtual bool IsGeneralStore() const { return true; } // only that has coins, rerolls, a free item and a tutorial
    virtual std::string_view GreetingKey() const;

private:
    void ShopState();
    void LowerPricesFor(const PlatformerCharacter2D& hero);
    void RenewWares();
    void TakeHostsWares(const std::string& json);
    void KeepSelection() const;
    void ShowSlot(int itemIndex);
    void ShowPriceIn(const Slot& slot, int itemIndex);
    void ShowWares();
    void DescribeAnew(int itemIndex);
    void TakeMoney(int price);
    void NoteSale(int price) const;
    void BuyItem(int itemIndex);
    bool CanReroll() const;
    bool ExplainsGold() const { return IsGeneralStore() && currency == Currency::GoldenInk; }
    void UpdateSwapButton(int swapButtonNumber) override;
    void RefreshSideUIButtons();
    void ListenForKeys();
    Routine SelectFirstForSale();
};
