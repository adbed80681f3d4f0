// How everything that a hero wears, holds and has drunk becomes one table, and what has to follow from that.
#include "combat/elements.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/ammo.h"
#include "common/colors.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/ui/text.h"
#include "hazards/consumable.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"
#include "npcs/modifier_rule.h"
#include "ui/hud/in_game_ui.h"
#include "world/variants/choose_color.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
using Effect = ModifierRule::Effect;
using Policy = Firearm::GunLightColorPolicy;

constexpr Color kWhole = CommonTools::Rgb(0, 128, 0), kWorn{0, 0, 0, 1}; // armour

enum DashColor { kPlainDash, kFireDash, kIceDash };
enum Ammunition { kPlainAmmo, kRicochetingAmmo, kPiercingAmmo };

void SetDashColor(const PlatformerCharacter2D& hero, int color) {
    if (!hero.dashAnimator) return;
    if (const Ref<ChooseColor> dash = hero.dashAnimator->GetComponentInChildren<ChooseColor>(kInactiveToo))
        dash->SetColor(color);
}

void SetAmmunition(Firearm& gun, const PlayerWeaponController& weapons, Ammunition kind) {
    if (size_t(kind) >= weapons.ammoPrefabsList.size()) return;
    gun.ammo = weapons.ammoPrefabsList[size_t(kind)];
    if (const Ref<ObjectPool> pool = ObjectPool::Get(); pool && gun.ammo)
        gun.ammoListIdx = pool->CreatePrefabsPoolIfNeeded(gun.ammo->Object(), gun.numberOfBullets + 1);
}

void SetAmmunitionOfAll(const PlayerWeaponController& weapons, Ammunition kind) {
    for (const Ref<Firearm>& gun : weapons.firearms)
        if (gun) SetAmmunition(*gun, weapons, kind);
}

// Bullets ricochet or pierce when the gun's properties say so. When they say both, the last one counts.
void ChooseAmmunition(const PlayerWeaponController& weapons, const std::vector<ItemInfo::Property>& properties,
                      const Inventory& sums) {
    for (const ItemInfo::Property& property : properties) {
        const Effect effect = kModifierRules.at(Index(property.modifier)).effect;
        if (effect == Effect::Ricochets) SetAmmunitionOfAll(weapons, kRicochetingAmmo);
        if (effect == Effect::Pierces) SetAmmunitionOfAll(weapons, kPiercingAmmo);
    }
    const bool isPlain = sums[Modifier::RichochetBullets] <= 0 && sums[Modifier::PiercingBullets] <= 0;
    if (isPlain) SetAmmunitionOfAll(weapons, kPlainAmmo);
    for (const Ref<Firearm>& gun : weapons.firearms)
        if (gun && gun->isPiercing) SetAmmunition(*gun, weapons, kPiercingAmmo);
}

// A few properties show as soon as the hero wears them.
void ShowEffect(const ItemInfo::Property& property, const PlatformerCharacter2D& hero) {
    const Effect effect = kModifierRules.at(Index(property.modifier)).effect;
    if (effect == Effect::RevealsMap && property.modifierValue > 0) {
        const Ref<World> world = World::FindInstance();
        if (world && world->worldMap) world->worldMap->RevealMap();
    }
    if (effect == Effect::BurnsInDash) SetDashColor(hero, kFireDash);
    if (effect == Effect::FreezesInDash) SetDashColor(hero, kIceDash);
}

void SetLight(Firearm& gun, const PlayerWeaponController& weapons, ElementColor element) {
    if (element < weapons.ammoModifierColors.size()) gun.gunLightColor = weapons.ammoModifierColors[element];
    if (element < weapons.ammoModifier2DColors.size()) gun.gunGlowColor = weapons.ammoModifier2DColors[element];
}

void FitHealthToItems(const Ref<PlatformerCharacter2D>& hero) {
    constexpr int kNothingMore = 0;
    if (const Ref<SessionData> session = SessionData::FindInstance()) session->ModifyHP(hero, kNothingMore);
}

// Takes the colour of fire or ice from the dash of a hero who no longer has an item for that.
void ResetDashColor(const PlatformerCharacter2D& hero, const Inventory& sums) {
    const bool hasPlainDash = sums[Modifier::FireDash] <= 0 && sums[Modifier::FreezingDash] <= 0;
    if (hasPlainDash) SetDashColor(hero, kPlainDash);
}

void NoteFullArmor(const Inventory& inventory) {
    const Ref<GameData> profile = GameData::FindInstance();
    if (profile && inventory.CheckIfFullLoaded())
        profile->achievements[Index(GameData::AchievementName::FullLoadad)].conditionMet = true;
}
}

// Called after every change of what the hero wears, holds or has drunk. Adds all of that up anew, and passes the sums
// on to whatever depends on them.
void Inventory::RecalculateModifiers() {
    player = GetComponent<PlatformerCharacter2D>();
    modifiers.assign(kModifierRules.size(), 0);
    if (!player) return;

    AddWornItems();
    FitHealthToItems(player); // before the rest is added: guns and potions give no health
    AddCarriedGun();
    ResetDashColor(*player, *this);
    AddPotions();

    ColorGuns();
    ShowArmor();
    NoteFullArmor(*this);
}

