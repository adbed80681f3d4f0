#pragma once
#include "engine/objects/component.h"

// Where one hero aims.
class Crosshair : public Component {
public:
    CLASS_ENUM(CrosshairType, Crosshair_01, Crosshair_02, Crosshair_03)

    CrosshairType crosshairType = CrosshairType::Crosshair_01;
    Color crosshairColor;
    FIELDS(crosshairType, crosshairColor)

    void OnValidate2() {} // shows the type and colour that were set
};
