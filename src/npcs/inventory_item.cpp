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

// The hero has the item's power instead of his own. One that works just now ends.
void ReplacePower(PlatformerCharacter2D& hero, const SuperPowerParameters& parameters) {
    const bool hasPower = !hero.superPowers.empty() && hero.superPowers[0];
    if (hasPower) hero.superPowers[0]->EndPower();
    hero.SetSuperPower(parameters.power);
    parameters.AssignNewSuperPower(hero); // shows it, and makes it as strong as the item says
}

// The hero's blades are seen on his back, unless he holds a gun in one hand.
void ShowBladesOnBack(const PlatformerCharacter2D& hero) {
    const auto& guns = hero.playerWeaponController->firearms;
    const bool holdsInOneHand = !guns.empty() && guns[0] && guns[0]->handHolding == Firearm::kOneHand;
    for (const Ref<SceneObject>& blade : hero.meleeWeaponsOnBack) blade->SetActive(!holdsInOneHand);
}

// Returns how it sounds when armour is put on. Each kind is made in three weights, which are numbered in the items'
// names. What is rare sounds heavier, too.
Ref<SoundTrigger> SoundOfArmor(std::string_view name, ItemInfo::ItemRarity rarity, const Inventory& sounds) {
    using Rarity = ItemInfo::ItemRarity;
    const auto isNumbered = [name](std::string_view number) { return name.find(number) != std::string_view::npos; };
    const bool isHeavy = isNumbered("03") || rarity == Rarity::Legendary;
    const bool isMedium = isNumbered("02") || rarity == Rarity::Rare || rarity == Rarity::Epic;
    if (isHeavy) return sounds.triggerArmorHeavyEquipped;
    if (isMedium) return sounds.triggerArmorMediumEquipped;
    return sounds.triggerArmorLightEquipped;
}

// Draws one part of the hero's figure with the item's pictures of that name, if it has any.
void Dress(const HeroLooks::SpritesToSwapByElementName& part, const std::vector<ToSwapSprite>& pictures) {
    for (const ToSwapSprite& picture : pictures) {
        if (picture.name != part.name) continue;
        for (const Ref<SpriteRenderer>& drawn : part.spriteRenderersConnectedWithName) drawn->sprite = picture.sprite;
    }
}
}

// Called when the hero puts the item on: all that this changes about him, besides his modifiers. `startItem` is what he
// begins with, and doesn't count as collected.
void InventoryItem::Assign(const Ref<PlatformerCharacter2D>& player, bool startItem) {
    const ItemInfo& info = *GetComponent<ItemInfo>();
    Object().SetParent(player->inventory->Object());
    if (!startItem) SessionData::FindInstance()->collectedItemTypes.push_back(info.itemType);

    if (info.IsArmor() && !player->customBody) DressWithArmor(*player);
    if (info.itemType == Type::SuperPower) ReplacePower(*player, *GetComponent<SuperPowerParameters>());
    if (info.itemType == Type::Melee) TakeBlade(*player);
    AddFurtherStacks(*player->inventory);
}

// Shows the armour on the hero's figure, and hides what would stick out of it until he has lost all his items.
void InventoryItem::DressWithArmor(PlatformerCharacter2D& player) const {
    const ItemInfo& info = *GetComponent<ItemInfo>();
    if (info.itemType == Type::Body) player.SetNeckleceActive(false);
    AssignItemByType(player, info.itemType);
    if (info.itemType == Type::Helmet) MakeRoomForHelmet(player);
    PlayEquipSound(info, player);
}

// The hero strikes with this blade from now on, and it is seen on his figure.
void InventoryItem::TakeBlade(PlatformerCharacter2D& player) const {
    ShowBladesOnBack(player);
    AssignItemByType(player, Type::Melee);
    GetComponent<MeleeWeapon>()->Assign(player);
}

// One pick-up may give several stacks, each of which is an item of its own.
void InventoryItem::AddFurtherStacks(Inventory& inventory) {
    const Ref<InventoryItem> first(*this);
    for (int stack = 1; stack < itemStacks; ++stack)
        inventory.inventoryItems.push_back(Instantiate(first, Ref<SceneObject>(inventory.Object())));
}

// Draws the hero's figure with the item's pictures. The figure's parts have an order, in which the later ones replace
// the earlier: the female "arm_Female" comes after the "arm" of both.
void InventoryItem::AssignItemByType(PlatformerCharacter2D& player, Type itemType) const {
    for (const HeroLooks::SpritesToSwapByType& type : player.spritesToSwapByTypeList) {
        if (type.itemType != itemType) continue;
        for (const HeroLooks::SpritesToSwapByElementName& part : type.elementsOfTypeToSwapByName)
            Dress(part, toSwapSprites);
    }
}

// Takes from the hero's head what would show beside the helmet: the back of the last one, the headgear that the player
// chose, and under some helmets the hair.
void InventoryItem::MakeRoomForHelmet(PlatformerCharacter2D& player) const {
    constexpr std::string_view kBack = "Hat_Back";
    const bool hasOwnBack = std::ranges::count(toSwapSprites, kBack, &ToSwapSprite::name) > 0;
    if (!hasOwnBack)
        for (const Ref<SpriteRenderer>& back : player.GetSpritesToSwapByName(kBack, Type::Helmet)) back->sprite = {};

    const Ref<SceneObject> figure = player.genderRootTransform;
    if (!figure) return;
    constexpr int kMale = 0;
    const bool isMale = player.GetMPAdjustedChosenGender() == kMale;
    const bool hidesHair = isMale ? hairOff : femaleHairOff;
    SetShown(figure->FindChild("HeadAdd"), false);
    SetShown(figure->FindChild("Hair"), !hidesHair);
}

// Called when a hero puts on armour, which sounds light, medium or heavy.
void InventoryItem::PlayEquipSound(const ItemInfo& itemInfo, const PlatformerCharacter2D& player) const {
    const Ref<SoundTrigger> sound = SoundOfArmor(Name(), itemInfo.itemRarity, *player.inventory);
    if (sound) sound->Play(player.Object());
}
COMPONENT(InventoryItem)
