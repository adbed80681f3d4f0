#include "ui/items/item_icon.h"

#include "combat/firearm.h"
#include "combat/melee_weapon.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/explosion.h"
#include "common/colors.h"
#include "common/prefab_reference.h"
#include "common/texts.h"
#include "engine/log.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "ui/items/item_ui.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/shown_number.h"

namespace {
constexpr std::pair<Modifier, Asset<Sprite> ItemIcon::*> kGunBadges[] = {
    {Modifier::IgniteBullet, &ItemIcon::fireIconSprite},
    {Modifier::FreezingBullet, &ItemIcon::freezeIconSprite},
    {Modifier::EnemyExplosionChance, &ItemIcon::boomIconSprite},
    {Modifier::PiercingBullets, &ItemIcon::piercingIconSprite},
    {Modifier::MultiKillBonusInk, &ItemIcon::inkIconSprite},
    {Modifier::MultiKillHealer, &ItemIcon::healthIconSprite},
    {Modifier::RichochetBullets, &ItemIcon::ricocheteIconSprite},
    {Modifier::PoisonBullet, &ItemIcon::poisonIconSprite}};

// Shows a value with the symbol beside it.
void ShowValue(Label& label, std::string text) {
    label.Object().Parent()->SetActive(true);
    label.text = std::move(text);
}

// `lead` is by how much the shown item is ahead.
void ShowArrows(const Ref<SceneObject>& up, const Ref<SceneObject>& down, int lead) {
    if (!up || !down) return;
    up->Parent()->SetActive(lead != 0);
    down->Parent()->SetActive(lead != 0);
    up->SetActive(lead > 0);
    down->SetActive(lead < 0);
}

// Returns what the shown item is compared with: an offered one with the hero's own, and the hero's own with the offered
// one. Without another item it is compared with itself.
ItemIcon::Item Rival(const ItemIcon::Item& shown, const ItemIcon::Item& owned, const ItemIcon::Item& offered) {
    if (!owned) return shown;
    const bool isOwn = shown == owned;
    return isOwn && offered ? offered : owned;
}
}

Color RarityColor(ItemRarity rarity) {
    if (rarity == ItemRarity::Common) return {};
    return rarity == ItemRarity::Rare ? Color{0, 1, 1, 1} : CommonTools::Rgb(255, 235, 4);
}

// Shows an item. `toCompare` is one that the hero may pick up instead of it.
void ItemIcon::SetDisplayedObject(const Item& item, const Item& toCompare, const Hero& player) {
    DeactivateDisplayedValue();
    displayedItem = item;
    ItemInfo& info = *item->GetComponent<ItemInfo>();
    if (!itemPicture) itemPicture = GetComponent<Image>();
    itemPicture->sprite = info.interfaceImage;
    GameData::DiscoverItemGroup(info.itemGroup);
    ShowBadges(info);
    if (displayedDMGValue) {
        ShowRarity(info.itemRarity);
        ShowDamage(info, toCompare, player);
    }
    if (displayedArmorValue) ShowArmor(info, toCompare, player);
}

// Puts a badge into the first free place, unless the modifier at hand has its badge already.
void ItemIcon::setModIcon(const Asset<Sprite>& icon) {
    if (hasBeenSet) return;
    for (const Ref<Image>& place : icons) {
        const bool isFree = !place->Object().IsActiveSelf();
        if (!isFree) continue;
        place->sprite = icon;
        place->Object().SetActive(true);
        hasBeenSet = true;
        return;
    }
}

// Hides damage and armour, until an item shows that it has any.
void ItemIcon::DeactivateDisplayedValue() const {
    for (const Ref<Label>& value : {displayedDMGValue, displayedArmorValue})
        if (value) value->Object().Parent()->SetActive(false);
    ShowArrows(arrowDMGUp, arrowDMGDown, 0);
    ShowArrows(arrowArmorUp, arrowArmorDown, 0);
}

// Counts one more item of this kind, instead of showing the same icon again.
void ItemIcon::StackItem() {
    ++numberOfDisplayedItems;
    itemCount->text = Join('x', numberOfDisplayedItems);
}

// Names the rarity, unless the item is a common one. Players know epic and legendary by one name.
void ItemIcon::ShowRarity(ItemRarity rarity) {
    if (!rarityText) CreateRarityMark();
    const Item mark = rarityText->Object().Parent();
    mark->SetActive(rarity != ItemRarity::Common);
    const ItemRarity shown = rarity == ItemRarity::Epic ? ItemRarity::Legendary : rarity;
    rarityText->text = LocalizedText(Join("ItemInfo.", NameOf(shown)));
    mark->GetComponentInChildren<Image>(kInactiveToo)->color = RarityColor(rarity);
}

