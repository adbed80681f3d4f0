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
    for (size_t i = 0; i < std::min(kits.size(), actionValues.size()); ++i) {
        const Item kit = CreateShopItem(CreateItem(kits[i]));
        Consumable& effect = *kit->GetComponent<Consumable>();
        const bool heals = basicActionConsumableType == Consumable::ConsumableType::MedKit;
        (heals ? effect.healingAmount : effect.repairedArmorAmount) = actionValues[i];
        kit->GetComponent<ItemInfo>()->inkValue = inkValues[i];
        basicActionObjects.push_back(kit);
    }
}

void BasicNpcPackage::ConsumePackage() {
    if (const Ref<EventSystem> events = EventSystem::Current()) events->Select({});
    Vanish(true);
}
COMPONENT(BasicNpcPackage)
