#include "presentation/lights/bullet_distortion.h"

#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"

namespace {
constexpr float kPartOfTheWay = 0.7f; // so that it never reaches back into the gun
constexpr float kLightLasts = 1.65f;  // times as long as the streak
constexpr Vec2 kLightSize{3, 2};

void Dim(SpriteRenderer& picture, Color atFirst, float progress) {
    picture.color.a = atFirst.a * std::max(0.f, 1 - progress);
}
}

void BulletDistortion::Created() {
    if (!spriteRenderer) spriteRenderer = GetComponent<SpriteRenderer>();
    if (!particleSystem) particleSystem = GetComponent<ParticleSystem>();
    initialColor = spriteRenderer->color;
    if (lightSpriteRenderer) initialLightColor = lightSpriteRenderer->color;
}

// Begins anew behind a shot, with no length yet.
void BulletDistortion::Launch(const Ref<SceneObject>& followed) {
    followedObject = followed;
    timeSinceObjectStopped = 0;
    initialPosition = Position();
    Object().SetLocalScale({0, Object().LocalScale().y, 1});
    spriteRenderer->color = initialColor;
    if (lightSpriteRenderer) LightUp();
}

// The gun may have coloured the light for this shot. If not, it gets back the colour that it had before it faded.
void BulletDistortion::LightUp() {
    Color& light = lightSpriteRenderer->color;
    const bool isStillFaded = light.a <= 0;
    if (isStillFaded) light = initialLightColor;
    initialLightColor = light; // from which it fades again
}

// The streak follows its shot as long as that flies, and then fades.
void BulletDistortion::LateUpdate() {
    if (followedObject && followedObject->IsActive())
        Follow();
    else
        Fade();
}

// The streak grows behind the shot.
void BulletDistortion::Follow() {
    SetPosition(followedObject->Position());
    Object().SetWorldRotation(followedObject->WorldRotation());
    const float length = std::min(maxLength, kPartOfTheWay * (Position() - initialPosition).Length());
    Object().SetLocalScale({-length, Object().LocalScale().y, 1}); // backward from the shot
    if (lightSpriteRenderer) KeepSizeOfLight();
}

// The light hangs on the streak, and must not be stretched with it.
void BulletDistortion::KeepSizeOfLight() const {
    const Vec2 stretched = Object().LocalScale();
    const bool canDivide = std::abs(stretched.x) > 0.001f && std::abs(stretched.y) > 0.001f;
    if (canDivide)
        lightSpriteRenderer->Object().SetLocalScale({kLightSize.x / stretched.x, kLightSize.y / stretched.y, 1});
}

// Called in each frame since the shot is gone. The streak fades first, then its light, and last the particles.
void BulletDistortion::Fade() {
    followedObject = nullptr; // it may be shot again before this has faded
    if (particleSystem) particleSystem->Stop();
    timeSinceObjectStopped += Time::Delta();
    const float progress = timeSinceObjectStopped / fadeTime; // at 1 the streak is gone, and its light at kLightLasts
    Dim(*spriteRenderer, initialColor, progress);
    if (lightSpriteRenderer) Dim(*lightSpriteRenderer, initialLightColor, progress / kLightLasts);
    const bool isLightGone = progress > kLightLasts;
    const bool areParticlesLeft = particleSystem && particleSystem->Count() > 0;
    if (isLightGone && !areParticlesLeft) Object().SetActive(false);
}
COMPONENT(BulletDistortion)
