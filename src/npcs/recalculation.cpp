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

// Lets the gun shoot another kind of bullet, of which the pool gets enough for a shot.
void SetAmmunition(Firearm& gun, const PlayerWeaponController& weapons, Ammunition kind) {
    if (size_t(kind) >= weapons.ammoPrefabsList.size()) return;
    gun.ammo = weapons.ammoPrefabsList[size_t(kind)];
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!pool || !gun.ammo) return;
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
            const ModifierRule& rule = kModifierRules.at(Index(property.modifier));
            float& sum = modifiers.at(Index(property.modifier));
            sum = rule.Combine(sum, property.modifierValue); // some don't simply add up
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

// A gun shines in the colour of its bullets' element. Without one, it shines in its own colour if it has any, and some
// guns always do.
void Inventory::ColorGunlight(const Ref<Firearm>& firearm, const PlayerWeaponController& weapons) const {
    firearm->SaveColors(); // the menus' hero gets his gun while he is switched off
    const Policy policy = firearm->gunLightColorPolicy;
    const bool isElemental =
        std::ranges::any_of(kElementBullets, [&](auto& bullet) { return (*this)[bullet.first] > 0; });
    const bool keepsOwnColor = policy == Policy::CustomWithoutElementals || (policy == Policy::Custom && !isElemental);
    if (keepsOwnColor) {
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

// The HUD has a shield for each hero, with the armour that he has left. It is set while his half of the HUD is off,
// too: a friend who joins is dressed before that appears.
void Inventory::ShowArmor() const {
    const Ref<InGameUI> hud = Hud();
    if (!hud) return;
    const size_t hero = size_t(player->playerIndex);
    const bool isArmored = GetTotalArmor() >= 1;
    const Ref<SceneObject> shield = hero < hud->armorShield.size() ? hud->armorShield[hero] : nullptr;
    const Ref<Animator> animator = shield ? shield->GetComponent<Animator>() : nullptr;
    if (animator) animator->SetBool("Visible", isArmored);

    const Ref<Text> number = hero < hud->armorCountText.size() ? hud->armorCountText[hero] : nullptr;
    if (!number) return;
    number->text = std::to_string(GetArmor());
    const bool isWhole = GetArmor() == GetTotalArmor();
    if (isArmored) number->color = isWhole ? kWhole : kWorn;
}
