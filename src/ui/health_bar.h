#pragma once
#include "engine/objects/component.h"

class CanvasGroup;
class Image;

// Shows a health and fades when nothing changes.
class HealthBar : public Component {
public:
    Ref<Image> bar;
    Ref<CanvasGroup> canvasGroup; // what fades; without it the bar always shows
    FIELDS(bar, canvasGroup)

    void UpdateHealth(int health, int healthMax);

    void Update() override;

private:
    float shown_ = 0; // seconds since it changed
};
