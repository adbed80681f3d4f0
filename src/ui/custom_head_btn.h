#pragma once
#include "engine/objects/component.h"

// The button for one head. The head may have to be unlocked first: by beating a main boss, by a combo, or by completing
// the game in a mode.
// TODO: locking and choosing the head.
class CustomHeadBtn : public Component {
public:
    int headNumber = 0;
    int requiredComic = -1, requiredCombo = 0, requiredGameMode = -1;
    FIELDS(headNumber, requiredComic, requiredCombo, requiredGameMode)
    bool isUnlocked = false;
};
