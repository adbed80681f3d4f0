#include "npcs/shops/basic_npc_package.h"

#include "engine/log.h"
#include "engine/ui/event_system.h"
#include "npcs/item_info.h"

// Makes the kits that are sold here, one of each size.
void BasicNpcPackage::Start() {
    InteractableItem::Start();
    Items kits, others;
    GetNpcItemsLists(basicActionConsumableType, kits, others);
    if (kits.size() < actionValues.size())
        LogError(Name(), " has ", actionValues.size(), " offers, but the catalogue only ", kits.size(), " such kits");
    for (size_t size = 0; size < std::min(kits.size(), actionValues.size()); ++size) {
        const Item kit = CreateShopItem(CreateItem(kits[size]));
        SetStrength(*kit->GetComponent<Consumable>(), actionValues[size]);
        kit->GetComponent<ItemInfo>()->inkValue = inkValues[size]; // its price
        basicActionObjects.push_back(kit);
    }
}

void BasicNpcPackage::SetStrength(Consumable& kit, int amount) const {
    const bool heals = basicActionConsumableType == Consumable::ConsumableType::MedKit;
    if (heals)
        kit.healingAmount = amount;
    else
        kit.repairedArmorAmount = amount;
}

void BasicNpcPackage::ConsumePackage() {
    if (const Ref<EventSystem> events = EventSystem::Current()) events->Select({});
    VanishLeavingRoomEmpty();
}
COMPONENT(BasicNpcPackage)
