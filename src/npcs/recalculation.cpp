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

std::vector<ItemInfo::Property> PropertiesOf(const Firearm& gun) {
    const Ref<ItemInfo> info = gun.GetComponent<ItemInfo>();
    return info ? info->properties : std::vector<ItemInfo::Property>();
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

void RevealMap() {
    const Ref<World> world = World::FindInstance();
    if (world && world->worldMap) world->worldMap->RevealMap();
}

// A few properties can be seen: some reveal the map, others colour the dash. Of two colours, the later item's counts.
void ShowEffect(const ItemInfo::Property& property, const PlatformerCharacter2D& hero) {
    const Effect effect = kModifierRules.at(Index(property.modifier)).effect;
    if (effect == Effect::RevealsMap && property.modifierValue > 0) RevealMap();
    if (effect == Effect::BurnsInDash) SetDashColor(hero, kFireDash);
    if (effect == Effect::FreezesInDash) SetDashColor(hero, kIceDash);
}

void SetLight(Firearm& gun, const PlayerWeaponController& weapons, ElementColor element) {
    if (element < weapons.ammoModifierColors.size()) gun.gunLightColor = weapons.ammoModifierColors[element];
    if (element < weapons.ammoModifier2DColors.size()) gun.gunGlowColor = weapons.ammoModifier2DColors[element];
}

bool TakesElements(const Firearm& gun) {
    return gun.gunLightColorPolicy != Policy::CustomWithoutElementals;
}

void ShineInOwnColor(Firearm& gun) {
    gun.gunLightColor = gun.savedGunLightColor;
    gun.gunGlowColor = gun.savedGunGlowColor;
}

// Returns what the potion gives that the hero has drunk last, of all that still work.
std::optional<Modifier> LastBonusDrunk(const Inventory& inventory) {
    std::optional<Modifier> last;
    for (const Ref<Consumable>& potion : inventory.GetComponentsInChildren<Consumable>()) // in the order of drinking
        if (!potion->bonusProperties.empty()) last = potion->bonusProperties.back().bonusModifier;
    return last;
}

// The hero's full health follows from what he wears.
void FitHealthToItems(const Ref<PlatformerCharacter2D>& hero) {
    constexpr int kNothingMore = 0;
    if (const Ref<SessionData> session = SessionData::FindInstance()) session->ModifyHP(hero, kNothingMore);
}

// Takes the colour of fire or ice from the dash of a hero who no longer has an item for that.
void ResetDashColor(const PlatformerCharacter2D& hero, const Inventory& sums) {
    const bool hasPlainDash = sums[Modifier::FireDash] <= 0 && sums[Modifier::FreezingDash] <= 0;
    if (hasPlainDash) SetDashColor(hero, kPlainDash);
}

// Returns the part of the HUD that is about a hero, or none until that has started.
template <class Part> Ref<Part> PartOfHero(const std::vector<Ref<Part>>& parts, const PlatformerCharacter2D& hero) {
    const size_t index = size_t(hero.playerIndex);
    return index < parts.size() ? parts[index] : nullptr;
}

// It is for a hero who wears all five pieces at once.
void GrantFullArmorAchievement(const Inventory& inventory) {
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
    FitHealthToItems(player); // guns and potions give no health
    AddGunInHand();
    FitAmmunitionToGun(); // potions never change it
    ResetDashColor(*player, *this);
    AddPotions();
    ColorGuns();
    ShowArmorOnHud();
    GrantFullArmorAchievement(*this);
}

// Adds the properties of all items that the hero wears. Some of them can be seen at once.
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

// Adds the properties of the gun in hand. Of a pair, only those of the first gun count.
void Inventory::AddGunInHand() {
    const Ref<Firearm> gun = GunInHand(*player);
    if (!gun) return;
    for (const ItemInfo::Property& property : PropertiesOf(*gun)) {
        Add(property.modifier, property.modifierValue);
        const bool piercesAll = kModifierRules.at(Index(property.modifier)).effect == Effect::PiercesAll;
        if (piercesAll && property.modifierValue > 0)
            modifiers[Index(Modifier::PiercingBullets)] = 1; // whoever asks whether bullets pierce reads this
    }
}

// Gives the guns in hand the bullets that suit their properties. Both guns of a pair shoot the same ones.
void Inventory::FitAmmunitionToGun() const {
    const Ref<Firearm> gun = GunInHand(*player);
    if (!gun) return;
    const bool hasOwnAmmunition = gun->hasExplodingAmmo || gun->keepCustomAmmo;
    if (!hasOwnAmmunition) ChooseAmmunition(*player->playerWeaponController, PropertiesOf(*gun), *this);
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

// A gun shines in the colour of its bullets' element, unless it takes none. Without one, it shines in its own colour if
// it has any, and else in the plain one.
void Inventory::ColorGunlight(const Ref<Firearm>& firearm, const PlayerWeaponController& weapons) const {
    const bool hasOwnColor = firearm->gunLightColorPolicy != Policy::Default;
    const bool hasElement =
        std::ranges::any_of(kElementBullets, [&](auto& bullet) { return (*this)[bullet.first] > 0; });
    if (hasElement && TakesElements(*firearm))
        ElementalColorGunlight(firearm, weapons);
    else if (hasOwnColor)
        ShineInOwnColor(*firearm);
    else
        SetLight(*firearm, weapons, kNoElement);
}

void Inventory::AddPotions() {
    for (const Ref<Consumable>& potion : GetComponentsInChildren<Consumable>())
        for (const Consumable::ConsumableProperty& bonus : potion->bonusProperties)
            Add(bonus.bonusModifier, bonus.bonusModifierValue);
}

// Each gun in hand shines in its colour or its element's. A potion that gives bullets another element covers both.
void Inventory::ColorGuns() {
    const Ref<PlayerWeaponController> weapons = player->playerWeaponController;
    if (!weapons) return;
    const std::optional<Modifier> lastDrunk = LastBonusDrunk(*this);
    for (const Ref<Firearm>& gun : weapons->firearms) {
        if (!gun) continue;
        gun->SaveColors(); // if it hasn't yet: the menus' hero gets his gun while he is switched off
        ColorGunlight(gun, *weapons);
        if (lastDrunk && TakesElements(*gun)) ElementalPotionColorGunlight(*lastDrunk, gun, *weapons);
    }
}

// Shows on the HUD's shield how much of the hero's armour is left. A hero without armour has no shield. It is set while
// his half of the HUD is off, too: a friend who joins is dressed before that appears.
void Inventory::ShowArmorOnHud() const {
    const Ref<InGameUI> hud = Hud();
    const Ref<SceneObject> shield = hud ? PartOfHero(hud->armorShield, *player) : nullptr;
    if (!shield) return;
    const bool isArmored = GetTotalArmor() >= 1;
    if (const Ref<Animator> figure = shield->GetComponent<Animator>()) figure->SetBool("Visible", isArmored);

    const Ref<Text> number = PartOfHero(hud->armorCountText, *player);
    if (!number) return;
    number->text = std::to_string(GetArmor());
    const bool isWhole = GetArmor() == GetTotalArmor();
    if (isArmored) number->color = isWhole ? kWhole : kWorn; // else it disappears with the shield
}
