#include "npcs/inventory_item.h"

#include "core/session_data.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "presentation/sound_trigger.h"

void InventoryItem::Assign(const Ref<PlatformerCharacter2D>& player, bool startItem) {
    const Ref<SceneObject> bag = player->inventory->Object();
    const Ref<ItemInfo> info = GetComponent<ItemInfo>();
    Object().SetParent(bag);
    if (!startItem) SessionData::FindInstance()->collectedItemTypes.push_back(info->itemType);
    if (info->itemType <= ItemInfo::ItemType::Shoulder && !player->customBody) PlayEquipSound(*info, *player);
    for (int i = 1; i < itemStacks; i++)
        player->inventory->inventoryItems.push_back(Instantiate(Ref<InventoryItem>(*this), bag));
}

// Heavier with what it is made of, which its name tells, and with its worth.
void InventoryItem::PlayEquipSound(const ItemInfo& itemInfo, const PlatformerCharacter2D& player) const {
    using Rarity = ItemInfo::ItemRarity;
    const Inventory& sounds = *player.inventory;
    auto isNamed = [&](std::string_view part) { return Name().find(part) != std::string::npos; };
    const Rarity rarity = itemInfo.itemRarity;
    Ref<SoundTrigger> sound = sounds.triggerArmorLightEquipped;
    if (isNamed("02") || rarity == Rarity::Rare || rarity == Rarity::Epic) sound = sounds.triggerArmorMediumEquipped;
    if (isNamed("03") || rarity == Rarity::Legendary) sound = sounds.triggerArmorHeavyEquipped;
    if (sound) sound->Play(player.Object());
}
COMPONENT(InventoryItem)
