#include "common/parts/lifetimes.h"

#include "common/current.h"
#include "common/types/damage_callbacks.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"

// A pooled object lives anew each time it is switched on, in the colour that it had before it faded. For the first time
// Start does that.
void ObjectTimeDestroy::Enabled() {
    const bool isUsedAgain = hasStarted && disableInstead;
    if (!isUsedAgain) return;
    Renew();
    if (withFade)
        Object().VisitBelow<SpriteRenderer>([&](SpriteRenderer& sprite) { sprite.color = startColorOfSpriteRender; });
}

void ObjectTimeDestroy::Start() {
    hasStarted = true;
    Renew();
    if (!withFade) return;
    if (Ref<SpriteRenderer> sprite = GetComponentInChildren<SpriteRenderer>()) startColorOfSpriteRender = sprite->color;
}

void ObjectTimeDestroy::Renew() {
    life = randomLife ? Random(lifeTime - randomLifeTime, lifeTime + randomLifeTime) : lifeTime;
}

void ObjectTimeDestroy::RestartParticles() {
    for (const Ref<ParticleSystem>& particles : GetComponentsInChildren<ParticleSystem>(kInactiveToo)) {
        particles->Clear();
        particles->Play();
    }
}

void ObjectTimeDestroy::Update() {
    const bool isFirstUpdate = !afterFirstUpdate;
    afterFirstUpdate = true;
    if (isFirstUpdate) RestartParticles();
    life -= Time::Delta();
    if (withFade && life <= fadeTime) Fade();
    if (life <= 0) End();
}

void ObjectTimeDestroy::Fade() {
    Object().VisitBelow<SpriteRenderer>([&](SpriteRenderer& sprite) { sprite.color.a = std::max(life * 3, 0.f); });
}

void ObjectTimeDestroy::End() {
    if (onDestoyCustom)
        for (const Ref<IOnDestroy>& part : GetComponentsInChildren<IOnDestroy>()) part->OnDestroyCustom();
    SwitchOffOrDestroy(Object(), disableInstead);
}

// Removes the object after the animation with the given name or, with `currentAnimation`, after whichever comes first.
void DestroyOnAnimationEnd::Update() {
    const bool isLastAnimation = currentAnimation || targetAnimator->IsIn(lastAnimationStateName);
    const bool isStillPlaying = targetAnimator->StateTime() < 1; // 1 is the end of the animation
    if (isLastAnimation && !isStillPlaying) SwitchOffOrDestroy(Object(), disableInstead);
}

// Switches the object off when its sound is over, so that the pool can use it for the next one.
void DestroyAfterEventSoundPlayed::Update() {
    if (eventEmitter->IsPlaying()) return;
    const bool mustStayVisible = IsDevBuild() && eventEmitter->timePlaying <= 1; // a second, to see which it was
    if (!mustStayVisible) Object().SetActive(false);
}

// Ends with the sound on the same object, or when it is switched off.
class DestroyAfterSoundPlayed : public Component {
public:
    void Update() override {
        if (!GetComponent<SoundEventEmitter>()->IsPlaying()) Destroy(Object());
    }
    void Disabled() override { Destroy(Object()); }
};

// Destroys its object as soon as that is switched off, for things that can't be switched on again.
class OnDisableObjectDestroy : public Component {
public:
    void Disabled() override { Destroy(Object()); }
};

COMPONENT(ObjectTimeDestroy)
COMPONENT(DestroyOnAnimationEnd)
COMPONENT(DestroyAfterEventSoundPlayed)
COMPONENT(DestroyAfterSoundPlayed)
COMPONENT(OnDisableObjectDestroy)
