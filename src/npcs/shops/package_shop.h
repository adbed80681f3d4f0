#pragma once
#include "npcs/interactable_item.h"
#include "npcs/interactable_item_ui.h"

class SketchBlueprintCollectorUI;

// Sells four items of different types, for gold or for health, and leaves when it is sold out.
class PackageShop : public InteractableItem {
public:
    static constexpr size_t kSlots = 4;
    InteractableItemUI::Currency shopType = InteractableItemUI::Currency::GoldenInk; // said by its room
    std::vector<bool> isItemAvaiable;
    std::vector<int> itemsPrices;
    bool rerolled = false, emptyShop = false;
    std::string jsonItemsString;   // the wares of a stored run, or of the host
    float priceModificator = 0;    // percent off: the best discount that a hero has shown here
    bool wasFreeItemTaken = false; // see LuckySlot
    FIELDS(shopType, isItemAvaiable, itemsPrices, rerolled, emptyShop, jsonItemsString, priceModificator,
           wasFreeItemTaken)

    Items itemsInShop;            // inactive; a sold one stays, and the hero gets a copy
    bool forcedBlueprint = false; // the host is handing over a blueprint, so the client shows that window too

    void GenerateNewItems(); // from jsonItemsString when overwrittenValues is set
    bool IsForSale(int itemIndex) const;
    void LowerPrices(float percent);
    int LuckySlot() const; // the one that is free for a hero with RandomFreeItemInShop
    using InteractableItem::Accept;
    virtual void Accept(int itemIndex); // the price has been paid
    void DropHealthByChance() const;

    void Start() override;
    void Update() override;
    void ChooseUI() override;
    void OpenPackage() override;
    void OpenUi() override;
    void SetProperGraphics() override;
    void NoteItemsForRecord() override;

protected:
    virtual bool SellsOnlyArms() const { return false; } // then types repeat, and it takes no blueprints
    virtual void PrepareWare(const Item&) const {}

private:
    void DiscardWares();
    void RollWares();
    void RollAssortment();
    void ReadWares();
    void ReplaceUseless();
    void ReplaceWare(size_t slot);
    bool HasRepeatedType() const;
    void ListPrices();
    int PriceOf(const Item& ware) const;
    bool CollectsBlueprint() const;
    void OpenCollector(SketchBlueprintCollectorUI& collector);
    void OpenWares();
};

// `percent` off, rounded down.
int DiscountedPrice(int price, float percent);
