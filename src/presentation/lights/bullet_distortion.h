#pragma once
#include "engine/objects/component.h"

class ParticleSystem;
class SpriteRenderer;

// Hot air behind a projectile: a streak from the pool that grows as it flies, and fades where it has ended.
class BulletDistortion : public Component {
public:
    Ref<SpriteRenderer> spriteRenderer, lightSpriteRenderer; // the streak, one unit long; the light at its head
    Ref<ParticleSystem> particleSystem;
    float fadeTime = 0.3f; // seconds
    float maxLength = 12;
    FIELDS(spriteRenderer, lightSpriteRenderer, particleSystem, fadeTime, maxLength)

    void Launch(const Ref<SceneObject>& followed); // set the light's colour before calling this

    void Created() override;
    void LateUpdate() override;

private:
    void LightUp();
    void Follow();
    void KeepSizeOfLight() const;
    void Fade();

    Ref<SceneObject> followedObject;
    Vec3 initialPosition;
    Color initialColor, initialLightColor;
    float timeSinceObjectStopped = 0;
};
