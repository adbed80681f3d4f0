#pragma once
#include "npcs/interactable_item_ui.h"

class Label;

// For the window above such buttons, when it sells something other than items or shows what an offer would change.
class OfferListener {
public:
    virtual ~OfferListener() = default;
    virtual void OfferSelected(int /*buttonIndex*/) {}
    virtual bool TakeOffer(int /*buttonIndex*/) { return false; } // true: the window has sold it and told the peer
};

// One offer in a person's window: a name and a price. One that costs gold greys out by itself while gold is short.
class NpcActionHorizontalButton : public Component {
public:
    Ref<Label> itemName, itemPrice;
    InteractableItemUI::Currency currency = InteractableItemUI::Currency::GoldenInk;
    FIELDS(itemName, itemPrice, currency)
    OPERATIONS(AcceptItem, ButtonSelectedShowNewValue)
    NEEDS("states: Normal")

    Ref<SceneObject> connectedItem; // the template that it sells; none for a blessing
    int buttonIndex = 0;
    int price = 0;       // when there is no item
    bool active = false; // the window allows it just now
    Color originalPriceColor;

    virtual void ConnectItem(const Ref<SceneObject>& item, const std::string& t_itemName, int t_itemPrice, int index);
    virtual void AcceptItem();
    int GetPrice() const;
    void ButtonSelectedShowNewValue();

    void Start() override;
    void Enabled() override;
    void Update() override;

private:
    void BuyConnectedItem();

protected:
    void ShowAffordable(bool isAffordable);
    InteractableItemUI& Window() const { return *GetComponentInParent<InteractableItemUI>(kInactiveToo); }
};
