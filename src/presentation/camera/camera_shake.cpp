#include "presentation/camera/camera_shake.h"

#include "core/settings/game_options.h"
#include "engine/random.h"
#include "engine/time.h"

void CameraShake::DoShake(float intensity, float decayTime) {
    if (!returnToInitialPosition || ShakeIntensity <= 0) OriginalPos = Object().LocalPosition();
    if (intensity > currentShakeIntensity) {
        // Counts from now on, so that of two in one frame the stronger one wins.
        ShakeIntensity = currentShakeIntensity = intensity;
        ShakeDecayTime = decayTime;
        timeSinceShakeApplied = 0;
    }
    Shaking = true;
}

void CameraShake::LateUpdate() {
    if (timeSinceShakeApplied >= ShakeDecayTime) {
        if (!std::exchange(Shaking, false)) return;
        currentShakeIntensity = 0;
        if (returnToInitialPosition) Object().SetLocalPosition(OriginalPos); // a pause may have held it far off
        return;
    }
    if (Time::Delta() != 0) {
        const Vec3 now = Object().LocalPosition();
        if (!returnToInitialPosition) OriginalPos = now;
        currentShakeIntensity = ShakeIntensity * (1 - timeSinceShakeApplied / ShakeDecayTime);
        const float strength = currentShakeIntensity * GameOptions::FindInstance()->cameraShakeModifier;
        Object().SetLocalPosition({Vec2(OriginalPos) + RandomInCircle(strength), now.z});
    }
    timeSinceShakeApplied += Time::UnscaledDelta();
}
COMPONENT(CameraShake)
