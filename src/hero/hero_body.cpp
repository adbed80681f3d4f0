#include "hero/hero_body.h"

#include "common/object_pool.h"
#include "engine/animation/animator.h"
#include "engine/render/particle_system.h"
#include "presentation/camera/camera_shake.h"

// Sets a flag of the animators of body, upper body and second hand, which are drawn together.
void HeroBody::SetOnFigure(AnimatorName flag, bool value) {
    anim->SetBool(flag, value);
    SetOnUpperBody(flag, value);
}

void HeroBody::SetOnUpperBody(AnimatorName flag, bool value) {
    if (upperBodyAnimator) upperBodyAnimator->SetBool(flag, value);
    if (doubleWeaponRightHandAnimator) doubleWeaponRightHandAnimator->SetBool(flag, value);
}

void HeroBody::Vibrate(float intensity, float duration, float delay) const {
    if (isLocalPlayer && vibrationsManager) vibrationsManager->Vibrate(intensity, duration, delay);
}

void HeroBody::Shake(float intensity, float decayTime) const {
    if (isLocalPlayer && cameraShake) cameraShake->DoShake(intensity, decayTime);
}

// Shows a pooled copy of an effect; `poolIdx` remembers which pool has it.
Ref<SceneObject> HeroBody::ShowEffect(const Ref<ParticleSystem>& effect, Vec3 place, int& poolIdx) const {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!effect || !pool) return {};
    return pool->GetFromPoolRepositioned(Ref<SceneObject>(effect->Object()), place, Rotation(0), poolIdx);
}
COMPONENT(HeroBody)
