#pragma once
#include "engine/data/fields.h"

class PlatformerCharacter2D;

// The looks and the starting gear that the first hero's player has chosen.
struct ProfileLooks {
    CLASS_ENUM(PlayerCustomizableType, Hair, Beard, Warpaint, HeadAdd, Gender, Weapon, Grenade, SuperPower, Head, Melee,
               Body, NumElements)
    CLASS_ENUM(PlayerColorType, Skin, Hair, Warpaint, Lipstick, Makeup, SavedSkin, NumElements)

    // One chosen look or colour. `remoteValue` is the other device's choice.
    struct Choice {
        std::string name;
        int value = 0, numElements = 0;
        int remoteValue = 0;
        FIELDS(name, value, numElements)

        static bool IsOwn(int playerIndex); // that hero wears what was chosen on this device
        int GetMPAdjustedValue(int playerIndex) const { return IsOwn(playerIndex) ? value : remoteValue; }
    };
    using PlayerCustomizable = Choice;
    using PlayerCustomColors = Choice;
    using CustomizableList = std::array<PlayerCustomizable, Index(PlayerCustomizableType::NumElements)>;
    using CustomColorList = std::array<PlayerCustomColors, Index(PlayerColorType::NumElements)>;

    struct ColorList {
        std::vector<Color> colors;
        FIELDS(colors)
    };

    CustomizableList playerCustomizables;
    CustomColorList playerCustomColors;
    std::vector<ColorList> colorsLists; // by PlayerColorType
    int standardHeadCount = 0;          // heads beyond these are made by players
    bool localHeadEverLoaded = false, hasYourOwnHeads = false;

    // Also answers for the body: it has the number of its head, but may be worn with another one.
    static bool CheckChosenHeadAvailability(const Ref<PlatformerCharacter2D>& player, PlayerCustomizableType part);
    void TakeOffWhatIsNotEarned(); // from both heroes
    void FillYourOwnHeads();
};
