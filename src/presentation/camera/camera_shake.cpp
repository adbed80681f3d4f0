#include "presentation/camera/camera_shake.h"

#include "core/settings/game_options.h"
#include "engine/random.h"
#include "engine/time.h"

// Starts a shake, unless a stronger one still runs. Before its very first one the object is where it belongs.
void CameraShake::DoShake(float intensity, float decayTime) {
    const bool hasNeverShaken = ShakeIntensity <= 0;
    if (hasNeverShaken) OriginalPos = Object().LocalPosition();
    const bool isStrongerOneRunning = intensity <= currentShakeIntensity;
    if (isStrongerOneRunning) return;
    Shaking = true;
    ShakeIntensity = intensity;
    currentShakeIntensity = intensity; // counts from now on, so that of two in one frame the stronger one wins
    ShakeDecayTime = decayTime;
    timeSinceShakeApplied = 0;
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

// Puts the object somewhere around its place: the longer the shake lasts, the nearer. A camera is moved in every frame,
// and its place is where that has put it. What nobody else moves has kept its place from before the first shake.
void CameraShake::Shake() {
    const Vec3 now = Object().LocalPosition(); // `Settle` has taken back the last frame's shake
    const bool isMovedByOthers = !returnToInitialPosition;
    if (isMovedByOthers) OriginalPos = now;
    currentShakeIntensity = ShakeIntensity * (1 - timeSinceShakeApplied / ShakeDecayTime);
    const float strength = currentShakeIntensity * GameOptions::FindInstance()->cameraShakeModifier;
    shaken_ = Vec3(Vec2(OriginalPos) + RandomInCircle(strength), now.z);
    Object().SetLocalPosition(*shaken_);
}
COMPONENT(CameraShake, Order{-1}) // before a mouse's crosshair is placed
