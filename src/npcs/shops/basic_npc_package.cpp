/*
 * Stocks a shop with kits when it starts, pairing catalogue items with the offers' strengths and
 * prices by position. The window later reads basicActionObjects and actionValues by the same
 * index, so their order must match.
 */
#include "npcs/shops/basic_npc_package.h"

#include "engine/log.h"
#include "engine/ui/event_system.h"
#include "npcs/item_info.h"

// Makes the kits that are sold here: one for each offer, which says how strong it is and what it costs.
void BasicNpcPackage::Start() {
    InteractableItem::Start();
    Items kits, others;
    GetNpcItemsLists(basicActionConsumableType, kits, others);
    const size_t offers = actionValues.size();
    if (kits.size() < offers)
        LogError(Name(), " has ", offers, " offers, but the catalogue only ", kits.size(), " such kits");
    // With three offers but two kits in the catalogue, only the first two are made. inkValues
    // needs an entry for each of them.
    for (size_t offer = 0; offer < std::min(kits.size(), offers); ++offer)
        basicActionObjects.push_back(MakeKit(kits[offer], actionValues[offer], /*priceInGold=*/inkValues[offer]));
}

BasicNpcPackage::Item BasicNpcPackage::MakeKit(const Item& original, int strength, int priceInGold) {
    const Item kit = CreateShopItem(CreateItem(original));
    SetStrength(*kit->GetComponent<Consumable>(), strength);
    kit->GetComponent<ItemInfo>()->inkValue = priceInGold;
    return kit;
}

void BasicNpcPackage::SetStrength(Consumable& kit, int amount) const {
    // Any type but MedKit is treated as armour repair, so a new kind needs its own case here.
    const bool heals = basicActionConsumableType == Consumable::ConsumableType::MedKit;
    if (heals)
        kit.healingAmount = amount;
    else
        kit.repairedArmorAmount = amount;
}

void BasicNpcPackage::ConsumePackage() {
    EventSystem::SelectNothing();
    VanishLeavingRoomEmpty();
}
COMPONENT(BasicNpcPackage)
