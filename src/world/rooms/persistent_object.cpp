#include "world/persistent_object.h"

#include "combat/damageable_object_base.h"

// Collects what the object's components want their room to keep.
PersistentObject::Status PersistentObject::GetStatus() const {
    Status status{SceneUniqueObjectID, isDestroyed};
    Object().VisitComponents<IPersistentStatus>([&](IPersistentStatus& part) { part.GetStatus(status); });
    return status;
}

// What was destroyed before is destroyed again. All else goes on as it was.
void PersistentObject::ApplyStatus(Status status) {
    if (!status.isDestroyed) {
        for (const Ref<IPersistentStatus>& part : GetComponents<IPersistentStatus>()) part->ApplyStatus(status);
        return;
    }
    const Ref<DamageableObjectBase> victim = GetComponent<DamageableObjectBase>();
    if (victim && victim->objectDestroyedOnDestruction) Destroy(victim->objectDestroyedOnDestruction);
    Destroy(Object());
}
COMPONENT(PersistentObject)
