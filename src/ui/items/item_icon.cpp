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

// Returns the hero's own item that one of this type would replace, if he has any.
ItemIcon::Item FindItemToReplace(const ItemInfo& info, const PlatformerCharacter2D& hero) {
    const ItemIcon::Item own = hero.inventory->GetItemByType(info.itemType);
    const bool isOneOfTwoGuns = own && info.itemType == ItemType::Firearm;
    return isOneOfTwoGuns ? GunInChosenSlot(hero)->Object() : own;
}

// Returns the item with which the shown one is compared: for the hero's own the offered one, and else his own.
ItemIcon::Item FindRival(const ItemIcon::Item& shown, const ItemIcon::Item& own, const ItemIcon::Item& offered) {
    const bool isOwn = shown == own;
    const ItemIcon::Item& rival = isOwn ? offered : own;
    return rival ? rival : shown; // compared with itself it shows no difference
}

// Returns the damage a second. That of a pair of guns is told for one of them, with a smaller "x2" behind.
std::string DPSText(int dps, const Firearm& gun, float fontSize) {
    const bool isPair = gun.handHolding == Firearm::kPair;
    if (!isPair) return std::to_string(dps);
    return Join(ShownNumber(dps * 0.5), "<size=", CommonTools::NumberText(fontSize * 0.6), ">x2</size>");
}
}

Color RarityColor(ItemRarity rarity) {
    if (rarity == ItemRarity::Common) return {};
    return rarity == ItemRarity::Rare ? Color{0, 1, 1, 1} : CommonTools::Rgb(255, 235, 4);
}

// Shows an item, which the player has discovered with that. `offered` is one that his hero may take in place of his
// own: arrows tell which is better.
void ItemIcon::SetDisplayedObject(const Item& item, const Item& offered, const Hero& player) {
    displayedItem = item;
    ItemInfo& info = *item->GetComponent<ItemInfo>();
    if (!itemPicture) itemPicture = GetComponent<Image>();
    itemPicture->sprite = info.interfaceImage;
    GameData::DiscoverItemGroup(info.itemGroup);
    ShowBadges(info);
    ShowValues(info, offered, player);
}

// Shows rarity, damage and armour, as far as the icon has room for them.
void ItemIcon::ShowValues(ItemInfo& info, const Item& offered, const Hero& player) {
    DeactivateDisplayedValue(); // those of the former item
    if (displayedDMGValue) {
        ShowRarity(info.itemRarity);
        ShowDamage(info, offered, player);
    }
    if (displayedArmorValue) ShowArmor(info, offered, player);
}

// Adds a badge in the first free place, if there is one.
void ItemIcon::setModIcon(const Asset<Sprite>& icon) {
    for (const Ref<Image>& place : icons) {
        const bool isFree = !place->Object().IsActiveSelf();
        if (!isFree) continue;
        place->sprite = icon;
        place->Object().SetActive(true);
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
    if (info.itemType == ItemType::Firearm) {
        for (const ItemInfo::Property& property : info.properties)
            if (const Asset<Sprite>* badge = BadgeOfGun(property.modifier)) setModIcon(*badge);
    } else if (info.itemType == ItemType::Grenade) {
        const Explosion& blast = *info.GetComponent<Explosion>();
        if (blast.incendiary) setModIcon(fireIconSprite);
        if (blast.freezing) setModIcon(freezeIconSprite);
        if (blast.poisoning) setModIcon(poisonIconSprite);
    }
}

// Returns the badge for what a modifier does to a gun; none for plain figures, such as more damage.
const Asset<Sprite>* ItemIcon::BadgeOfGun(Modifier modifier) const {
    switch (modifier) {
    case Modifier::IgniteBullet: return &fireIconSprite;
    case Modifier::FreezingBullet: return &freezeIconSprite;
    case Modifier::PoisonBullet: return &poisonIconSprite;
    case Modifier::EnemyExplosionChance: return &boomIconSprite;
    case Modifier::PiercingBullets: return &piercingIconSprite;
    case Modifier::RichochetBullets: return &ricocheteIconSprite;
    case Modifier::MultiKillBonusInk: return &inkIconSprite;
    case Modifier::MultiKillHealer: return &healthIconSprite;
    default: return nullptr;
    }
}

// Shows a weapon's damage beside its rival's. Those of guns and blades are only there for a hero who has one himself.
void ItemIcon::ShowDamage(const ItemInfo& info, const Item& offered, const Hero& player) const {
    const Item own = FindItemToReplace(info, *player);
    const SceneObject& shown = *displayedItem;
    const SceneObject& rival = *FindRival(displayedItem, own, offered);
    if (info.itemType == ItemType::Grenade) {
        ShowDamageBeside(shown.GetComponent<Explosion>()->GetDamage(), rival.GetComponent<Explosion>()->GetDamage());
    } else if (info.itemType == ItemType::Firearm && own) {
        ShowDPS(*shown.GetComponent<Firearm>(), *rival.GetComponent<Firearm>(), player);
    } else if (info.itemType == ItemType::Melee && own) {
        const MeleeWeapon &blade = *shown.GetComponent<MeleeWeapon>(), &other = *rival.GetComponent<MeleeWeapon>();
        ShowDamageBeside(blade.meleeAttackDamage, other.meleeAttackDamage);
    }
}

// Shows the damage, with an arrow if it isn't the same as the other weapon's.
void ItemIcon::ShowDamageBeside(int damage, int damageOfOther) const {
    ShowValue(*displayedDMGValue, std::to_string(damage));
    ShowArrows(arrowDMGUp, arrowDMGDown, damage - damageOfOther);
}

// Shows a gun's damage a second. The arrow only says what is better or worse in all.
void ItemIcon::ShowDPS(const Firearm& gun, const Firearm& other, const Hero& player) const {
    const int dps = gun.GetDPS(player);
    const int leadInDamage = dps - other.GetDPS(player);
    const int leadInEfficiency = gun.GetEfficiency() - other.GetEfficiency();
    const bool isMatterOfTaste =
        (leadInDamage > 0 && leadInEfficiency < 0) || (leadInDamage < 0 && leadInEfficiency > 0);
    ShowValue(*displayedDMGValue, DPSText(dps, gun, displayedDMGValue->fontSize));
    ShowArrows(arrowDMGUp, arrowDMGDown, isMatterOfTaste ? 0 : leadInDamage);
}

// Shows how much armour an item gives. The arrow compares what is left of it.
void ItemIcon::ShowArmor(ItemInfo& info, const Item& offered, const Hero& player) const {
    const ItemInfo::Property* armor = info.GetProperty(Modifier::Armor);
    if (!armor) return;
    ShowValue(*displayedArmorValue, ShownNumber(armor->modifierValue));
    const Item other = FindRival(displayedItem, FindItemToReplace(info, *player), offered);
    ShowArrows(arrowArmorUp, arrowArmorDown, info.ArmorLeft() - other->GetComponent<ItemInfo>()->ArmorLeft());
}
COMPONENT(ItemIcon)
