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

// Returns the colour that tells how a figure compares with another item's.
Color Judge(int shown, int reference, Color better = kBetter, Color worse = kWorse) {
    if (shown > reference) return better;
    if (shown < reference) return worse;
    return kSame;
}

std::string ModifierKey(Modifier modifier) {
    return Join("Package.Modifier.", NameOf(modifier));
}

std::string EfficiencyText(int efficiency) {
    const char* level = "High";
    if (efficiency == -1) level = "Low";
    if (efficiency == 0) level = "Medium";
    return LocalizedText(Join("Package.Weapon.Efficiency.", level));
}

// Returns what stands beside a label. Only a part of something has a second value, which is the whole.
std::string FigureText(RowType type, float value, float whole) {
    switch (type) {
    case PropertyFloat: return ShownNumber(value);
    case PropertyPartial: return Join(int(value), '/', ShownNumber(whole));
    case PropertyPercent: return ShownPercent(value) + "%";
    case PropertyDividedForDual: return ShownNumber(int(value) * 0.5) + "x2";
    case PropertyEfficiency: return EfficiencyText(int(value));
    default: return std::to_string(int(value));
    }
}

std::string ComicName(int number) {
    const bool isKnown = number == 1 || number == 2;
    return LocalizedText(Join("NPC.ComicPortal.Comic", isKnown ? number : 3));
}

// A sentence fills the whole row, with its value inside.
void FillSentence(Label& label, Vec2 usualSize, std::string_view value) {
    label.wrap = true;
    label.align = TextAlign::MiddleCenter;
    label.GetRect().SetSizeDelta({usualSize.x * kSentenceWidth, 2 * usualSize.y});
    CommonTools::ReplaceAll(label.text, "[#V]", value);
}

// Developers balance guns by what they do for a hero whose only help in reloading is `reloadSpeed`.
int PlainDPS(const Firearm& gun, const ItemUI::Hero& hero, float reloadSpeed) {
    std::vector<float>& modifiers = hero->inventory->modifiers;
    auto& skill = GameData::FindInstance()->GetPlayerParameter(Skill::ReloadSpeed);
    const std::vector<float> ownModifiers = modifiers;
    const auto ownSkill = skill.value;

    modifiers.at(Index(Modifier::ReloadSpeed)) = reloadSpeed;
    modifiers.at(Index(Modifier::InstantReload)) = 0;
    skill.value = 0;
    const int dps = gun.GetDPS(hero);

    skill.value = ownSkill;
    modifiers = ownModifiers;
    return dps;
}

// Returns the gun that decides which figures of another one are green or red: an offered one, or else the one that it
// would replace.
Ref<Firearm> GunToBeat(const Ref<Firearm>& gun, const Ref<Firearm>& offered, const PlatformerCharacter2D& hero) {
    const std::vector<Ref<Firearm>> carried = hero.playerWeaponController->GetFirearms();
    const auto isCarried = [&](const Ref<Firearm>& one) { return std::ranges::count(carried, one) > 0; };
    if (offered && !isCarried(offered)) return offered;
    if (isCarried(gun)) return gun; // the hero's guns are not judged against each other
    const Ref<Firearm> chosen = GunInChosenSlot(hero);
    return chosen ? chosen : gun;
}
}

// Lists all facts about an item.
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

// Tells in which comic book a blueprint can be found.
void ItemUI::SetDisplayedObject(const GameData::BlueprintCollectionStatus& status) {
    ClearItemUI();
    AddProperty("Items.BlueprintCollectionComic", float(status.worldAssigment), PropertyBlueprint);
    CenterProperties();
}