void ItemIcon::CreateRarityMark() {
    const Item mark = Instantiate(PrefabReference::GetInstance()->rarityPrefab, Object());
    mark->SetSiblingIndex(0); // behind everything else
    rarityText = mark->GetComponentInChildren<Label>(kInactiveToo);
}

// Shows a badge for each special effect of a gun or a grenade.
void ItemIcon::ShowBadges(const ItemInfo& info) {
    for (const Ref<Image>& place : icons) place->Object().SetActive(false);
    const auto add = [this](const Asset<Sprite>& badge) {
        hasBeenSet = false;
        setModIcon(badge);
    };
    if (info.itemType == ItemType::Firearm) {
        for (const ItemInfo::Property& property : info.properties)
            for (const auto& [modifier, badge] : kGunBadges)
                if (modifier == property.modifier) add(this->*badge);
    } else if (info.itemType == ItemType::Grenade) {
        const Explosion& blast = *info.GetComponent<Explosion>();
        if (blast.incendiary) add(fireIconSprite);
        if (blast.freezing) add(freezeIconSprite);
        if (blast.poisoning) add(poisonIconSprite);
    }
}

// Shows how much damage a weapon does, and whether that is more than the other one's.
void ItemIcon::ShowDamage(const ItemInfo& info, const Item& toCompare, const Hero& player) const {
    const Item owned = player->inventory->GetItemByType(info.itemType);
    if (info.itemType == ItemType::Firearm && owned) {
        const Item other = Rival(displayedItem, GunInChosenSlot(*player)->Object(), toCompare);
        ShowDPS(*displayedItem->GetComponent<Firearm>(), *other->GetComponent<Firearm>(), player);
    } else if (info.itemType == ItemType::Grenade) {
        const Item other = Rival(displayedItem, owned, toCompare);
        ShowDamageBeside(displayedItem->GetComponent<Explosion>()->GetDamage(),
                         other->GetComponent<Explosion>()->GetDamage());
    } else if (info.itemType == ItemType::Melee && owned) {
        const Item other = Rival(displayedItem, owned, toCompare);
        ShowDamageBeside(displayedItem->GetComponent<MeleeWeapon>()->meleeAttackDamage,
                         other->GetComponent<MeleeWeapon>()->meleeAttackDamage);
    }
}

// Shows the damage, with an arrow if it isn't the same as the other weapon's.
void ItemIcon::ShowDamageBeside(int damage, int damageOfOther) const {
    ShowValue(*displayedDMGValue, std::to_string(damage));
    ShowArrows(arrowDMGUp, arrowDMGDown, damage - damageOfOther);
}

// A gun has an arrow only if it is better or worse in all: more damage for less efficiency is a matter of taste.
void ItemIcon::ShowDPS(const Firearm& gun, const Firearm& other, const Hero& player) const {
    const int dps = gun.GetDPS(player);
    const int lead = dps - other.GetDPS(player);
    const bool isTradeOff = lead * (gun.GetEfficiency() - other.GetEfficiency()) < 0;
    ShowValue(*displayedDMGValue, std::to_string(dps));
    ShowArrows(arrowDMGUp, arrowDMGDown, isTradeOff ? 0 : lead);
    if (gun.handHolding != Firearm::kPair) return;
    const std::string smaller = CommonTools::NumberText(displayedDMGValue->fontSize * 0.6);
    displayedDMGValue->text = Join(ShownNumber(dps * 0.5), "<size=", smaller, ">x2</size>");
}

// Shows how much armour an item gives. The arrow compares what is left of it.
void ItemIcon::ShowArmor(ItemInfo& info, const Item& toCompare, const Hero& player) const {
    const ItemInfo::Property* armor = info.GetProperty(Modifier::Armor);
    if (!armor) return;
    ShowValue(*displayedArmorValue, ShownNumber(armor->modifierValue));
    const Item other = Rival(displayedItem, player->inventory->GetItemByType(info.itemType), toCompare);
    ShowArrows(arrowArmorUp, arrowArmorDown, info.ArmorLeft() - other->GetComponent<ItemInfo>()->ArmorLeft());
}
COMPONENT(ItemIcon)
