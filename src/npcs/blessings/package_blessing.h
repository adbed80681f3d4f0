#pragma once
#include "npcs/interactable_item.h"
#include "npcs/item_info.h"

// Base of those who give blessings. A hero carries all blessings of one giver as the properties of a single item.
class PackageBlessing : public InteractableItem {
public:
    struct BlessingProperty : ItemInfo::Property {
        float largeModifierValue = 0, largestModifierValue = 0;
        int customPrice = 0;      // percent of the maximum health at the Devil, gold at a vote
        int maxBlessingValue = 0; // the Monk raises a modifier no further
        bool onePageOnly = false;
        bool withReward = false; // a handicap that is paid for at the end of the book
        FIELDS(modifier, modifierValue, largeModifierValue, largestModifierValue, customPrice, maxBlessingValue,
               onePageOnly, withReward)
    };

    Item blessingItemPrefab;
    std::vector<BlessingProperty> blessingProperties; // every blessing that this giver has
    AUTHORED(blessingItemPrefab, blessingProperties)
    std::vector<int> blessingPriceList;
    FIELDS(blessingPriceList)

    Item playerBlessingItem;
    bool consume = false; // without it ConsumePackage does nothing, or handing over the item would end the visit

    virtual std::string GetBlessingContentJson() { return {}; } // for the other device
    static std::string Describe(const ItemInfo::Property& blessing);
    void Leave();

    Item BlessingItem() const override { return blessingItemPrefab; }
    void ConsumePackage() override;

protected:
    // The hero's from this giver, or nullptr.
    ItemInfo::Property* OwnedBlessing(Modifier modifier, const PlatformerCharacter2D& hero) const;
    void EnsureHasBlessingItem(); // `playerBlessingItem` is it then
    void Bless(const ItemInfo::Property& blessing);

private:
    Item BlessingItemOf(const PlatformerCharacter2D& hero) const;
};

// A giver who offers up to three blessings that the hero doesn't have yet. Online the offers of the device whose hero
// opens it count.
class PackageBlessingChoice : public PackageBlessing {
public:
    static constexpr size_t kOffers = 3;

    std::vector<BlessingProperty> chosenPropertiesList; // each has its price in `blessingPriceList`
    std::string blessingJson;                           // the same as text, each followed by '|'
    FIELDS(chosenPropertiesList, blessingJson)

    std::vector<BlessingProperty> ChooseProperties(); // also writes their prices
    int OfferCount() const { return int(std::min(chosenPropertiesList.size(), blessingPriceList.size())); }
    void OverridePropertiesFromJson(std::string_view json); // throws, and changes nothing, when it could not offer that

    std::string GetBlessingContentJson() override;
    void OpenPackage() override;

protected:
    virtual int PriceOf(const BlessingProperty& offer) const { return offer.customPrice; }

private:
    std::vector<BlessingProperty> BlessingsNobodyHas() const;
    void ListPrices(const std::vector<BlessingProperty>& offers);
    std::vector<BlessingProperty> ReadOffers(std::string_view list) const;
};
