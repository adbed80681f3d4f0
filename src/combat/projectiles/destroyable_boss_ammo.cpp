#include "combat/projectiles/destroyable_boss_ammo.h"

bool DestroyableBossAmmo::IsOn(const SceneObject& object) {
    const Ref<DestroyableBossAmmo> mark = object.GetComponent<DestroyableBossAmmo>();
    return mark && mark->IsEnabled();
}

// Says whether the object dies with a boss. What is used again keeps its mark, and that is then switched off.
void DestroyableBossAmmo::Mark(SceneObject& object, bool isBosses) {
    if (const Ref<DestroyableBossAmmo> mark = object.GetComponent<DestroyableBossAmmo>())
        mark->SetEnabled(isBosses);
    else if (isBosses)
        object.AddComponent<DestroyableBossAmmo>();
}
COMPONENT(DestroyableBossAmmo)