void ItemUI::DisplayName(const Item& displayedObject) const {
    if (!name || !displayedObject) return;
    const ItemInfo& info = *displayedObject->GetComponent<ItemInfo>();
    const bool isShoulder = info.itemType == ItemType::Shoulder; // all of them have the same name
    name->text = LocalizedText(isShoulder ? "Item.Shoulder05" : "Item." + info.nameOfItem);
    const Ref<Firearm> gun = displayedObject->GetComponent<Firearm>();
    const bool isPair = gun && gun->handHolding == Firearm::kPair;
    if (isPair) name->text += info.editorOnly ? " x2 (Editor only)" : " x2";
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

// Adds a row below the others. A sentence holds its value; every other label has a figure beside it.
ItemUI::Property& ItemUI::AddProperty(std::string_view key, float value, RowType type, Color color, float secondvalue,
                                      bool higherIsBetter) {
    const Vec2 size = pNamePrefab->GetRect().SizeDelta();
    const bool isSentence = type == PropertyText || type == PropertyBlueprint;
    newNamePosition = {isSentence ? -1.f : -55.f, -(extraOffset + size.y * kRowStep * float(properties.size())), 0};

    const Ref<Label> label = Instantiate(pNamePrefab, column);
    const Ref<Label> figure = Instantiate(pValuePrefab, column);
    label->Object().name = Join("PropertyName", properties.size());
    figure->Object().name = Join("PropertyValue", properties.size());
    label->text = LocalizedText(key);
    if (isSentence) {
        FillSentence(*label, size, type == PropertyText ? ShownNumber(value) : ComicName(int(value)));
    } else {
        if (label->CharacterCount() > kLongestLabel)
            label->text.insert(GetNearestSpaceIndex(label->text, kBreakNear), "\n");
        figure->text = FigureText(type, value, secondvalue);
    }
    figure->color = color;

    // A label of several lines reaches above and below its place.
    lastItemExtraOffset = size.y * float(std::max(0, label->LineCount() - 1)) * kHalfLine;
    extraOffset += 2 * lastItemExtraOffset;
    label->Object().SetLocalPosition(newNamePosition - Vec3(0, lastItemExtraOffset, 0));
    figure->Object().SetLocalPosition(newNamePosition + Vec3(size.x - 20, 0, 0));
    return properties.emplace_back(Property{std::string(key), label, figure, value, type, higherIsBetter});
}

// Returns where a long text is best broken into two lines.
size_t ItemUI::GetNearestSpaceIndex(std::string_view text, size_t toStartLookingCharacterIndex) {
    const auto distance = [&](size_t index) { return std::abs(int(index) - int(toStartLookingCharacterIndex)); };
    size_t nearest = 0;
    for (size_t i = 0; i < text.size(); ++i)
        if (text[i] == ' ' && distance(i) < distance(nearest)) nearest = i;
    return nearest;
}

// Moves the rows up by half their height, and shrinks them when they are too many.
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

// Describes a gun. What is better than the other gun's is green, what is worse red.
void ItemUI::AddFirearmProperties(const Item& item, const Hero& player, const Item& newFirearm) {
    const Ref<Firearm> gun = item->GetComponent<Firearm>();
    const Ref<Firearm> offered = newFirearm ? newFirearm->GetComponent<Firearm>() : nullptr;
    const Ref<Firearm> reference = GunToBeat(gun, offered, *player);
    AddDPS(*gun, *reference, player);
    AddProperty("Package.Weapon.Efficiency", float(gun->GetEfficiency()), PropertyEfficiency,
                Judge(gun->GetEfficiency(), reference->GetEfficiency(), kBetterGun, kWorseGun));

    const bool isLaser = gun->weaponType == WeaponType::Laser;
    const Property& damage = AddProperty(isLaser ? "Package.Weapon.LaserDamage" : "Package.Weapon.Damage",
                                         float(gun->DamageOfShot(player)), PropertyInt);
    if (gun->numberOfBullets > 1) damage.propertyValueText->text += Join('x', gun->numberOfBullets);

    if (gun->FiresOnBeat()) return; // it never reloads
    constexpr bool kHigherIsBetter = false;
    const float reloadTime = float(Round(gun->ReloadTimeFor(gun->gunClipSize) * 100)) / 100;
    AddProperty("Package.Weapon.ReloadTime", reloadTime, PropertyFloat, kSame, 0, kHigherIsBetter);
    if (!isLaser) AddProperty("Package.Weapon.ClipSize", float(gun->gunClipSize), PropertyInt);
}

// Adds the damage a second. The developers' list of items also has it for a hero who reloads faster.
void ItemUI::AddDPS(const Firearm& gun, const Firearm& reference, const Hero& hero) {
    const bool isForDevelopers = CheatItemsPanel::IsOpen();
    const auto dpsOf = [&](const Firearm& one) { return isForDevelopers ? PlainDPS(one, hero, 0) : one.GetDPS(hero); };
    const int dps = dpsOf(gun);
    const RowType type = gun.handHolding == Firearm::kPair ? PropertyDividedForDual : PropertyInt;
    const Property& row =
        AddProperty("Package.Weapon.DPS", float(dps), type, Judge(dps, dpsOf(reference), kBetterGun, kWorseGun));
    if (isForDevelopers) row.propertyValueText->text += Join("->", PlainDPS(gun, hero, kPreviewReloadSpeed));
}

// Describes a kind of grenade, beside a new one or the one that the hero carries.
void ItemUI::AddGrenadeProperties(const Item& item, const Hero& player, const Item& newGrenadeToCompare) {
    const Granades& pouch = *player->GetComponentInChildren<Granades>(kInactiveToo);
    const Item carried = pouch.usedGranade ? pouch.usedGranade : item;
    const Item other = newGrenadeToCompare ? newGrenadeToCompare : carried;
    const Explosion& blast = *item->GetComponent<Explosion>();
    AddProperty("Package.Granade.Damage", float(blast.GetDamage()), PropertyInt,
                Judge(blast.GetDamage(), other->GetComponent<Explosion>()->GetDamage()));
    AddProperty("Package.Granade.Radius", blast.radius, PropertyInt);
    if (blast.incendiary) {
        const int bite = int(GameMaster::gm->worldScaledDamage() * float(blast.burningDamage)); // twice a second
        AddProperty("Package.Granade.BurningDamage", float(2 * bite), PropertyText);
    }
    AddGrenadeCount(pouch, item == carried, bool(newGrenadeToCompare));
}

// New grenades come as a full pouch, so they are better than one that isn't full.
void ItemUI::AddGrenadeCount(const Granades& pouch, bool isCarried, bool isComparedWithNew) {
    const int most = pouch.GetMaxCarriedGrenades(), left = pouch.availableUsages;
    const int count = isCarried || isComparedWithNew ? left : most;
    Color color = Judge(most, left);
    if (isComparedWithNew) color = left < most ? kWorse : kSame;
    AddProperty("Package.Granade.Quantity", float(count), PropertyPartial, color, float(most));
}

// Describes what is used up at once: health, repairs, or a bonus for some time.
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

// Describes a super power: what it costs, how long it lasts, and what it does.
void ItemUI::AddSuperPowerProperty(const Item& item) {
    const SuperPowerParameters& power = *item->GetComponent<SuperPowerParameters>();
    const auto add = [&](const char* key, auto value, RowType type = PropertyInt) {
        AddProperty(Join("Package.SuperPower.", key), float(value), type);
    };
    add("RequiredCharges", power.requiredCharges);
    switch (power.power) {
    case Powers::IceBlast:
        add("IceBlast.Duration", power.duration);
        add("IceBlast.Radius", power.radius);
        break;
    case Powers::OverCharge:
        add("Duration", power.duration);
        add("OverCharge.WeaponSpeedModifier", Round(power.rageWeaponSpeedModifier * 100 - 100), PropertyText);
        add("OverCharge.CriticalModifier", power.rageCriticalModifier, PropertyText);
        break;
    case Powers::BulletTime:
        add("Duration", power.duration);
        add("BulletTimeModifier", power.timeModifier, PropertyFloat);
        break;
    case Powers::AutoTurret:
        add("Duration", power.duration);
        add("AutoTurret.Damage", power.turretDamage);
        break;
    case Powers::AutoDrone:
        add("Duration", power.duration);
        add("AutoDrone.Damage", power.droneDamage);
        break;
    case Powers::HealingTime:
        add("Duration", power.duration);
        add("HealingTime", power.duration, PropertyText);
        break;
    default: break;
    }
}

// Describes a melee weapon, beside a new one or the one that the hero carries.
void ItemUI::AddMeleeWeaponProperties(const Item& item, const Hero& player, const Item& newMeleeWeaponToCompare) {
    const Item owned = player->inventory->GetItemByType(ItemType::Melee);
    Item other = item;
    if (owned) other = newMeleeWeaponToCompare ? newMeleeWeaponToCompare : owned;
    const int damage = item->GetComponent<MeleeWeapon>()->meleeAttackDamage;
    AddProperty("Package.Melee.MeleeDamage", float(damage), PropertyInt,
                Judge(damage, other->GetComponent<MeleeWeapon>()->meleeAttackDamage));
}

// Adds what the item does for its hero. Armour shows how much of it is left.
void ItemUI::AddItemProperties(ItemInfo& itemInfo) {
    for (const auto& [modifier, value] : itemInfo.properties) {
        if (itemInfo.itemType == ItemType::Shoulder && IsDashModifier(modifier)) continue; // shoulder guards hide these
        if (modifier == Modifier::Armor) {
            const ItemInfo::Property* wear = itemInfo.GetProperty(Modifier::ArmorDamage);
            const float left = value - (wear ? wear->modifierValue : 0);
            AddProperty(ModifierKey(modifier), left, PropertyPartial, wear ? kWorse : kSame, value);
        } else {
            AddProperty(ModifierKey(modifier), value, PropertyText);
        }
    }
}
COMPONENT(ItemUI)
