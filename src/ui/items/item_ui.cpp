#include "ui/items/item_ui.h"

#include "combat/firearm.h"
#include "combat/melee_weapon.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/explosion.h"
#include "common/colors.h"
#include "common/texts.h"
#include "core/game_master.h"
#include "devtools/cheat_items_panel.h"
#include "engine/log.h"
#include "engine/ui/text.h"
#include "hazards/consumable.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "hero/powers/super_power_parameters.h"
#include "npcs/inventory.h"
#include "npcs/modifier_rule.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/shown_number.h"

namespace {
using RowType = ItemUI::Property::PropertyType;
using enum RowType;

constexpr Color kSame{0, 0, 0, 1}, kWorse{1, 0, 0, 1}, kBetter = CommonTools::uiDarkGreen;
constexpr Color kBetterGun = CommonTools::Rgb(0, 120, 0), kWorseGun = CommonTools::Rgb(190, 0, 0);
constexpr float kRowStep = 0.8f, kHalfLine = 0.33f; // parts of the label's height
constexpr float kSentenceWidth = 1.5f;              // of a label's, because it also takes the figure's place
constexpr int kLongestLabel = 25, kBreakNear = 19;  // characters
constexpr float kPreviewReloadSpeed = 50;           // percent

Color Judge(int shown, int reference, Color better = kBetter, Color worse = kWorse) {
    return shown > reference ? better : shown < reference ? worse : kSame;
}

std::string ModifierKey(Modifier modifier) {
    return Join("Package.Modifier.", NameOf(modifier));
}

std::string FigureText(RowType type, float value, float second) {
    switch (type) {
    case PropertyFloat: return ShownNumber(value);
    case PropertyPartial: return Join(int(value), '/', ShownNumber(second));
    case PropertyPercent: return ShownPercent(value) + "%";
    case PropertyDividedForDual: return ShownNumber(int(value) * 0.5) + "x2";
    case PropertyEfficiency:
        return LocalizedText(Join("Package.Weapon.Efficiency.", value == -1 ? "Low" : value == 0 ? "Medium" : "High"));
    default: return std::to_string(int(value));
    }
}

std::string ComicName(float number) {
    return LocalizedText(Join("NPC.ComicPortal.Comic", number == 1 ? 1 : number == 2 ? 2 : 3));
}

// Developers balance guns by what they do for a hero whose only help in reloading is `reloadSpeed`.
int PlainDPS(const Firearm& gun, const ItemUI::Hero& hero, float reloadSpeed) {
    std::vector<float>& table = hero->inventory->modifiers;
    const std::vector<float> owned = table;
    auto& skill = GameData::FindInstance()->GetPlayerParameter(Skill::ReloadSpeed);
    const auto bought = std::exchange(skill.value, 0);
    table.at(Index(Modifier::ReloadSpeed)) = reloadSpeed;
    table.at(Index(Modifier::InstantReload)) = 0;
    const int dps = gun.GetDPS(hero);
    skill.value = bought;
    table = owned;
    return dps;
}
}

void ItemUI::SetDisplayedObject(const Item& item, const Hero& player, const Item& toCompare) {
    ClearItemUI();
    if (!item) return;
    ItemInfo& info = *item->GetComponent<ItemInfo>();
    switch (info.itemType) {
    case ItemType::Firearm: AddFirearmProperties(item, player, toCompare); break;
    case ItemType::Grenade: AddGrenadeProperties(item, player, toCompare); break;
    case ItemType::Consumable: AddConsumableProperties(item, player); break;
    case ItemType::SuperPower: AddSuperPowerProperty(item); break;
    case ItemType::Melee: AddMeleeWeaponProperties(item, player, toCompare); break;
    default: break;
    }
    AddItemProperties(info);
    CenterProperties();
}

void ItemUI::SetDisplayedObject(const GameData::BlueprintCollectionStatus& status) {
    ClearItemUI();
    AddProperty("Items.BlueprintCollectionComic", float(status.worldAssigment), PropertyBlueprint);
    CenterProperties();
}

void ItemUI::DisplayName(const Item& displayedObject) const {
    if (!name || !displayedObject) return;
    const ItemInfo& info = *displayedObject->GetComponent<ItemInfo>();
    name->text = LocalizedText(info.itemType == ItemType::Shoulder ? "Item.Shoulder05" : "Item." + info.nameOfItem);
    if (const Ref<Firearm> gun = displayedObject->GetComponent<Firearm>(); gun && gun->handHolding == Firearm::kPair)
        name->text += info.editorOnly ? " x2 (Editor only)" : " x2";
}

void ItemUI::DisplayName(const GameData::BlueprintCollectionStatus& status) const {
    if (name) name->text = LocalizedText(Join("UnlockedItems.Group.", NameOf(status.itemGroup)));
}

void ItemUI::DisplayCurrentlyUsed(ItemType itemType, const Hero& player) {
    const Item item = player->inventory->GetItemByType(itemType);
    SetDisplayedObject(item, player);
    DisplayName(item);
}

