#pragma once
#include "engine/objects/component.h"

class RawImage;

// The screen on which a hero's looks are chosen.
class CustomizeHeroUI : public Component {
public:
    static inline int initialSkinColorsCount = 0; // without those that player-made heads bring along
    int yourOwnHeadsCount = 0;                    // player-made heads that can be chosen
    int actualySelectedHead = 0, actualySelectedBody = 0;
    bool actualySelectedGender = false; // female
    Ref<RawImage> playerRender;         // the picture of the hero

    void CustomHeadBtnOnClickChangeHead(int, int, bool, const Ref<RawImage>&, bool) {}
    void DisableYourOwnHeads() { yourOwnHeadsCount = 0; }
};
