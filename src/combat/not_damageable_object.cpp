/*
 * Answers a hit with sound, colour and animation, and changes no health. Hit starts Flash, which
 * tints the sprites through SetColor and turns them white after a pause. Destroyed leaves
 * particles behind and tells the object's IOnDestroy listeners.
 */
#include "combat/not_damageable_object.h"

#include "combat/combo_system.h"
#include "common/types/damage_callbacks.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/scenes/scene.h"
#include "presentation/sound/sound_trigger.h"

// Armour shows that it was hit, and that nothing came of it.
void NotDamageableObject::Hit(const Ref<PlatformerCharacter2D>&) {
    if (isDead) return;
    if (soundTriggerImpact) soundTriggerImpact->Play(Object());
    if (refreshComboOnHit) ComboSystem::RefreshCombos();
    if (Object().IsActive()) StartLastingRoutine(Flash());
    if (anim) {
        // Set before the trigger, so that the animator already knows which reaction to play.
        anim->SetInt("HitType", Random(1, 3)); // one of two
        anim->SetTrigger("Hit");
    }
}

Routine NotDamageableObject::Flash() {
    constexpr Color kStruck{1, 0.5f, 0.5f, 1};
    constexpr float kFlashTime = 0.05f; // seconds
    SetColor(kStruck);
    co_await Seconds(kFlashTime);
    // Plain white, whatever tint the sprites had before the hit.
    SetColor({1, 1, 1, 1});
}

void NotDamageableObject::SetColor(Color actualColor) {
    for (const Ref<SpriteRenderer>& picture : spriteRenderersInChildren)
        if (picture) picture->materialColor = actualColor;
}

void NotDamageableObject::Destroyed() {
    // While the scene is being left nothing is spawned, but the listeners are still told.
    if (onDestroyParticleSystem && !Object().GetScene().isLeaving) Instantiate(onDestroyParticleSystem, Position());
    Object().VisitComponents<IOnDestroy>([](IOnDestroy& listener) { listener.OnDestroyCustom(); });
}
COMPONENT(NotDamageableObject)
