#include "common/object_pool.h"

#include "common/search.h"
#include "core/start/common_elements_loader.h"
#include "engine/log.h"
#include "engine/objects/event.h"
#include "engine/render/particle_system.h"
#include "hazards/collectible.h"
#include "presentation/particle_system_auto_destroy.h"

namespace {
constexpr int kDestroyedInAFrame = 100; // takes less than a millisecond

// Returns the next free instance after the one handed out last. One that was destroyed from outside ends the search: it
// makes room for a new one.
Ref<SceneObject> TakeFree(ObjectPool::PoolObject& pool) {
    int count = int(pool.objects.size());
    if (pool.lastIdx >= count) pool.lastIdx = 0;
    for (int i = 0; i < count; ++i) {
        if (++pool.lastIdx == count) pool.lastIdx = 0;
        SceneObject* instance = pool.objects[size_t(pool.lastIdx)].Get();
        if (instance && instance->IsActiveSelf()) continue;
        if (instance && !instance->IsDoomed()) return *instance;
        pool.objects.erase(pool.objects.begin() + pool.lastIdx);
        pool.lastIdx = 0;
        return {};
    }
    return {};
}

void Restart(ParticleSystem& particles) {
    particles.Play();
    if (Ref<ParticleSystemAutoDestroy> end = particles.GetComponent<ParticleSystemAutoDestroy>()) {
        end->disableInstead = true;
        end->actualLifeTime = 0;
    }
}
}

Ref<ObjectPool> ObjectPool::Get() {
    if (s_instance || !CommonElementsLoader::wasPersistentElementsLoadingFinished) return s_instance;
    for (const Ref<ObjectPool>& pool : FindAll<ObjectPool>())
        if (pool->IsEnabled()) return s_instance = pool;
    return nullptr;
}

void ObjectPool::Created() {
    s_instance = *this;
    KeepAcrossScenes(Object());
    particlesTemp.reserve(100);
    workshop = SceneObject::Make("Workshop", Object());
    workshop->SetActive(false);
}

void ObjectPool::Destroyed() {
    if (s_instance == this) s_instance = nullptr;
}

int ObjectPool::GetObjectsListIdx(const Ref<SceneObject>& prefab) const {
    Ref<PrefabInfo> info = prefab->GetComponent<PrefabInfo>();
    if (info && info->projectUniquePrefabID >= 0) return info->projectUniquePrefabID;
    if (FirstTime("pool " + prefab->name)) LogError("Prefab ", prefab->name, " has no PrefabInfo");
    return -1;
}

// Makes the instance where nothing is active, so that its first use begins like any other: at its place.
Ref<SceneObject> ObjectPool::MakeInstance(PoolObject& pool, const Ref<SceneObject>& prefab) {
    Ref<SceneObject> instance = Instantiate(prefab, workshop);
    instance->SetActive(false);
    instance->SetParent(pool.container, false);
    return pool.objects.emplace_back(instance);
}

int ObjectPool::CreatePrefabsPoolIfNeeded(const Ref<SceneObject>& prefab, int prefabsCount, bool disableOnExit,
                                          bool enableBackOnLevelEnter) {
    int slot = prefab ? GetObjectsListIdx(prefab) : -1;
    if (slot < 0) return slot;
    std::unique_ptr<PoolObject>& pool = defaultPoolGroup[slot];
    if (!pool) {
        pool = std::make_unique<PoolObject>();
        pool->container = SceneObject::Make(prefab->name + "_Container", Object());
        pool->disableOnLevelExit = disableOnExit;
        pool->enableBack = enableBackOnLevelEnter;
    }
    if (!pool->prefab) pool->prefab = prefab;
    while (int(pool->objects.size()) < prefabsCount) MakeInstance(*pool, prefab);
    return slot;
}

Ref<SceneObject> ObjectPool::getFromPool(const Ref<SceneObject>& prefab, int& startIndex, bool createNew) {
    startIndex = GetObjectsListIdx(prefab);
    if (startIndex < 0) return {};
    const std::unique_ptr<PoolObject>& known = defaultPoolGroup[startIndex];
    if (!known || !known->prefab) CreatePrefabsPoolIfNeeded(prefab, 1); // it may have been cleaned up since
    PoolObject& pool = *defaultPoolGroup[startIndex];
    Ref<SceneObject> free = TakeFree(pool);
    return free || !createNew ? free : MakeInstance(pool, prefab);
}

