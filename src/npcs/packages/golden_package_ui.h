#pragma once
#include "npcs/packages/offer_ui.h"

class Animator;
class ItemIcon;
class ItemUI;

// The window of the golden box after a flawless fight: one of two items, or ink.
class GoldenPackageUI : public OfferUI {
public:
    std::vector<Ref<Animator>> itemsButtons;
    std::vector<Ref<ItemIcon>> itemsInterfacePictures;
    Ref<ItemUI> var1Description;
    Ref<SceneObject> chooseRewardArrow;
    FIELDS(itemsButtons, itemsInterfacePictures, var1Description, chooseRewardArrow)
    OPERATIONS(OnMouseClickSelect)
    NEEDS("itemsButtons parameters: Selected")

    std::vector<Item> itemsInPackage; // two, unless nothing but one kind can be found
    int selectedItem = 0;

    void SelectItem(int itemIdx);
    void OnMouseClickSelect(int itemIdx);
    void ChangeContent(const std::string& json);

    Item Offer() const override { return itemsInPackage.at(size_t(selectedItem)); }
    void SetDisplayedPackage(const Ref<InteractableItem>& item, int playerIndex) override;
    void RefreshUI() override;
    void RemoteActionTaken(int actionIndex, const std::string& json) override;
    void Update() override;

private:
    Item ValuedOffer() const override { return itemsInPackage.at(0); }
    std::string TakeArgument() const override { return std::to_string(selectedItem); }
    bool IsOfferSettled() const override { return areOffersSettled_; }
    void GenerateItems();
    std::vector<Item> ReadOffers(const std::string& json) const;
    void ReplaceOffers(const std::vector<Item>& offers);
    void AcceptOfferNumber(const std::string& text);
    void PointArrowAtSelected() const;

    bool areOffersSettled_ = false; // a client rolls its own, which stand in until its host's arrive
};
