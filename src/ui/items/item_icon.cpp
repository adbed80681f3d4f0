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

// An offered item is compared with the hero's own, and the hero's own with the offered one.
ItemIcon::Item Rival(const ItemIcon::Item& shown, const ItemIcon::Item& owned, const ItemIcon::Item& offered) {
    return !owned ? shown : owned == shown && offered ? offered : owned;
}
}

Color RarityColor(ItemRarity rarity) {
    if (rarity == ItemRarity::Common) return {};
    return rarity == ItemRarity::Rare ? Color{0, 1, 1, 1} : CommonTools::Rgb(255, 235, 4);
}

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

void ItemIcon::setModIcon(const Asset<Sprite>& icon) {
    const auto free = std::ranges::find_if(icons, [](const Ref<Image>& one) { return !one->Object().IsActiveSelf(); });
    if (hasBeenSet || free == icons.end()) return;
    (*free)->sprite = icon;
    (*free)->Object().SetActive(true);
    hasBeenSet = true;
}

void ItemIcon::DeactivateDisplayedValue() const {
    for (const Ref<Label>& value : {displayedDMGValue, displayedArmorValue})
        if (value) value->Object().Parent()->SetActive(false);
    ShowArrows(arrowDMGUp, arrowDMGDown, 0);
    ShowArrows(arrowArmorUp, arrowArmorDown, 0);
}

void ItemIcon::StackItem() {
    itemCount->text = Join('x', ++numberOfDisplayedItems);
}

void ItemIcon::ShowRarity(ItemRarity rarity) {
    if (!rarityText) {
        const Item mark = Instantiate(PrefabReference::GetInstance()->rarityPrefab, Object());
        mark->SetSiblingIndex(0);
        rarityText = mark->GetComponentInChildren<Label>(kInactiveToo);
    }
    const Item mark = rarityText->Object().Parent();
    mark->SetActive(rarity != ItemRarity::Common);
    rarityText->text =
        LocalizedText(Join("ItemInfo.", NameOf(rarity == ItemRarity::Epic ? ItemRarity::Legendary : rarity)));
    mark->GetComponentInChildren<Image>(kInactiveToo)->color = RarityColor(rarity);
}

void ItemIcon::ShowBadges(const ItemInfo& info) {
    for (const Ref<Image>& place : icons) place->Object().SetActive(false);
    const auto add = [&](const Asset<Sprite>& badge) {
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

void ItemIcon::ShowDamage(const ItemInfo& info, const Item& toCompare, const Hero& player) const {
    const auto show = [&](int damage, int lead) {
        ShowValue(*displayedDMGValue, std::to_string(damage));
        ShowArrows(arrowDMGUp, arrowDMGDown, lead);
    };
    const Item owned = player->inventory->GetItemByType(info.itemType);
    if (info.itemType == ItemType::Firearm && owned) {
        const Firearm& gun = *displayedItem->GetComponent<Firearm>();
        const Firearm& other =
            *Rival(displayedItem, GunInChosenSlot(*player)->Object(), toCompare)->GetComponent<Firearm>();
        const int dps = gun.GetDPS(player), lead = dps - other.GetDPS(player);
        const bool isTradeOff = lead * (gun.GetEfficiency() - other.GetEfficiency()) < 0;
        show(dps, isTradeOff ? 0 : lead);
        if (gun.handHolding == Firearm::kPair)
            displayedDMGValue->text =
                Join(ShownNumber(dps * 0.5), "<size=", CommonTools::NumberText(displayedDMGValue->fontSize * 0.6),
                     ">x2</size>");
    } else if (info.itemType == ItemType::Grenade) {
        const int damage = displayedItem->GetComponent<Explosion>()->GetDamage();
        show(damage, damage - Rival(displayedItem, owned, toCompare)->GetComponent<Explosion>()->GetDamage());
    } else if (info.itemType == ItemType::Melee && owned) {
        const int damage = displayedItem->GetComponent<MeleeWeapon>()->meleeAttackDamage;
        show(damage, damage - Rival(displayedItem, owned, toCompare)->GetComponent<MeleeWeapon>()->meleeAttackDamage);
    }
}

void ItemIcon::ShowArmor(ItemInfo& info, const Item& toCompare, const Hero& player) const {
    const ItemInfo::Property* armor = info.GetProperty(Modifier::Armor);
    if (!armor) return;
    ShowValue(*displayedArmorValue, ShownNumber(armor->modifierValue));
    const Item other = Rival(displayedItem, player->inventory->GetItemByType(info.itemType), toCompare);
    ShowArrows(arrowArmorUp, arrowArmorDown, info.ArmorLeft() - other->GetComponent<ItemInfo>()->ArmorLeft());
}
COMPONENT(ItemIcon)