Ref<SceneObject> ObjectPool::GetFromPoolRepositioned(const Ref<SceneObject>& prefab, Vec3 position, Rotation rotation,
                                                     int& startIndex) {
    Ref<SceneObject> instance = getFromPool(prefab, startIndex);
    if (!instance) {
        LogError("Object not found in pool group 0, prefab ", prefab->name, ", startIndex = ", startIndex);
        return {};
    }
    // The last user may have hung it on something else.
    const Ref<SceneObject>& container = defaultPoolGroup[startIndex]->container;
    if (!(instance->Parent() == container)) instance->SetParent(container, false);
    instance->SetPosition(position);
    instance->SetLocalRotation(rotation);
    if (Ref<Collectible> drop = instance->GetComponent<Collectible>()) drop->hasBeenHealthAmountSet = false;
    instance->SetActive(true);
    particlesTemp.clear();
    instance->CollectBelow(particlesTemp, false);
    for (const Ref<ParticleSystem>& particles : particlesTemp) Restart(*particles);
    return instance;
}

Ref<SceneObject> ObjectPool::GetRuntimeAddedObject(const Ref<SceneObject>& gameObj) {
    if (!gameObj->GetComponent<PrefabInfo>()) {
        Ref<PrefabInfo> owner = gameObj->GetComponentInParent<PrefabInfo>(kInactiveToo);
        int next = maxSize - 1 - int(runtimeAddedObjects.size());
        auto [entry, isNew] =
            runtimeAddedObjects.try_emplace({owner ? owner->projectUniquePrefabID : -1, gameObj->name}, next);
        if (entry->second < 0) {
            runtimeAddedObjects.erase(entry);
            LogError("The pool has no slot left for ", gameObj->Path());
            return {};
        }
        gameObj->AddComponent<PrefabInfo>()->projectUniquePrefabID = entry->second;
    }
    int slot;
    return getFromPool(gameObj, slot);
}

void ObjectPool::DisableOnLevelExit() {
    for (const auto& [slot, pool] : defaultPoolGroup) {
        if (!pool || !pool->disableOnLevelExit) continue;
        for (const Ref<SceneObject>& instance : pool->container->Children())
            if (instance) instance->SetActive(false);
    }
}

void ObjectPool::CleanUp() {
    for (const auto& [slot, pool] : defaultPoolGroup) {
        if (!pool) continue;
        CommonTools::DestroyAllChildren(pool->container);
        for (const Ref<SceneObject>& instance : pool->objects)
            if (instance) Destroy(instance);
        pool->objects.clear();
        pool->prefab = nullptr;
    }
}

// The next pool is there before this one is gone, so nobody may get at this one any more.
Routine ObjectPool::CleanUpCoroutine() {
    SetEnabled(false);
    if (s_instance == this) s_instance = nullptr;
    int left = kDestroyedInAFrame;
    for (const auto& [slot, pool] : defaultPoolGroup) {
        if (!pool) continue;
        std::vector<Ref<SceneObject>> rest = pool->container->Children();
        rest.insert(rest.end(), pool->objects.begin(), pool->objects.end());
        for (const Ref<SceneObject>& instance : rest) {
            if (!instance) continue;
            Destroy(instance);
            if (--left > 0) continue;
            co_await NextFrame();
            left = kDestroyedInAFrame;
        }
    }
    Destroy(Object());
}

void OnDisableReturnToPoolContainer::GoBack() {
    Object().SetParent(ObjectPool::Get()->defaultPoolGroup.at(poolIdx)->container);
}

void OnDisableReturnToPoolContainer::ChangeParentAndDisable() {
    Ref<SceneObject> parent = Object().Parent();
    if (!ObjectPool::Get() || (parent && !parent->IsActiveSelf())) {
        Destroy(Object());
        return;
    }
    Guard(this, "the way back to the pool", [this] { GoBack(); });
    Object().SetActive(false);
}

// Acts only when this component alone was switched off: with its object it stays where it is.
void OnDisableReturnToPoolContainer::Disabled() {
    if (Object().IsActive() && ObjectPool::Get()) GoBack();
}
COMPONENT(PrefabInfo)
COMPONENT(PoolableObject)
COMPONENT(ObjectPool, Order{order::kManager})
COMPONENT(OnDisableReturnToPoolContainer)
