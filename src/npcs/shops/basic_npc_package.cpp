#include "npcs/shops/basic_npc_package.h"

#include "engine/log.h"
#include "engine/ui/event_system.h"
#include "npcs/item_info.h"

void BasicNpcPackage::Start() {
    InteractableItem::Start();
    Items kits, others;
    GetNpcItemsLists(basicActionConsumableType, kits, others);
    if (kits.size() < actionValues.size())
        LogError(Name(), " has ", actionValues.size(), " offers, but the catalogue only ", kits.size(), " such kits");
    for (size_t size = 0; size < std::min(kits.size(), actionValues.size()); ++size) {
        const Item kit = CreateShopItem(CreateItem(kits[size]));
        Consumable& effect = *kit->GetComponent<Consumable>();
        if (basicActionConsumableType == Consumable::ConsumableType::MedKit)
            effect.healingAmount = actionValues[size];
        else
            effect.repairedArmorAmount = actionValues[size];
        kit->GetComponent<ItemInfo>()->inkValue = inkValues[size]; // its price
        basicActionObjects.push_back(kit);
    }
}

void BasicNpcPackage::ConsumePackage() {
    if (const Ref<EventSystem> events = EventSystem::Current()) events->Select({});
    VanishLeavingRoomEmpty();
}
COMPONENT(BasicNpcPackage)
