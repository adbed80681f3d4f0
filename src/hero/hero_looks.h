#pragma once
#include "common/types/item_types.h"
#include "engine/objects/component.h"

class ChooseColor;
class InventoryItem;
class SpriteRenderer;

// On each of a hero's two figures: which of its parts can be changed, and by what.
class HeroFigure : public Component {
public:
    std::vector<Ref<SpriteRenderer>> helmet, body, gloves, shoes, melee; // items of these types change them
    std::vector<Ref<ChooseColor>> skin, hair;
    Ref<SceneObject> customHead;
    FIELDS(helmet, body, gloves, shoes, melee, skin, hair, customHead)
};

// What a hero's looks are made of: a part of every PlatformerCharacter2D, whose operations on it stand in
// hero_looks.cpp. The figures themselves are in content/hero.
struct HeroLooks {
    struct SpritesToSwapByElementName {
        std::string name; // of the part, as items call it
        std::vector<Ref<SpriteRenderer>> spriteRenderersConnectedWithName;
        FIELDS(name, spriteRenderersConnectedWithName)
    };
    struct SpritesToSwapByType {
        ItemType itemType = ItemType::Helmet;
        std::vector<SpritesToSwapByElementName> elementsOfTypeToSwapByName;
        FIELDS(itemType, elementsOfTypeToSwapByName)
    };

    std::vector<SpritesToSwapByType> spritesToSwapByTypeList; // what items of each type change
    std::vector<ToSwapSprite> playerDefaultsItems;            // how all of that looks without items
    std::vector<Ref<InventoryItem>> defaultBodyLookList;      // alone, and as the first and second of two
    std::vector<Ref<ChooseColor>> skinColoredObjects, skinColoredObjectsMale, hairColoredObjects,
        hairColoredObjectsMale;
    std::vector<Ref<SceneObject>> customHeadGraphicTransforms; // male, female
    Color customHeadSkinColor;
    std::vector<Ref<SceneObject>> meleeWeaponsOnBack;
    Ref<SceneObject> dashDustTemplate; // what the dust of the ground dash was made from
};
