#include "combat/not_damageable_object.h"

#include "combat/combo_system.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "presentation/sound/sound_trigger.h"

void NotDamageableObject::Hit(const Ref<PlatformerCharacter2D>&) {
    if (isDead) return;
    if (soundTriggerImpact) soundTriggerImpact->Play(Object());
    if (refreshComboOnHit) ComboSystem::RefreshCombos();
    if (!anim) return;
    anim->SetInt("HitType", Random(1, 3));
    anim->SetTrigger("Hit");
}
COMPONENT(NotDamageableObject)
