#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// A part of a screen that can be told to read its data again.
class IRefreshableUI {
public:
    virtual ~IRefreshableUI() = default;
    virtual void RefreshUI() = 0;
};

// Shows both guns of a hero beside an offered one.
// TODO: showing and comparing the guns.
class WeaponsComparePanel : public Component {
public:
    Ref<PlatformerCharacter2D> platformerCharacter2D;
    Ref<SceneObject> empty; // marks a slot without a weapon
    FIELDS(empty)
};

// Shows a hero's items beside those that a window offers.
// TODO: showing and comparing the items.
class ItemsCompareUI : public Component {
public:
    Ref<WeaponsComparePanel> weaponPanel;
    FIELDS(weaponPanel)
};
