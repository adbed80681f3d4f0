#pragma once
#include "engine/objects/component.h"

// The button for a preset, which is a head with its body, or in the gallery for the head alone. It may have to be
// unlocked first: by beating a main boss, by a combo, or by completing the game in a mode.
class CustomHeadBtn : public Component {
public:
    Ref<SceneObject> selected2, lockedIcon; // the mark of the chosen one, and the padlock
    int headNumber = 0;
    int requiredComic = -1, requiredCombo = 0, requiredGameMode = -1; // the first that is set counts
    bool isFemale = false;
    FIELDS(selected2, lockedIcon, headNumber, requiredComic, requiredCombo, requiredGameMode, isFemale)
    OPERATIONS(OnClickChangeHead, OnClickPreviewChangeHead)

    bool isUnlocked = false; // as of the last CheckIfUnlocked

    bool IsEarned() const;
    void CheckIfUnlocked();
    std::string UnlockCondition() const; // in the player's language

    void OnClickChangeHead();
    void OnClickPreviewChangeHead();

    void Enabled() override { CheckIfUnlocked(); }
};
