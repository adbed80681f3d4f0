#pragma once
#include "engine/objects/component.h"

class Image;

// Shows a health and fades when nothing changes.
class HealthBar : public Component {
public:
    Ref<Image> bar;
    FIELDS(bar)

    void UpdateHealth(int health, int healthMax);
};