void ItemUI::ClearItemUI() {
    for (const Property& row : properties) {
        Destroy(row.propertyNameText->Object());
        Destroy(row.propertyValueText->Object());
    }
    properties.clear();
    extraOffset = 0;
}

ItemUI::Property& ItemUI::AddProperty(std::string_view key, float value, RowType type, Color color, float secondvalue,
                                      bool higherIsBetter) {
    const Vec2 size = pNamePrefab->GetRect().SizeDelta();
    const bool isSentence = type == PropertyText || type == PropertyBlueprint;
    newNamePosition = {isSentence ? -1.f : -55.f, -(extraOffset + size.y * kRowStep * float(properties.size())), 0};

    const Ref<Label> label = Instantiate(pNamePrefab, column), figure = Instantiate(pValuePrefab, column);
    label->Object().name = Join("PropertyName", properties.size());
    label->text = LocalizedText(key);
    if (isSentence) {
        label->wrap = true;
        label->align = TextAlign::MiddleCenter;
        label->GetRect().SetSizeDelta({size.x * kSentenceWidth, 2 * size.y});
        CommonTools::ReplaceAll(label->text, "[#V]", type == PropertyText ? ShownNumber(value) : ComicName(value));
    } else if (label->CharacterCount() > kLongestLabel) {
        label->text.insert(GetNearestSpaceIndex(label->text, kBreakNear), "\n");
    }
    lastItemExtraOffset = size.y * float(std::max(0, label->LineCount() - 1)) * kHalfLine;
    extraOffset += 2 * lastItemExtraOffset;
    label->Object().SetLocalPosition(newNamePosition - Vec3(0, lastItemExtraOffset, 0));

    figure->Object().name = Join("PropertyValue", properties.size());
    figure->Object().SetLocalPosition(newNamePosition + Vec3(size.x - 20, 0, 0));
    figure->color = color;
    if (!isSentence) figure->text = FigureText(type, value, secondvalue);
    return properties.emplace_back(Property{std::string(key), label, figure, value, type, higherIsBetter});
}

size_t ItemUI::GetNearestSpaceIndex(std::string_view text, size_t toStartLookingCharacterIndex) {
    const auto distance = [&](size_t index) { return std::abs(int(index) - int(toStartLookingCharacterIndex)); };
    size_t nearest = 0;
    for (size_t i = 0; i < text.size(); ++i)
        if (text[i] == ' ' && distance(i) < distance(nearest)) nearest = i;
    return nearest;
}

void ItemUI::CenterProperties() {
    if (properties.empty()) return;
    const float step = pNamePrefab->GetRect().SizeDelta().y * kRowStep;
    const float height = step * float(properties.size()) + extraOffset;
    const Vec3 up(0, (height - step) / 2, 0);
    for (const Property& row : properties)
        for (const Ref<Label>& text : {row.propertyNameText, row.propertyValueText})
            text->Object().SetLocalPosition(text->Object().LocalPosition() + up);
    const float scale = std::min(1.f, column->GetComponent<UiRect>()->Size().y / height);
    column->SetLocalScale({scale, scale, 1});
}

void ItemUI::AddFirearmProperties(const Item& item, const Hero& player, const Item& newFirearm) {
    const Ref<Firearm> gun = item->GetComponent<Firearm>();
    const Ref<Firearm> offered = newFirearm ? newFirearm->GetComponent<Firearm>() : nullptr;
    const std::vector<Ref<Firearm>> carried = player->playerWeaponController->GetFirearms();
    const auto isCarried = [&](const Ref<Firearm>& one) { return std::ranges::count(carried, one) > 0; };
    Ref<Firearm> reference = GunInChosenSlot(*player);
    if (offered && !isCarried(offered))
        reference = offered;
    else if (!reference || isCarried(gun))
        reference = gun; // the hero's guns are not judged against each other

    const bool isPreview = CheatItemsPanel::IsOpen();
    const auto dps = [&](const Ref<Firearm>& one) {
        return isPreview ? PlainDPS(*one, player, 0) : one->GetDPS(player);
    };
    const Property& power = AddProperty("Package.Weapon.DPS", float(dps(gun)),
                                        gun->handHolding == Firearm::kPair ? PropertyDividedForDual : PropertyInt,
                                        Judge(dps(gun), dps(reference), kBetterGun, kWorseGun));
    if (isPreview) power.propertyValueText->text += Join("->", PlainDPS(*gun, player, kPreviewReloadSpeed));
    AddProperty("Package.Weapon.Efficiency", float(gun->GetEfficiency()), PropertyEfficiency,
                Judge(gun->GetEfficiency(), reference->GetEfficiency(), kBetterGun, kWorseGun));

    const bool isLaser = gun->weaponType == WeaponType::Laser;
    const Property& damage = AddProperty(isLaser ? "Package.Weapon.LaserDamage" : "Package.Weapon.Damage",
                                         float(gun->DamageOfShot(player)), PropertyInt);
    if (gun->numberOfBullets > 1) damage.propertyValueText->text += Join('x', gun->numberOfBullets);
    if (gun->FiresOnBeat()) return;
    AddProperty("Package.Weapon.ReloadTime", float(Round(gun->ReloadTimeFor(gun->gunClipSize) * 100)) / 100,
                PropertyFloat, kSame, 0, false);
    if (!isLaser) AddProperty("Package.Weapon.ClipSize", float(gun->gunClipSize), PropertyInt);
}

