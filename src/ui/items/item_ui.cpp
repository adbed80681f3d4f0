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
constexpr float kRowStep = 0.8f, kHalfLine = 0.33f; // parts of the label's height
constexpr float kSentenceWidth = 1.5f;              // of a label's, because it also takes the figure's place
constexpr float kLabelX = -55, kSentenceX = -1;     // from the column's middle
constexpr float kFigureOverlap = 20;                // of a figure and its label
constexpr int kLongestLabel = 25, kBreakNear = 19;  // characters
constexpr float kPreviewReloadSpeed = 50;           // percent

// Returns the colour that tells how a figure compares with another item's.
Color ComparisonColor(int shown, int reference) {
    if (shown > reference) return kBetter;
    if (shown < reference) return kWorse;
    return kSame;
}

// The same for guns, which have softer colours.
Color GunComparisonColor(int shown, int reference) {
    if (shown > reference) return CommonTools::Rgb(0, 120, 0);
    if (shown < reference) return CommonTools::Rgb(190, 0, 0);
    return kSame;
}

std::string ModifierKey(Modifier modifier) {
    return Join("Package.Modifier.", NameOf(modifier));
}

std::string EfficiencyText(int efficiency) {
    switch (efficiency) {
    case -1: return LocalizedText("Package.Weapon.Efficiency.Low");
    case 0: return LocalizedText("Package.Weapon.Efficiency.Medium");
    default: return LocalizedText("Package.Weapon.Efficiency.High");
    }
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

bool IsSentence(RowType type) {
    return type == PropertyText || type == PropertyBlueprint;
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

// Gives a value back what it was, when this goes out of scope.
template <class T> class Restorer {
public:
    explicit Restorer(T& value) : value_(value), before_(value) {}
    ~Restorer() { value_ = before_; }
    Restorer(const Restorer&) = delete;

private:
    T& value_;
    const T before_;
};

void BreakIfLong(Label& label) {
    if (label.CharacterCount() <= kLongestLabel) return;
    label.text.insert(ItemUI::GetNearestSpaceIndex(label.text, kBreakNear), "\n");
}

// Returns a gun's damage a second if the hero's only help in reloading were `reloadSpeed`, in percent. GetDPS asks his
// items and the profile's skill for such help, so both are changed while it is called.
int DPSWithReloadSpeed(float reloadSpeed, const Firearm& gun, const ItemUI::Hero& hero) {
    std::vector<float>& modifiers = hero->inventory->modifiers;
    auto& skill = GameData::FindInstance()->GetPlayerParameter(Skill::ReloadSpeed).value;
    const Restorer restoresModifiers(modifiers); // at the end of this function
    const Restorer restoresSkill(skill);

    modifiers.at(Index(Modifier::ReloadSpeed)) = reloadSpeed;
    modifiers.at(Index(Modifier::InstantReload)) = 0;
    skill = 0;
    return gun.GetDPS(hero);
}

// Returns what the gun does in this hero's hands. Developers with their list of items open see it without his help.
int ShownDPS(const Firearm& gun, const ItemUI::Hero& hero) {
    constexpr float kNoHelp = 0;
    return CheatItemsPanel::IsOpen() ? DPSWithReloadSpeed(kNoHelp, gun, hero) : gun.GetDPS(hero);
}

bool IsCarried(const Ref<Firearm>& gun, const PlatformerCharacter2D& hero) {
    return std::ranges::count(hero.playerWeaponController->GetFirearms(), gun) > 0;
}

// Returns the gun with which the shown one is compared: that is the gun itself where no difference shall be seen.
Ref<Firearm> RivalOfGun(const Ref<Firearm>& gun, const Ref<Firearm>& offered, const PlatformerCharacter2D& hero) {
    const bool isOfferNew = offered && !IsCarried(offered, hero);
    if (isOfferNew) return offered;
    if (IsCarried(gun, hero)) return gun; // the hero's own guns replace none
    const Ref<Firearm> wouldBeReplaced = GunInChosenSlot(hero);
    return wouldBeReplaced ? wouldBeReplaced : gun;
}

// Returns the melee weapon with which the shown one is compared: the offered one, or else the hero's own.
ItemUI::Item RivalOfMeleeWeapon(const ItemUI::Item& shown, const ItemUI::Item& offered, const Inventory& items) {
    const ItemUI::Item own = items.GetItemByType(ItemType::Melee);
    if (!own) return shown; // compared with itself, it shows no difference
    return offered ? offered : own;
}
}

// Lists all facts about an item.
void ItemUI::SetDisplayedObject(const Item& item, const Hero& player, const Item& offered) {
    ClearItemUI();
    if (!item) return;
    ItemInfo& info = *item->GetComponent<ItemInfo>();
    switch (info.itemType) {
    case ItemType::Firearm: AddFirearmProperties(item, player, offered); break;
    case ItemType::Grenade: AddGrenadeProperties(item, player, offered); break;
    case ItemType::Consumable: AddConsumableProperties(item, player); break;
    case ItemType::SuperPower: AddSuperPowerProperty(item); break;
    case ItemType::Melee: AddMeleeWeaponProperties(item, player, offered); break;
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

// Writes an item's name above its facts, where there is room for one.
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

// Adds a row below the others. The returned reference is valid until the next row is added.
ItemUI::Property& ItemUI::AddProperty(std::string_view key, float value, RowType type, Color color, float secondvalue) {
    const Ref<Label> label = Instantiate(pNamePrefab, column);
    const Ref<Label> figure = Instantiate(pValuePrefab, column);
    label->Object().name = Join("PropertyName", properties.size());
    figure->Object().name = Join("PropertyValue", properties.size());
    label->text = LocalizedText(key);
    WriteRow(*label, *figure, type, value, secondvalue);
    figure->color = color;
    PlaceNewRow(*label, *figure, IsSentence(type)); // before it is listed, because the listed rows are those above it
    return properties.emplace_back(Property{std::string(key), label, figure, value, type});
}

// A row is a sentence with the value in it, or a label with a figure beside it.
void ItemUI::WriteRow(Label& label, Label& figure, RowType type, float value, float whole) const {
    if (IsSentence(type)) {
        const std::string shownValue = type == PropertyText ? ShownNumber(value) : ComicName(int(value));
        FillSentence(label, pNamePrefab->GetRect().SizeDelta(), shownValue);
    } else {
        BreakIfLong(label);
        figure.text = FigureText(type, value, whole);
    }
}

// Places a row below those in `properties`. Besides their usual height, `extraOffset` is for labels of several lines.
void ItemUI::PlaceNewRow(Label& label, Label& figure, bool isSentence) {
    const Vec2 sizeOfLine = pNamePrefab->GetRect().SizeDelta();
    const float heightOfRowsAbove = extraOffset + sizeOfLine.y * kRowStep * float(properties.size());
    const Vec3 newNamePosition{isSentence ? kSentenceX : kLabelX, -heightOfRowsAbove, 0};
    const Vec3 besideLabel(sizeOfLine.x - kFigureOverlap, 0, 0);
    figure.Object().SetLocalPosition(newNamePosition + besideLabel);
    PlaceLabel(label, newNamePosition, sizeOfLine.y);
}

// A label of several lines grows up and down from its middle. So it moves down by half of what it has grown, and its
// first line stays beside the figure.
void ItemUI::PlaceLabel(Label& label, Vec3 newNamePosition, float lineHeight) {
    const int furtherLines = std::max(0, label.LineCount() - 1);
    const float lastItemExtraOffset = lineHeight * float(furtherLines) * kHalfLine;
    label.Object().SetLocalPosition(newNamePosition - Vec3(0, lastItemExtraOffset, 0));
    extraOffset += 2 * lastItemExtraOffset; // the rows below move down by all of it
}

// Returns the space nearest to a character, where a long text is best broken. 0 stands for the text's beginning.
size_t ItemUI::GetNearestSpaceIndex(std::string_view text, size_t toStartLookingCharacterIndex) {
    const auto distance = [&](size_t index) { return std::abs(int(index) - int(toStartLookingCharacterIndex)); };
    size_t nearest = 0;
    for (size_t i = 0; i < text.size(); ++i)
        if (text[i] == ' ' && distance(i) < distance(nearest)) nearest = i;
    return nearest;
}

// Called once all rows are there, each below the one before. Moves them up by half their height, so that they stand in
// the middle, and shrinks them when they are too many.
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

// Describes a gun, and judges it by the one with which it is compared.
void ItemUI::AddFirearmProperties(const Item& item, const Hero& player, const Item& newFirearm) {
    const Ref<Firearm> gun = item->GetComponent<Firearm>();
    const Ref<Firearm> offeredGun = newFirearm ? newFirearm->GetComponent<Firearm>() : nullptr;
    const Ref<Firearm> rival = RivalOfGun(gun, offeredGun, *player);
    AddDPS(*gun, *rival, player);
    AddProperty("Package.Weapon.Efficiency", float(gun->GetEfficiency()), PropertyEfficiency,
                GunComparisonColor(gun->GetEfficiency(), rival->GetEfficiency()));
    AddDamageOfShot(*gun, player);
    const bool everReloads = !gun->FiresOnBeat();
    if (everReloads) AddMagazine(*gun);
}

// Adds the damage a second. Developers with their list of items open also see it for a hero who reloads faster.
void ItemUI::AddDPS(const Firearm& gun, const Firearm& rival, const Hero& hero) {
    const int dps = ShownDPS(gun, hero);
    const bool isPair = gun.handHolding == Firearm::kPair;
    const RowType type = isPair ? PropertyDividedForDual : PropertyInt;
    const Property& row =
        AddProperty("Package.Weapon.DPS", float(dps), type, GunComparisonColor(dps, ShownDPS(rival, hero)));
    if (CheatItemsPanel::IsOpen())
        row.propertyValueText->text += Join("->", DPSWithReloadSpeed(kPreviewReloadSpeed, gun, hero));
}

// Adds the damage of each bullet, and how many a shot has if these are several: "12x3".
void ItemUI::AddDamageOfShot(const Firearm& gun, const Hero& hero) {
    const bool isLaser = gun.weaponType == WeaponType::Laser;
    const char* key = isLaser ? "Package.Weapon.LaserDamage" : "Package.Weapon.Damage";
    const Property& row = AddProperty(key, float(gun.DamageOfShot(hero)), PropertyInt);
    if (gun.numberOfBullets > 1) row.propertyValueText->text += Join('x', gun.numberOfBullets);
}

// Adds how long the gun reloads, and how many shots that brings. A laser has none to count.
void ItemUI::AddMagazine(const Firearm& gun) {
    const float reloadTime = float(Round(gun.ReloadTimeFor(gun.gunClipSize) * 100)) / 100;
    AddProperty("Package.Weapon.ReloadTime", reloadTime, PropertyFloat);
    const bool isLaser = gun.weaponType == WeaponType::Laser;
    if (!isLaser) AddProperty("Package.Weapon.ClipSize", float(gun.gunClipSize), PropertyInt);
}

// Describes a kind of grenade, beside an offered one or else the kind that the hero carries.
void ItemUI::AddGrenadeProperties(const Item& item, const Hero& player, const Item& newGrenadeToCompare) {
    const Granades& pouch = *player->GetComponentInChildren<Granades>(kInactiveToo);
    const Item carried = pouch.usedGranade ? pouch.usedGranade : item;
    const Item rival = newGrenadeToCompare ? newGrenadeToCompare : carried;
    AddBlast(*item->GetComponent<Explosion>(), *rival->GetComponent<Explosion>());
    if (newGrenadeToCompare)
        AddGrenadesBesideOffer(pouch);
    else
        AddGrenades(pouch, /*areOwn=*/item == carried);
}

// Adds what one grenade does. Its damage is compared with the rival's.
void ItemUI::AddBlast(const Explosion& blast, const Explosion& rival) {
    AddProperty("Package.Granade.Damage", float(blast.GetDamage()), PropertyInt,
                ComparisonColor(blast.GetDamage(), rival.GetDamage()));
    AddProperty("Package.Granade.Radius", blast.radius, PropertyInt);
    if (blast.incendiary) AddBurning(blast);
}

// Adds what fire does in a second, in which it hurts twice.
void ItemUI::AddBurning(const Explosion& blast) {
    const int damageOfOneTime = int(GameMaster::gm->worldScaledDamage() * float(blast.burningDamage));
    AddProperty("Package.Granade.BurningDamage", float(2 * damageOfOneTime), PropertyText);
}

// Adds how many grenades the hero has left. The offered ones are more, unless his pouch is full.
void ItemUI::AddGrenadesBesideOffer(const Granades& pouch) {
    const int left = pouch.availableUsages, most = pouch.GetMaxCarriedGrenades();
    AddProperty("Package.Granade.Quantity", float(left), PropertyPartial, left < most ? kWorse : kSame, float(most));
}

// Adds how many grenades there are: what the hero has left of his own, or a full pouch of new ones.
void ItemUI::AddGrenades(const Granades& pouch, bool areOwn) {
    const int left = pouch.availableUsages, most = pouch.GetMaxCarriedGrenades();
    const int count = areOwn ? left : most;
    const Color gain = ComparisonColor(most, left); // green while a full pouch would be more than he has
    AddProperty("Package.Granade.Quantity", float(count), PropertyPartial, gain, float(most));
}

// Describes what is used up at once: health, repairs, or a bonus for some time.
void ItemUI::AddConsumableProperties(const Item& item, const Hero& player) {
    const Consumable& kit = *item->GetComponent<Consumable>();
    if (kit.typeOfConsumable == Consumable::ConsumableType::MedKit) {
        AddProperty("Package.Healer.Ammount", float(kit.GetHealingAmount()), PropertyInt);
    } else if (kit.typeOfConsumable == Consumable::ConsumableType::RepairKit) {
        AddRepairs(kit, *player->inventory);
    } else {
        for (const Consumable::ConsumableProperty& bonus : kit.GetProperties())
            AddProperty(ModifierKey(bonus.bonusModifier), bonus.bonusModifierValue, PropertyText);
    }
}

// Adds the armour that needs repair, in red like all that is worn, and how much of it the kit repairs.
void ItemUI::AddRepairs(const Consumable& kit, const Inventory& items) {
    AddProperty("Package.Repair.ActualArmor", float(items.GetArmor()), PropertyPartial, kWorse,
                float(items.GetTotalArmor()));
    const bool repairsEverything = kit.repairedArmorAmount == -1;
    if (repairsEverything)
        AddProperty("Package.Repair", 0, PropertyText);
    else
        AddProperty("Package.Repair.Value", float(kit.repairedArmorAmount), PropertyText);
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

// Describes a melee weapon by its damage, whose colour says whether that is more or less than its rival's.
void ItemUI::AddMeleeWeaponProperties(const Item& item, const Hero& player, const Item& newMeleeWeaponToCompare) {
    const Item rival = RivalOfMeleeWeapon(item, /*offered=*/newMeleeWeaponToCompare, *player->inventory);
    const int damage = item->GetComponent<MeleeWeapon>()->meleeAttackDamage;
    const int damageOfRival = rival->GetComponent<MeleeWeapon>()->meleeAttackDamage;
    AddProperty("Package.Melee.MeleeDamage", float(damage), PropertyInt, ComparisonColor(damage, damageOfRival));
}

// Adds what the item does for its hero.
void ItemUI::AddItemProperties(ItemInfo& itemInfo) {
    const bool hidesDash = itemInfo.itemType == ItemType::Shoulder;
    for (const auto& [modifier, value] : itemInfo.properties) {
        if (hidesDash && IsDashModifier(modifier)) continue;
        if (modifier == Modifier::Armor)
            AddArmor(itemInfo, value);
        else
            AddProperty(ModifierKey(modifier), value, PropertyText);
    }
}

// Adds how much armour is left of what there was, in red if it is worn.
void ItemUI::AddArmor(ItemInfo& armor, float whenNew) {
    const ItemInfo::Property* wear = armor.GetProperty(Modifier::ArmorDamage);
    const float lost = wear ? wear->modifierValue : 0;
    const Color color = wear ? kWorse : kSame;
    AddProperty(ModifierKey(Modifier::Armor), whenNew - lost, PropertyPartial, color, whenNew);
}
COMPONENT(ItemUI)
