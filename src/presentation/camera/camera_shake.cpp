#include "presentation/camera/camera_shake.h"

#include "core/settings/game_options.h"
#include "engine/random.h"
#include "engine/time.h"

// Starts a shake, unless a stronger one still runs.
void CameraShake::DoShake(float intensity, float decayTime) {
    const bool isStrongerOneRunning = intensity <= currentShakeIntensity;
    if (isStrongerOneRunning) return;
    const bool isFirstOfAll = ShakeIntensity <= 0;
    if (isFirstOfAll) OriginalPos = Object().LocalPosition(); // nothing has shaken it from its place yet
    Shaking = true;
    ShakeDecayTime = decayTime;
    timeSinceShakeApplied = 0;
    ShakeIntensity = intensity;
    currentShakeIntensity = intensity; // at once, so that of two in one frame the stronger one wins
}

// Takes back the last frame's shake, unless something else has placed the object since.
void CameraShake::Settle() {
    const bool isWhereShakePutIt = shaken_ && Object().LocalPosition() == *shaken_;
    if (isWhereShakePutIt) Object().SetLocalPosition(OriginalPos);
    shaken_.reset();
}

// Shakes until the time for it is over.
void CameraShake::LateUpdate() {
    Settle();
    const bool isOver = timeSinceShakeApplied >= ShakeDecayTime;
    if (isOver) {
        Shaking = false;
        currentShakeIntensity = 0;
        return;
    }
    if (!Time::IsPaused()) Shake();
    timeSinceShakeApplied += Time::UnscaledDelta();
}

// Shakes the object around its place, less and less. `Settle` has just put it back there.
void CameraShake::Shake() {
    const Vec3 now = Object().LocalPosition();
    const bool followsHeroes = !returnToInitialPosition; // as a camera does, so its place is a new one each time
    if (followsHeroes) OriginalPos = now;
    currentShakeIntensity = ShakeIntensity * (1 - timeSinceShakeApplied / ShakeDecayTime);
    const float strength = currentShakeIntensity * GameOptions::FindInstance()->cameraShakeModifier;
    shaken_ = Vec3(Vec2(OriginalPos) + RandomInCircle(strength), now.z);
    Object().SetLocalPosition(*shaken_);
}
COMPONENT(CameraShake, Order{-1}) // before a mouse's crosshair is placed
