#pragma once
#include "engine/objects/component.h"

class Animator;
class SoundEventEmitter;

inline void SetShown(const Ref<SceneObject>& optionalPart, bool isShown) {
    if (optionalPart) optionalPart->SetActive(isShown);
}

// The end of something that may be from the pool: there it is free again as soon as it is switched off.
inline void SwitchOffOrDestroy(SceneObject& object, bool isPooled) {
    if (isPooled)
        object.SetActive(false);
    else
        Destroy(object);
}

// Things that go away by themselves. Others of their kind stand in the .cpp, because only content names them.

// After a time: debris, gibs and effects.
class ObjectTimeDestroy : public Component {
public:
    float lifeTime = 1; // seconds
    bool withFade = false;
    float fadeTime = 0.3f; // before the end
    bool randomLife = false;
    float randomLifeTime = 1;    // so much shorter or longer than lifeTime
    bool onDestoyCustom = false; // tells the components at the end
    float life = 0;              // seconds left
    bool disableInstead = false; // for pooled ones: every use has a life of its own
    FIELDS(lifeTime, withFade, fadeTime, randomLife, randomLifeTime, onDestoyCustom, life, disableInstead)

    void Enabled() override;
    void Start() override;
    void Update() override;

private:
    void Renew();
    void End();
    void Fade();

    Color startColorOfSpriteRender;
    bool hasStarted = false, afterFirstUpdate = false;
};

// When an animation has played through.
class DestroyOnAnimationEnd : public Component {
public:
    Ref<Animator> targetAnimator;
    bool currentAnimation = true; // any one; else only the state that is named
    std::string lastAnimationStateName;
    bool disableInstead = false;
    FIELDS(targetAnimator, currentAnimation, lastAnimationStateName, disableInstead)

    void Update() override;
};

// Switched off when its sound is over, and so free for the next one.
class DestroyAfterEventSoundPlayed : public Component {
public:
    Ref<SoundEventEmitter> eventEmitter;
    FIELDS(eventEmitter)

    void Update() override;
};
