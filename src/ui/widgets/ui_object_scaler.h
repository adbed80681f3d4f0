#pragma once
#include "engine/objects/component.h"

// Scales a UI element by the player's setting, from its original size and place up to the largest that its layout
// allows.
class UIObjectScaler : public Component {
public:
    Vec3 originalScale, originalPosition, actualScale;
    Vec3 maxScale{1, 1, 1};
    float maxXOffset = 0, maxYOffset = 0;
    int sliderSteps = 10;
    int actualScalingValue = 0;
    bool negativeScale = false; // the element is mirrored
    FIELDS(maxScale, maxXOffset, maxYOffset, sliderSteps, negativeScale)

    void Awake(); // notes how the element was laid out; only the first call counts
    void SetScale();

    void Created() override { Awake(); }
    void Start() override;
    void Enabled() override { SetScale(); }
    void Update() override;

private:
    void NotePlaceBeforeFirstUse();

    bool awaken = false, firstUsePositionSave = false;
};
