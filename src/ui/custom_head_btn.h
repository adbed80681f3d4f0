#pragma once
#include "engine/objects/component.h"

// Offers one head. It may have to be earned first: by beating a main boss of a world, by a combo, or by completing the
// game in a mode.
class CustomHeadBtn : public Component {
public:
    int headNumber = 0;
    int requiredComic = -1, requiredCombo = 0, requiredGameMode = -1;
    FIELDS(headNumber, requiredComic, requiredCombo, requiredGameMode)
};
