#pragma once
#include "engine/objects/component.h"

class Animator;
class SoundEventEmitter;

inline void SetShown(const Ref<SceneObject>& optionalPart, bool isShown) {
    if (optionalPart) optionalPart->SetActive(isShown);
}

// Removes an object. A pooled one is only deactivated, which returns it to the pool.
inline void SwitchOffOrDestroy(SceneObject& object, bool isPooled) {
    if (isPooled)
        object.SetActive(false);
    else
        Destroy(object);
}

// Components that remove their own object. Those that only content uses are in the .cpp.

// Removes its object after a time. Used for debris, gibs and effects.
class ObjectTimeDestroy : public Component {
public:
    float lifeTime = 1; // seconds
    bool withFade = false;
    float fadeTime = 0.3f; // seconds of fading before the end
    bool randomLife = false;
    float randomLifeTime = 1;    // the largest random deviation from `lifeTime`
    bool onDestoyCustom = false; // calls the object's IOnDestroy components at the end
    float life = 0;              // seconds left
    bool disableInstead = false; // for pooled objects; each use restarts the timer
    FIELDS(lifeTime, withFade, fadeTime, randomLife, randomLifeTime, onDestoyCustom, life, disableInstead)

    void Enabled() override;
    void Start() override;
    void Update() override;

private:
    void Renew();
    void RestartParticles();
    void End();
    void Fade();

    Color startColorOfSpriteRender;
    bool hasStarted = false, afterFirstUpdate = false;
};

// Removes its object when an animation has played through.
class DestroyOnAnimationEnd : public Component {
public:
    Ref<Animator> targetAnimator;
    bool currentAnimation = true; // false: waits for `lastAnimationStateName`
    std::string lastAnimationStateName;
    bool disableInstead = false;
    FIELDS(targetAnimator, currentAnimation, lastAnimationStateName, disableInstead)

    void Update() override;
};

// Deactivates its object when the sound is over, which frees the emitter for the next sound.
class DestroyAfterEventSoundPlayed : public Component {
public:
    Ref<SoundEventEmitter> eventEmitter;
    FIELDS(eventEmitter)

    void Update() override;
};
