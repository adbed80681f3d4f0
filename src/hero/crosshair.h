#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// Where one hero aims.
class Crosshair : public Component {
public:
    CLASS_ENUM(CrosshairType, Crosshair_01, Crosshair_02, Crosshair_03)

    CrosshairType crosshairType = CrosshairType::Crosshair_01;
    Color crosshairColor;
    Ref<PlatformerCharacter2D> player; // whose it is
    Vec2 rawAimInput;                  // the aiming stick in this frame
    FIELDS(crosshairType, crosshairColor, player)

    bool UsesPad() const;
    void OnValidate2() {} // shows the type and colour that were set
};
