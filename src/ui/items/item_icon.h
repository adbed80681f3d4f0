#pragma once
#include "common/types/item_types.h"
#include "common/types/modifier.h"
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class Firearm;
class Image;
class ItemInfo;
class Label;
class PlatformerCharacter2D;

// An item's picture, with a badge for each special effect. The larger kind also shows the rarity, and the damage or
// armour with an arrow that says whether it beats the hero's own item.
class ItemIcon : public Component {
public:
    using Hero = Ref<PlatformerCharacter2D>;
    using Item = Ref<SceneObject>;

    Ref<Image> itemPicture;        // default: the image on this object
    std::vector<Ref<Image>> icons; // the places for badges
    Asset<Sprite> boomIconSprite, fireIconSprite, freezeIconSprite, healthIconSprite, inkIconSprite, piercingIconSprite,
        poisonIconSprite, ricocheteIconSprite, voltageIconSprite;
    Ref<Label> itemCount;
    // Only the larger kind has these. Each is shown and hidden with its parent.
    Ref<Label> displayedDMGValue, displayedArmorValue;
    Ref<SceneObject> arrowDMGUp, arrowDMGDown, arrowArmorUp, arrowArmorDown;
    FIELDS(itemPicture, icons, boomIconSprite, fireIconSprite, freezeIconSprite, healthIconSprite, inkIconSprite,
           piercingIconSprite, poisonIconSprite, ricocheteIconSprite, voltageIconSprite, itemCount, displayedDMGValue,
           arrowDMGUp, arrowDMGDown, displayedArmorValue, arrowArmorUp, arrowArmorDown)

    Item displayedItem;
    int numberOfDisplayedItems = 1;
    Ref<Label> rarityText;

    // `offered` is an item about to be picked up; the hero's own item is compared with it.
    void SetDisplayedObject(const Item& item, const Item& offered, const Hero& player);
    void SetDisplayedObject(const Item& item, const Hero& player) { SetDisplayedObject(item, {}, player); }
    void setModIcon(const Asset<Sprite>& icon);
    void DeactivateDisplayedValue() const;
    void StackItem();

private:
    void ShowValues(ItemInfo& info, const Item& offered, const Hero& player);
    void ShowRarity(ItemRarity rarity);
    void CreateRarityMark();
    void ShowBadges(const ItemInfo& info);
    const Asset<Sprite>* BadgeOfGun(Modifier modifier) const;
    void ShowDamage(const ItemInfo& info, const Item& offered, const Hero& player) const;
    void ShowDamageBeside(int damage, int damageOfOther) const;
    void ShowDPS(const Firearm& gun, const Firearm& other, const Hero& player) const;
    void ShowArmor(ItemInfo& info, const Item& offered, const Hero& player) const;
};

Color RarityColor(ItemRarity rarity);
