#pragma once
#include "common/types/item_types.h"
#include "core/profile/looks.h"
#include "hero/hero_online.h"

#include <optional>

class ChooseColor;
class GameData;
class HeadRotation;
class InventoryItem;
class Light2D;
class SpriteRenderer;

// Lists the parts of a hero's figure that items and customization can change. Each of the two figures has one.
class HeroFigure : public Component {
public:
    std::vector<Ref<SpriteRenderer>> helmet, body, gloves, shoes, melee; // items of these types change them
    std::vector<Ref<SpriteRenderer>> weaponOnBack; // its parts look like those of `melee`, in the same order
    std::vector<Ref<ChooseColor>> skin, hair;
    Ref<SceneObject> customHead;
    FIELDS(helmet, body, gloves, shoes, melee, weaponOnBack, skin, hair, customHead)
};

// How a hero looks: as its player chose, in the clothes it has found. The figures are in content/hero. The first hero's
// choices are stored in the profile.
class HeroLooks : public HeroOnline {
public:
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

    // The choices. Changes show after ApplyCustomization.
    ProfileLooks::CustomizableList playerCustomizables;
    ProfileLooks::CustomColorList playerCustomColors;
    int chosenGender = 0, remoteChosenGender = 0; // 0 male, 1 female
    float headScale = 1;
    bool customBody = false, isCustomHeadActive = false;
    int yourOwnIdx = -1;                   // -1: no player-made head
    Asset<Sprite> yourOwnHead;             // the player-made head, while one is worn
    std::vector<std::string> headByteData; // the PNG files of that head, in the order of WorkshopPanel::HEAD_NAMES
    Color customHeadSkinColor;
    // What the other device says about the figure beside the numbers of the choices.
    struct RemoteLook {
        Asset<Sprite> head; // none: a head that the game has
        std::optional<Color> skin;
        float headScale = 1;
    } remoteLook;
    ProfileLooks::PlayerCustomizable& GetPlayerCustomizable(ProfileLooks::PlayerCustomizableType customizableType) {
        return playerCustomizables.at(Index(customizableType));
    }
    ProfileLooks::PlayerCustomColors& GetPlayerCustomColor(ProfileLooks::PlayerColorType colorType) {
        return playerCustomColors.at(Index(colorType));
    }
    void StoreCustomiaztionInPlayer(const ProfileLooks::CustomizableList& customizables,
                                    const ProfileLooks::CustomColorList& colors);
    int ChoiceOf(ProfileLooks::PlayerCustomizableType look);
    void SetYourOwnHead(const Asset<Sprite>& head, int id); // puts on a head that the player drew
    bool WearsDrawnHead() const { return yourOwnIdx != -1; }
    int GetMPAdjustedChosenGender() const; // 0 male, 1 female
    void ApplyCustomization();
    void ScaleHead();
    void SwapAllGraphicsSprite(int bodyCustommizationValue);

    // Clothes.
    std::vector<SpritesToSwapByType> spritesToSwapByTypeList; // what items of each type change
    std::vector<Ref<SpriteRenderer>> GetSpritesToSwapByName(std::string_view name, ItemType itemType) const;
    void SetItemsToDefaults(); // as without any items
    void OverridePlayerDefaultBodyLookWithCoopColored();
    void SetNeckleceActive(bool enabled);

    // Parts of the shown figure.
    Ref<SceneObject> arm1UpperBodyGroup, doubleHandWeaponUpperBodyGroup, doubleWeaponUpperBodyGroup;
    std::vector<Ref<SceneObject>> meleeWeaponsOnBack;
    Ref<HeadRotation> headRotation;
    Ref<SceneObject> bloodOnFace;
    void ReplaceSpritesDefault(); // fits the materials to the quality of light
    int lightingValueSet = 0;     // the quality that they were made for; 0 makes them anew

    // Puppets are copies of the figure for screens. They stand far outside every room.
    Ref<SceneObject> CreatePuppet();
    Routine MotionlessPuppet(Ref<SceneObject> puppet, bool facingLeft, float xyScale = 1);
    void PuppetDecapitation(const Ref<SceneObject>& puppet) const;          // leaves only the head
    static void ResetGivenTranform(const Ref<SceneObject>& givenTransform); // scale 1, no rotation

    FIELDS(bloodOnFace, light2D, defaultBodyLookList)

    void LateUpdate() override;

protected:
    std::vector<ToSwapSprite> playerDefaultsItems; // the sprites of the parts that items change, without items
    std::vector<Ref<SceneObject>> torvexSparks;
    Ref<Light2D> light2D;
    Ref<SceneObject> playerShadow;

    void ShowChosenFigure();
    void TakeFigures();
    void CreateCustomizationValuesList();
    void GetDefaultPlayerItems(); // fills playerDefaultsItems, if it is empty
    void RaycastShadow();

private:
    void TakeFigure(const HeroFigure& figure);
    void ListPartsForItems(const HeroFigure& figure, bool isMale);
    void ReadChosenGender();
    void FindPartsOfFigure(const SceneObject& figure);
    void FindArms(const SceneObject& figure);
    void DressUsualHead(const SceneObject& figure);
    void FindSparksOfShield();
    void PutOnLayers();
    void PutOnHead(int choice);
    Ref<SceneObject> PrepareSpecialHead(int choice);
    Ref<SceneObject> SpecialHead() const;
    static void DressSpecialHead(const SceneObject& head, int choice);
    Asset<Sprite> DrawnHead() const;
    void ChangeBody(int choice);
    void PutBodyOnFigures(int choice);
    void ChooseSkinForBody();
    void TakeBackChosenSkin();
    void SetSkin(int color);
    void EndDashDust();
    void TellHeroesApart();
    void NoteLookWithoutItems();
    void ShowWhatItemsHid();
    void ShowDefaultPictures();
    size_t ChooseBodyColors() const;
    void MakeUsualBody(InventoryItem& body);
    void NoteBodyAsDefault();
    void PutOnVestAgain();
    void ApplyColorCustomization(const GameData& gameData);
    Color ChosenColor(const GameData& profile, ProfileLooks::PlayerColorType type);
    Color ColorOfSkin(const GameData& profile);
    void PaintFigure(const GameData& profile);
    void PaintSkin(Color skin);
    float LeanOfRun() const;
    void LeanIntoRun();
    void PutShadowOn(Vec2 ground);
    void PutFeetOnGround();
    float GapBelowBox() const;
    void PrepareForPuppet();
    void HideTracesOfFight();
    void PrepareGunsInHand();
    void LetStandWithGun(const SceneObject& puppet) const;

    std::vector<Ref<InventoryItem>> defaultBodyLookList; // for solo play, player 1 and player 2
    std::vector<Ref<ChooseColor>> skinColoredObjects, skinColoredObjectsMale, hairColoredObjects,
        hairColoredObjectsMale;
    std::vector<Ref<SceneObject>> customHeadGraphicTransforms; // male, female
    float sunk = 0;                                            // how far the figure is below the box
};
