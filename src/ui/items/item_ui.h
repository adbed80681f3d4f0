#pragma once
#include "core/profile/game_data.h"

class Consumable;
class Explosion;
class Firearm;
class Granades;
class Image;
class Inventory;
class ItemInfo;
class Label;
class PlatformerCharacter2D;

// Describes an item: its name, and below it one row for each fact. A figure that is better than that of the hero's own
// item is green, a worse one red.
class ItemUI : public Component {
public:
    using Hero = Ref<PlatformerCharacter2D>;
    using Item = Ref<SceneObject>;
    struct Property {
        CLASS_ENUM(PropertyType, PropertyInt, PropertyFloat, PropertyText, PropertyPartial, PropertyPercent,
                   PropertyDividedForDual, PropertyEfficiency, PropertyBlueprint)
        std::string propertyName; // the label's text key
        Ref<Label> propertyNameText, propertyValueText;
        float propertyValue = 0;
        PropertyType propertyType = PropertyType::PropertyInt;
    };

    Ref<Label> pNamePrefab, pValuePrefab; // templates; the size of the first spaces the rows
    Ref<Image> background, line;
    Ref<Label> name;         // the title; may be empty
    Ref<SceneObject> column; // holds the rows, and shrinks when they are too many for its rectangle
    FIELDS(pNamePrefab, pValuePrefab, background, line, name, column)

    std::vector<Property> properties;
    float extraOffset = 0; // height that labels of several lines need besides the usual one

    // `offered` is an item about to be picked up. Without one the figures are compared with what the hero carries.
    void SetDisplayedObject(const Item& item, const Hero& player, const Item& offered = {});
    void SetDisplayedObject(const GameData::BlueprintCollectionStatus& status);
    void DisplayName(const Item& displayedObject) const;
    void DisplayName(const GameData::BlueprintCollectionStatus& status) const;
    void DisplayCurrentlyUsed(ItemType itemType, const Hero& player);
    void ClearItemUI();

    // `key` names the label's text. The result is valid until the next row is added.
    Property& AddProperty(std::string_view key, float value, Property::PropertyType type, Color color = {0, 0, 0, 1},
                          float secondvalue = 0);
    static size_t GetNearestSpaceIndex(std::string_view text, size_t toStartLookingCharacterIndex); // 0 without one
    void CenterProperties();

    void Enabled() override { extraOffset = 0; }

private:
    void WriteRow(Label& label, Label& figure, Property::PropertyType type, float value, float whole) const;
    void PlaceNewRow(Label& label, Label& figure, bool isSentence);
    void PlaceLabel(Label& label, Vec3 newNamePosition, float lineHeight);
    void AddFirearmProperties(const Item& item, const Hero& player, const Item& newFirearm);
    void AddDPS(const Firearm& gun, const Firearm& rival, const Hero& hero);
    void AddDamageOfShot(const Firearm& gun, const Hero& hero);
    void AddMagazine(const Firearm& gun);
    void AddGrenadeProperties(const Item& item, const Hero& player, const Item& newGrenadeToCompare);
    void AddBlast(const Explosion& blast, const Explosion& rival);
    void AddBurning(const Explosion& blast);
    void AddGrenadesBesideOffer(const Granades& pouch);
    void AddGrenades(const Granades& pouch, bool areOwn);
    void AddConsumableProperties(const Item& item, const Hero& player);
    void AddRepairs(const Consumable& kit, const Inventory& items);
    void AddSuperPowerProperty(const Item& item);
    void AddMeleeWeaponProperties(const Item& item, const Hero& player, const Item& newMeleeWeaponToCompare);
    void AddItemProperties(ItemInfo& itemInfo);
    void AddArmor(ItemInfo& armor, float whenNew);
};
