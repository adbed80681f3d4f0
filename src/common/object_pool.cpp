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

// Returns the index of the next instance after the one handed out last that nobody uses, or -1 when all are in use.
int FindUnused(const ObjectPool::PoolObject& pool) {
    const int count = int(pool.objects.size());
    for (int step = 1; step <= count; ++step) {
        const int index = (pool.lastIdx + step) % count;
        const SceneObject* instance = pool.objects[size_t(index)].Get();
        const bool isInUse = instance && instance->IsActiveSelf();
        if (!isInUse) return index;
    }
    return -1;
}

// Returns an instance that nobody uses, or none when the caller has to make a new one.
Ref<SceneObject> TakeFree(ObjectPool::PoolObject& pool) {
    const bool wasEmptiedSince = pool.lastIdx >= int(pool.objects.size());
    if (wasEmptiedSince) pool.lastIdx = 0;
    const int unused = FindUnused(pool);
    if (unused < 0) return {};
    pool.lastIdx = unused;
    SceneObject* instance = pool.objects[size_t(unused)].Get();
    const bool isDestroyed = !instance || instance->IsDoomed();
    if (!isDestroyed) return *instance;
    pool.objects.erase(pool.objects.begin() + unused); // the new one takes its place
    pool.lastIdx = 0;
    return {};
}

// Some lie in the container, and others are with their users. Some are returned twice, which does no harm.
std::vector<Ref<SceneObject>> AllInstancesOf(const ObjectPool::PoolObject& pool) {
    std::vector<Ref<SceneObject>> instances = pool.container->Children();
    instances.insert(instances.end(), pool.objects.begin(), pool.objects.end());
    return instances;
}

void Restart(ParticleSystem& particles) {
    particles.Play();
    if (Ref<ParticleSystemAutoDestroy> end = particles.GetComponent<ParticleSystemAutoDestroy>()) {
        end->disableInstead = true;
        end->actualLifeTime = 0;
    }
}
}

// Returns the pool in use, or none before the managers are loaded. One that is being cleaned up is disabled.
Ref<ObjectPool> ObjectPool::Get() {
    const bool areManagersLoaded = CommonElementsLoader::wasPersistentElementsLoadingFinished;
    if (s_instance || !areManagersLoaded) return s_instance;
    for (const Ref<ObjectPool>& pool : FindAll<ObjectPool>()) {
        if (!pool->IsEnabled()) continue;
        s_instance = pool;
        break;
    }
    return s_instance;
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

// Returns the template's slot, or -1 when it can't be pooled.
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

// Makes sure that the pool has so many copies of the template, and returns its slot, or -1 for an empty template. The
// two flags count only in the first call for a template.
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

// Returns the template's pool, which is made before its first use and after each clean-up.
ObjectPool::PoolObject& ObjectPool::ReadyPool(int slot, const Ref<SceneObject>& prefab) {
    const std::unique_ptr<PoolObject>& pool = defaultPoolGroup[slot];
    const bool isReady = pool && pool->prefab;
    if (!isReady) CreatePrefabsPoolIfNeeded(prefab, 1); // which puts it there
    return *pool;
}

// Returns an instance that nobody uses. If there is none, it makes one, or returns none without `createNew`.
// `startIndex` only receives the template's slot: what it holds before doesn't matter.
Ref<SceneObject> ObjectPool::getFromPool(const Ref<SceneObject>& prefab, int& startIndex, bool createNew) {
    const int slot = GetObjectsListIdx(prefab);
    startIndex = slot;
    if (slot < 0) return {};
    PoolObject& pool = ReadyPool(slot, prefab);
    const Ref<SceneObject> free = TakeFree(pool);
    if (free || !createNew) return free;
    return MakeInstance(pool, prefab);
}

// Takes a copy from the pool, and shows it there as if it were new. `startIndex` receives the template's slot.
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

// Returns a pooled copy of a part that has no template of its own, such as the smoke of an enemy.
Ref<SceneObject> ObjectPool::GetRuntimeAddedObject(const Ref<SceneObject>& gameObj) {
    bool hasSlot = bool(gameObj->GetComponent<PrefabInfo>());
    if (!hasSlot) hasSlot = GiveSlot(gameObj);
    if (!hasSlot) return {};
    int slot;
    return getFromPool(gameObj, slot);
}

// Parts of the same name share a slot when they belong to the same template. These slots are counted from the top down,
// out of the way of the templates' own.
bool ObjectPool::GiveSlot(const Ref<SceneObject>& part) {
    const Ref<PrefabInfo> owner = part->GetComponentInParent<PrefabInfo>(kInactiveToo);
    const std::pair key(owner ? owner->projectUniquePrefabID : -1, part->name);
    const bool needsNewSlot = !runtimeAddedObjects.contains(key);
    const int newSlot = maxSize - 1 - int(runtimeAddedObjects.size());
    if (needsNewSlot && newSlot < 0) {
        LogError("The pool has no slot left for ", part->Path());
        return false;
    }
    if (needsNewSlot) runtimeAddedObjects[key] = newSlot;
    part->AddComponent<PrefabInfo>()->projectUniquePrefabID = runtimeAddedObjects[key];
    return true;
}

// Most of what comes from the pool belongs to a room, and goes when the heroes leave it.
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

// Destroys the pool with all that is in it, a part in each frame.
Routine ObjectPool::CleanUpCoroutine() {
    SetEnabled(false); // so that Get passes it over: the next pool is there before this one is gone
    if (s_instance == this) s_instance = nullptr;
    int destroyedInFrame = 0;
    for (const auto& [slot, pool] : defaultPoolGroup) {
        if (!pool) continue;
        const std::vector<Ref<SceneObject>> instances = AllInstancesOf(*pool);
        for (const Ref<SceneObject>& instance : instances) {
            if (!instance) continue;
            Destroy(instance);
            ++destroyedInFrame;
            if (destroyedInFrame < kDestroyedInAFrame) continue;
            co_await NextFrame();
            destroyedInFrame = 0;
        }
    }
    Destroy(Object());
}

void OnDisableReturnToPoolContainer::MoveIntoContainer() {
    Object().SetParent(ObjectPool::Get()->defaultPoolGroup.at(poolIdx)->container);
}

// Puts the object back into the pool, for its next use. One whose parent has been switched off, or whose pool is gone,
// is destroyed instead.
void OnDisableReturnToPoolContainer::ChangeParentAndDisable() {
    const Ref<SceneObject> parent = Object().Parent();
    const bool isParentOff = parent && !parent->IsActiveSelf();
    if (isParentOff || !ObjectPool::Get()) {
        Destroy(Object());
        return;
    }
    Guard(this, "the way back to the pool", [this] { MoveIntoContainer(); });
    Object().SetActive(false);
}

// Acts only when this component alone was switched off: with its object it stays where it is.
void OnDisableReturnToPoolContainer::Disabled() {
    if (Object().IsActive() && ObjectPool::Get()) MoveIntoContainer();
}
COMPONENT(PrefabInfo)
COMPONENT(PoolableObject)
COMPONENT(ObjectPool, Order{order::kManager})
COMPONENT(OnDisableReturnToPoolContainer)
