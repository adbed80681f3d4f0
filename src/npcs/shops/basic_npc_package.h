#pragma once
#include "npcs/interactable_item.h"

// A person who sells one kind of kit in three sizes, and leaves after one sale.
class BasicNpcPackage : public InteractableItem {
public:
    std::array<int, 3> actionValues{}, inkValues{}; // of each size: what it heals or repairs, and its price in gold
    AUTHORED(actionValues, inkValues)

    // The kits are copies, because enemies drop the same templates and those must keep their own values.
    Items basicActionObjects;
    Consumable::ConsumableType basicActionConsumableType = Consumable::ConsumableType::MedKit;

    void Start() override;
    void ConsumePackage() override;

private:
    Item MakeKit(const Item& original, int strength, int priceInGold);
    void SetStrength(Consumable& kit, int amount) const; // how much it heals or repairs
};