void ItemUI::AddGrenadeProperties(const Item& item, const Hero& player, const Item& newGrenadeToCompare) {
    const Granades& pouch = *player->GetComponentInChildren<Granades>(kInactiveToo);
    const Item other = newGrenadeToCompare ? newGrenadeToCompare : pouch.usedGranade ? pouch.usedGranade : item;
    const Explosion& blast = *item->GetComponent<Explosion>();
    AddProperty("Package.Granade.Damage", float(blast.GetDamage()), PropertyInt,
                Judge(blast.GetDamage(), other->GetComponent<Explosion>()->GetDamage()));
    AddProperty("Package.Granade.Radius", blast.radius, PropertyInt);
    if (blast.incendiary) {
        const int bite = int(GameMaster::gm->worldScaledDamage() * float(blast.burningDamage)); // twice a second
        AddProperty("Package.Granade.BurningDamage", float(2 * bite), PropertyText);
    }

    // New grenades come as a full pouch.
    const int most = pouch.GetMaxCarriedGrenades(), left = pouch.availableUsages;
    const Color color = !newGrenadeToCompare ? Judge(most, left) : left < most ? kWorse : kSame;
    AddProperty("Package.Granade.Quantity", float(other == item || newGrenadeToCompare ? left : most), PropertyPartial,
                color, float(most));
}

void ItemUI::AddConsumableProperties(const Item& item, const Hero& player) {
    const Consumable& kit = *item->GetComponent<Consumable>();
    if (kit.typeOfConsumable == Consumable::ConsumableType::MedKit) {
        AddProperty("Package.Healer.Ammount", float(kit.GetHealingAmount()), PropertyInt);
    } else if (kit.typeOfConsumable == Consumable::ConsumableType::RepairKit) {
        AddProperty("Package.Repair.ActualArmor", float(player->inventory->GetArmor()), PropertyPartial, kWorse,
                    float(player->inventory->GetTotalArmor()));
        if (kit.repairedArmorAmount == -1)
            AddProperty("Package.Repair", 0, PropertyText);
        else
            AddProperty("Package.Repair.Value", float(kit.repairedArmorAmount), PropertyText);
    } else {
        for (const Consumable::ConsumableProperty& bonus : kit.GetProperties())
            AddProperty(ModifierKey(bonus.bonusModifier), bonus.bonusModifierValue, PropertyText);
    }
}

void ItemUI::AddSuperPowerProperty(const Item& item) {
    const SuperPowerParameters& power = *item->GetComponent<SuperPowerParameters>();
    const auto add = [&](const char* key, auto value, RowType type = PropertyInt) {
        AddProperty(Join("Package.SuperPower.", key), float(value), type);
    };
    add("RequiredCharges", power.requiredCharges);
    if (power.power < Powers::IceBlast || power.power > Powers::HealingTime) return;
    add(power.power == Powers::IceBlast ? "IceBlast.Duration" : "Duration", power.duration);
    switch (power.power) {
    case Powers::IceBlast: return add("IceBlast.Radius", power.radius);
    case Powers::OverCharge:
        add("OverCharge.WeaponSpeedModifier", Round(power.rageWeaponSpeedModifier * 100 - 100), PropertyText);
        return add("OverCharge.CriticalModifier", power.rageCriticalModifier, PropertyText);
    case Powers::BulletTime: return add("BulletTimeModifier", power.timeModifier, PropertyFloat);
    case Powers::AutoTurret: return add("AutoTurret.Damage", power.turretDamage);
    case Powers::AutoDrone: return add("AutoDrone.Damage", power.droneDamage);
    default: return add("HealingTime", power.duration, PropertyText);
    }
}

void ItemUI::AddMeleeWeaponProperties(const Item& item, const Hero& player, const Item& newMeleeWeaponToCompare) {
    const Item owned = player->inventory->GetItemByType(ItemType::Melee);
    const Item other = !owned ? item : newMeleeWeaponToCompare ? newMeleeWeaponToCompare : owned;
    const int damage = item->GetComponent<MeleeWeapon>()->meleeAttackDamage;
    AddProperty("Package.Melee.MeleeDamage", float(damage), PropertyInt,
                Judge(damage, other->GetComponent<MeleeWeapon>()->meleeAttackDamage));
}

void ItemUI::AddItemProperties(ItemInfo& itemInfo) {
    const ItemInfo::Property* wear = itemInfo.GetProperty(Modifier::ArmorDamage);
    for (const auto& [modifier, value] : itemInfo.properties) {
        if (itemInfo.itemType == ItemType::Shoulder && IsDashModifier(modifier)) continue;
        if (modifier == Modifier::Armor)
            AddProperty(ModifierKey(modifier), value - (wear ? wear->modifierValue : 0), PropertyPartial,
                        wear ? kWorse : kSame, value);
        else
            AddProperty(ModifierKey(modifier), value, PropertyText);
    }
}
COMPONENT(ItemUI)
