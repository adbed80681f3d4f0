#pragma once
#include "engine/objects/component.h"

// The sticks and buttons on a touch screen.
class AndroidInput : public Component {
public:
    // Those that the player may move. The names are in save files.
    CLASS_ENUM(MovableButton, Map, Grenade, SuperPower, Melee, Use, Jump, SwapWeapon, Menu, NumButtons)
    template <class T> using ByButton = std::array<T, Index(MovableButton::NumButtons)>;

    bool editMode = false; // the player is moving them about
    ByButton<Ref<SceneObject>> movableButtons;
    ByButton<Vec2> defaultPositions, customPositions; // in pixels: at first, and where the player wants them
    FIELDS(movableButtons)
};
