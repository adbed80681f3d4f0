#pragma once
#include "engine/objects/component.h"

// Shakes its object, a camera or a part of the HUD, after everything else has placed it.
class CameraShake : public Component {
public:
    static constexpr float kUsualTime = 0.32f; // seconds

    bool Shaking = false;
    float ShakeDecayTime = 0, timeSinceShakeApplied = 0; // seconds, pause or not
    float ShakeIntensity = 0, currentShakeIntensity = 0; // units: at the start, and in the last frame
    Vec3 OriginalPos;                                    // around which it shakes
    bool returnToInitialPosition = false;                // for objects that are not repositioned every frame
    FIELDS(returnToInitialPosition)

    void DoShake(float intensity, float decayTime = kUsualTime); // does nothing while a stronger one runs
    void Settle(); // puts the object back to where it was before the last frame's shake

    void LateUpdate() override;

private:
    void Shake();

    std::optional<Vec3> shaken_; // where the last frame's shake has put it
};
