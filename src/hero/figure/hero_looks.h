#pragma once
#include "common/types/item_types.h"
#include "engine/objects/component.h"

#include <optional>

class ChooseColor;
class InventoryItem;
class SpriteRenderer;

// Lists the parts of a hero's figure that items and customization can change. Each of the two figures has one.
class HeroFigure : public Component {
public:
    std::vector<Ref<SpriteRenderer>> helmet, body, gloves, shoes, melee; // items of these types change them
    std::vector<Ref<ChooseColor>> skin, hair;
    Ref<SceneObject> customHead;
    FIELDS(helmet, body, gloves, shoes, melee, skin, hair, customHead)
};

// The appearance data of a PlatformerCharacter2D. The functions that use it are in hero_looks.cpp, the figures in
// content/hero.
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
    std::vector<ToSwapSprite> playerDefaultsItems;            // the sprites of those parts without items
    std::vector<Ref<InventoryItem>> defaultBodyLookList;      // for solo play, player 1 and player 2
    std::vector<Ref<ChooseColor>> skinColoredObjects, skinColoredObjectsMale, hairColoredObjects,
        hairColoredObjectsMale;
    std::vector<Ref<SceneObject>> customHeadGraphicTransforms; // male, female
    Color customHeadSkinColor;
    Asset<Sprite> yourOwnHead;             // the player-made head, while one is worn
    std::vector<std::string> headByteData; // its PNG files, in the order of WorkshopPanel::HEAD_NAMES
    // What the other device says about the figure beside the numbers of the choices.
    struct RemoteLook {
        Asset<Sprite> head; // none: a head that the game has
        std::optional<Color> skin;
        float headScale = 1;
    } remoteLook;
    std::vector<Ref<SceneObject>> meleeWeaponsOnBack;
    Ref<SceneObject> dashDustTemplate; // the template of the current ground-dash dust
};
