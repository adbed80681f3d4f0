#include "presentation/camera/camera_shake.h"

#include "core/settings/game_options.h"
#include "engine/random.h"
#include "engine/time.h"

void CameraShake::DoShake(float intensity, float decayTime) {
    if (ShakeIntensity <= 0) OriginalPos = Object().LocalPosition();
    if (intensity > currentShakeIntensity) {
        // The shake counts from now on, so that of two in one frame the stronger one wins.
        ShakeIntensity = currentShakeIntensity = intensity;
        ShakeDecayTime = decayTime;
        timeSinceShakeApplied = 0;
    }
    Shaking = true;
}

void CameraShake::Settle() {
    if (Object().LocalPosition() == std::exchange(shaken_, {})) Object().SetLocalPosition(OriginalPos);
}

void CameraShake::LateUpdate() {
    Settle();
    if (timeSinceShakeApplied >= ShakeDecayTime) {
        if (std::exchange(Shaking, false)) currentShakeIntensity = 0;
        return;
    }
    if (!Time::IsPaused()) {
        const Vec3 now = Object().LocalPosition();
        if (!returnToInitialPosition) OriginalPos = now;
        currentShakeIntensity = ShakeIntensity * (1 - timeSinceShakeApplied / ShakeDecayTime);
        const float strength = currentShakeIntensity * GameOptions::FindInstance()->cameraShakeModifier;
        shaken_ = Vec3(Vec2(OriginalPos) + RandomInCircle(strength), now.z);
        Object().SetLocalPosition(*shaken_);
    }
    timeSinceShakeApplied += Time::UnscaledDelta();
}
COMPONENT(CameraShake, Order{-1}) // before a mouse's crosshair is placed
