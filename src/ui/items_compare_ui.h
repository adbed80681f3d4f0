#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// A part of a screen that shows something of the game and can be told to look again.
class IRefreshableUI {
public:
    virtual ~IRefreshableUI() = default;
    virtual void RefreshUI() = 0;
};

// Both firearms of a hero beside the one that is offered.
class WeaponsComparePanel : public Component {
public:
    Ref<PlatformerCharacter2D> platformerCharacter2D;
    Ref<SceneObject> empty; // marks a slot without a weapon
    FIELDS(empty)
};

// What a hero has, shown beside what a window offers.
class ItemsCompareUI : public Component {
public:
    Ref<WeaponsComparePanel> weaponPanel;
    FIELDS(weaponPanel)
};
