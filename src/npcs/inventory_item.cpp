#include "npcs/inventory_item.h"

#include "combat/firearm.h"
#include "combat/melee_weapon.h"
#include "combat/player_weapon_controller.h"
#include "common/parts/lifetimes.h"
#include "core/run/session_data.h"
#include "engine/render/sprite_renderer.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/super_power.h"
#include "hero/powers/super_power_parameters.h"
#include "npcs/inventory.h"
#include "presentation/sound/sound_trigger.h"

namespace {
using Type = ItemInfo::ItemType;
}

void InventoryItem::Assign(const Ref<PlatformerCharacter2D>& player, bool startItem) {
    const Ref<SceneObject> bag = player->inventory->Object();
    const Ref<ItemInfo> info = GetComponent<ItemInfo>();
    const Type type = info->itemType;
    Object().SetParent(bag);
    if (!startItem) SessionData::FindInstance()->collectedItemTypes.push_back(type);
    if (type <= Type::Shoulder && !player->customBody) {
        if (type == Type::Body) player->SetNeckleceActive(false);
        if (type != Type::Shoulder) AssignItemByType(*player, type);
        if (type == Type::Helmet) FitHelmet(*player);
        PlayEquipSound(*info, *player);
    } else if (type == Type::SuperPower) {
        if (!player->superPowers.empty() && player->superPowers[0]) player->superPowers[0]->EndPower();
        const Ref<SuperPowerParameters> parameters = GetComponent<SuperPowerParameters>();
        player->SetSuperPower(parameters->power);
        parameters->AssignNewSuperPower(parameters->power, player);
    } else if (type == Type::Melee) {
        const auto& guns = player->playerWeaponController->firearms;
        const bool isOnBack = guns.empty() || !guns[0] || guns[0]->handHolding != 1;
        for (const Ref<SceneObject>& weapon : player->meleeWeaponsOnBack) weapon->SetActive(isOnBack);
        AssignItemByType(*player, type);
        GetComponent<MeleeWeapon>()->Assign(player);
    }
    for (int i = 1; i < itemStacks; i++)
        player->inventory->inventoryItems.push_back(Instantiate(Ref<InventoryItem>(*this), bag));
}

// Dresses the figure in the order of its own parts, not of the item's: the female "arm_Female" comes after the "arm" of
// both.
void InventoryItem::AssignItemByType(PlatformerCharacter2D& player, Type itemType) const {
    for (const HeroLooks::SpritesToSwapByType& type : player.spritesToSwapByTypeList) {
        if (type.itemType != itemType) continue;
        for (const HeroLooks::SpritesToSwapByElementName& element : type.elementsOfTypeToSwapByName)
            for (const ToSwapSprite& swap : toSwapSprites) {
                if (swap.name != element.name) continue;
                for (const Ref<SpriteRenderer>& part : element.spriteRenderersConnectedWithName)
                    part->sprite = swap.sprite;
            }
    }
}

// Removes what the last helmet had behind the head, and the headgear that the player chose. Hair is shown where there
// is room for it.
void InventoryItem::FitHelmet(PlatformerCharacter2D& player) const {
    constexpr std::string_view kBack = "Hat_Back";
    if (std::ranges::find(toSwapSprites, kBack, &ToSwapSprite::name) == toSwapSprites.end())
        for (const Ref<SpriteRenderer>& part : player.GetSpritesToSwapByName(kBack, Type::Helmet)) part->sprite = {};
    const bool isOff = player.GetMPAdjustedChosenGender() == 0 ? hairOff : femaleHairOff;
    if (!player.genderRootTransform) return;
    SetShown(player.genderRootTransform->FindChild("Hair"), !isOff);
    SetShown(player.genderRootTransform->FindChild("HeadAdd"), false);
}

// Plays a sound that is heavier with what the item is made of, which its name tells, and with its worth.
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
