#include "npcs/packages/package_proxy.h"

#include "common/prefab_reference.h"
#include "npcs/packages/package.h"

// Puts an ordinary box in the place of this object, which is gone then.
Ref<Package> PackageProxy::ReplaceWithPackage() {
    const Ref<SceneObject> original = PrefabReference::GetInstance()->package;
    const Ref<SceneObject> package = Instantiate(original, Vec3(Position(), 0), Rotation(0), Object().Parent());
    DestroyNow(Object());
    return package->GetComponent<Package>();
}
COMPONENT(PackageProxy)