void Inventory::AddWornItems() {
    for (const Ref<InventoryItem>& item : inventoryItems) {
        const Ref<ItemInfo> info = item ? item->GetComponent<ItemInfo>() : nullptr;
        if (!info) continue;
        for (const ItemInfo::Property& property : info->properties) {
            float& sum = modifiers.at(Index(property.modifier));
            sum = kModifierRules.at(Index(property.modifier)).Combine(sum, property.modifierValue);
            ShowEffect(property, *player);
        }
    }
}

// Adds the properties of the gun in hand. Of a pair only the first gun counts, but both shoot the same ammunition.
void Inventory::AddCarriedGun() {
    const Ref<PlayerWeaponController> weapons = player->playerWeaponController;
    if (!weapons || weapons->firearms.empty() || !weapons->firearms[0]) return;
    const Firearm& inHand = *weapons->firearms[0];
    std::vector<ItemInfo::Property> properties;
    if (const Ref<ItemInfo> info = inHand.GetComponent<ItemInfo>()) properties = info->properties;

    for (const ItemInfo::Property& property : properties) {
        Add(property.modifier, property.modifierValue);
        const bool piercesAll = kModifierRules.at(Index(property.modifier)).effect == Effect::PiercesAll;
        if (piercesAll && property.modifierValue > 0) modifiers[Index(Modifier::PiercingBullets)] = 1;
    }
    const bool hasOwnAmmunition = inHand.hasExplodingAmmo || inHand.keepCustomAmmo;
    if (!hasOwnAmmunition) ChooseAmmunition(*weapons, properties, *this);
}

void Inventory::ElementalColorGunlight(const Ref<Firearm>& firearm, const PlayerWeaponController& weapons) const {
    for (const auto& [modifier, element] : kElementBullets)
        if ((*this)[modifier] > 0) SetLight(*firearm, weapons, element);
}

void Inventory::ElementalPotionColorGunlight(Modifier bonus, const Ref<Firearm>& firearm,
                                             const PlayerWeaponController& weapons) {
    for (const auto& [modifier, element] : kElementPotions)
        if (modifier == bonus) SetLight(*firearm, weapons, element);
}

void Inventory::ColorGunlight(const Ref<Firearm>& firearm, const PlayerWeaponController& weapons) const {
    firearm->SaveColors(); // the menus' hero gets his gun while he is switched off
    const Policy policy = firearm->gunLightColorPolicy;
    const bool isElemental =
        std::ranges::any_of(kElementBullets, [&](auto& bullet) { return (*this)[bullet.first] > 0; });
    if (policy == Policy::CustomWithoutElementals || (policy == Policy::Custom && !isElemental)) {
        firearm->gunLightColor = firearm->savedGunLightColor;
        firearm->gunGlowColor = firearm->savedGunGlowColor;
    } else if (isElemental) {
        ElementalColorGunlight(firearm, weapons);
    } else {
        SetLight(*firearm, weapons, kNoElement);
    }
}

void Inventory::AddPotions() {
    for (const Ref<Consumable>& potion : GetComponentsInChildren<Consumable>())
        for (const Consumable::ConsumableProperty& bonus : potion->bonusProperties)
            Add(bonus.bonusModifier, bonus.bonusModifierValue);
}

// Each gun in hand shines in its own colour, or in that of an element. The potion that was drunk last covers both.
void Inventory::ColorGuns() {
    const Ref<PlayerWeaponController> weapons = player->playerWeaponController;
    if (!weapons) return;
    std::optional<Modifier> lastDrunk;
    for (const Ref<Consumable>& potion : GetComponentsInChildren<Consumable>())
        if (!potion->bonusProperties.empty()) lastDrunk = potion->bonusProperties.back().bonusModifier;

    for (const Ref<Firearm>& gun : weapons->firearms) {
        if (!gun) continue;
        ColorGunlight(gun, *weapons);
        const bool takesElements = gun->gunLightColorPolicy != Policy::CustomWithoutElementals;
        if (lastDrunk && takesElements) ElementalPotionColorGunlight(*lastDrunk, gun, *weapons);
    }
}

void Inventory::ShowArmor() const {
    const Ref<InGameUI> hud = Hud();
    if (!hud) return;
    const size_t index = size_t(player->playerIndex);
    const bool isArmored = GetTotalArmor() >= 1;
    // Also while that half of the HUD is off: a friend who joins is dressed before it appears.
    if (index < hud->armorShield.size() && hud->armorShield[index])
        if (const Ref<Animator> shield = hud->armorShield[index]->GetComponent<Animator>())
            shield->SetBool("Visible", isArmored);
    if (index >= hud->armorCountText.size() || !hud->armorCountText[index]) return;
    Text& text = *hud->armorCountText[index];
    text.text = std::to_string(GetArmor());
    if (isArmored) text.color = GetArmor() == GetTotalArmor() ? kWhole : kWorn;
}
