#pragma once
#include "common/types/damage_source.h"
#include "common/types/item_types.h"
#include "common/types/modifier.h"
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

// The data that every kind of item has.
class ItemInfo : public Component {
public:
    using ItemType = ::ItemType;
    using ItemRarity = ::ItemRarity;
    using ItemGroup = ::ItemGroup;

    struct Property {
        Modifier modifier = Modifier::Armor;
        float modifierValue = 0;
        FIELDS(modifier, modifierValue)
    };

    // One entry of a stored list of items; see items/item_string.cpp. Throws when the text can't be read.
    struct ParsedItem {
        explicit ParsedItem(std::string_view savedString);

        ItemType itemType = ItemType::Helmet;
        int prefabInfoID = 0; // 0 for an empty slot
        std::vector<Property> properties;
        std::string firearmJson, explosionJson, superPowerJson, meleeJson;
        int goldPrice = 0, bloodPrice = 0; // 0 keeps the price that the new item rolls
    };
    static std::string GetItemJsonString(const Ref<SceneObject>& tempItem, const std::string& itemJsonString);
    static std::string CreateItemJson(ItemType type, const class PlatformerCharacter2D& player,
                                      Ref<SceneObject>& savedItem);

    std::string nameOfItem; // the shown name is the text of "Item." + this
    int numberComicOrigin = 0;
    bool editorOnly = false;
    Asset<Sprite> interfaceImage;
    int inkValue = 10;
    ItemRarity itemRarity = ItemRarity::Common;
    ItemType itemType = ItemType::Other;
    bool availableInTimeShiftMode = true, availableInRhythmBasedMode = false;
    ItemGroup itemGroup = ItemGroup::Other;
    int worldAssignment = 4; // the lowest world in which it may be rolled; 4 is never
    DamageSource requiredBoss = DamageSource::NotSet;
    bool isStackable = false;
    std::vector<Property> properties;
    int itemGoldPrice = 0, itemBloodPrice = 0; // shop prices, rolled when the item is created
    FIELDS(nameOfItem, numberComicOrigin, editorOnly, interfaceImage, inkValue, itemRarity, itemType,
           availableInTimeShiftMode, availableInRhythmBasedMode, itemGroup, worldAssignment, requiredBoss, isStackable,
           properties, itemGoldPrice, itemBloodPrice)

    int GetPrice(bool npcPrice) const { return npcPrice ? inkValue : itemGoldPrice; }
    int GetBloodPrice() const { return itemBloodPrice; }
    void GeneratePrices();
    int GetAbsorbInkValue() const;                                  // what a package pays in place of the item
    Property* GetProperty(Modifier modifier);                       // the first match, or nullptr
    int GetPropertyIndex(Modifier modifier);                        // also 0 when the property is missing
    int ArmorLeft();                                                // its armour without what hits have worn off
    bool ComparableItemTypes() const;                               // true when it is compared with the worn item
    bool SuitsGameMode() const;                                     // some things would kill at once, or do nothing
    bool IsArmor() const { return itemType <= ItemType::Shoulder; } // the first five types
    static bool CheckIfPropertyIsStreamChallenge(const Property& property);
    Asset<Sprite> GetInterfaceImage() const { return interfaceImage; }
    void SetInterfaceImage(const Asset<Sprite>& imageSprite) { interfaceImage = imageSprite; }
    void SetName(const std::string& name) { nameOfItem = name; }

    void Created() override { // a copy keeps the prices of its original
        if (itemGoldPrice == 0) GeneratePrices();
    }
};
