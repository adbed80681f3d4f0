#pragma once
#include "common/object_pool.h"
#include "engine/scenes/scene.h"

// The instances of a template that are out of the pool just now.
inline std::vector<Ref<SceneObject>> Pooled(std::string_view templateName) {
    ObjectPool& pool = *ObjectPool::Get();
    auto instances = pool.GetObjectsListFromPool(pool.CreatePrefabsPoolIfNeeded(Templates::Find(templateName), 0));
    std::erase_if(instances, [](const Ref<SceneObject>& one) { return !one || !one->IsActive(); });
    return instances;
}

inline void ClearAway(std::string_view templateName) {
    for (const Ref<SceneObject>& instance : Pooled(templateName)) instance->SetActive(false);
}
