#pragma once
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class RawImage;

// The button for a head that the player made.
class YourOwnHeadBtn : public Component {
public:
    int id = 0;
    std::vector<Asset<Sprite>> headSprites;
};

// The screen on which a hero's looks are chosen.
// TODO: the screen; only the fields and empty functions that others use exist.
class CustomizeHeroUI : public Component {
public:
    static inline int initialSkinColorsCount = 0; // without those that player-made heads bring along
    int yourOwnHeadsCount = 0;                    // player-made heads that can be chosen
    std::vector<Ref<YourOwnHeadBtn>> yourOwnHeadButtons;
    int actualActivePlayerIndex = 0; // whose looks are being chosen
    int actualySelectedHead = 0, actualySelectedBody = 0;
    bool actualySelectedGender = false; // female
    Ref<RawImage> playerRender;         // the picture of the hero

    static void SetPlayerHeadScale(int playerIndex, float value);
    void CustomHeadBtnOnClickChangeHead(int, int, bool, const Ref<RawImage>&, bool) {}
    void OnYourOwnHeadBntClick(const Ref<YourOwnHeadBtn>&, bool) {}
    void DisableYourOwnHeads() { yourOwnHeadsCount = 0; }
};
