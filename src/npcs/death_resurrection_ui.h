#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// Asks whether a hero without health uses the item that can bring it back.
// TODO: the window and the player's choice.
class DeathResurrectionUI : public Component {
public:
    Ref<PlatformerCharacter2D> player;
    Ref<SceneObject> displayedItem;
    int comboValue = 0; // the health that a combo is worth; 0 for other items

    void SetDisplayedItemAndEnable(const Ref<SceneObject>& item, const Ref<PlatformerCharacter2D>& hero, int combo = 0);
};
