#include "common/prefab_reference.h"

#include "common/object_pool.h"
#include "common/world_prefab_reference.h"
#include "engine/render/particle_system.h"
#include "engine/scenes/scene.h"
#include "hazards/collectible.h"
#include "hazards/spawn_consumables_on_destroy.h"

namespace {
int Pool(const Ref<SceneObject>& prefab, int count) {
    Ref<ObjectPool> pool = ObjectPool::Get();
    return pool ? pool->CreatePrefabsPoolIfNeeded(prefab, count) : -1;
}
template <class T> void Pool(const Ref<T>& part, int count) {
    if (part) Pool(Ref<SceneObject>(part->Object()), count);
}

// With what is seen when it is taken, while it flies to the hero, and when nobody came.
void PoolDrop(PrefabReference::PrefabPoolIndexPair& pair, int drops, int takings, int fadings) {
    if (!pair.prefab) return;
    pair.poolIndex = Pool(pair.prefab, drops);
    Ref<Collectible> drop = pair.prefab->GetComponent<Collectible>();
    Pool(drop->particleConsumed, takings);
    Pool(drop->particleOnConsumption, takings);
    Pool(drop->particleDestroyed, fadings);
}
}

Ref<PrefabReference> PrefabReference::GetInstance() {
    if (!instance)
        for (const Ref<PrefabReference>& found : FindAll<PrefabReference>(Inactive::Include))
            if (!As<WorldPrefabReference>(found.Get())) instance = found;
    return instance;
}

Ref<SceneObject> PrefabReference::GetPrefab(std::string_view name) {
    return Templates::Has(name) ? Templates::Find(name) : nullptr;
}

void PrefabReference::Created() {
    KeepAcrossScenes(Object());
}

void PrefabReference::Start() {
    Pool(GetPrefab("StunStars"), 3);
    Pool(GetPrefab("StunStars_SKETCH"), 3);
    Pool(GetPrefab("BloodDebris_02"), 30);
    PoolDrop(goldenInk, 30, 30, 10);
    PoolDrop(regularInk, 30, 30, 10);
    PoolDrop(healthOrb, 5, 5, 2);
    Pool(explosionLight, 10);
    if (Ref<SceneObject> consumables = GetPrefab("ConsumablesPrefab")) {
        spawnConsumablesOnDestroyInstance =
            Instantiate(consumables, Ref(Object()))->GetComponent<SpawnConsumablesOnDestroy>();
        spawnConsumablesOnDestroyInstance->CreateObjectPools();
    }
}

void PrefabReference::Destroyed() {
    if (instance == this) instance = nullptr;
}

Ref<WorldPrefabReference> WorldPrefabReference::GetInstance() {
    if (!worldInstance) worldInstance = FindFirst<WorldPrefabReference>();
    return worldInstance;
}

void WorldPrefabReference::Start() {
    Pool(playerMoveEffectPrefab, 3);
    Pool(playerGroundDashEffectPrefab, 3);
    Pool(playerStompDebrisEffectPrefab, 200);
    Pool(playerHitWallDebrisPrefab, 20);
    Pool(playerHitWallParticleSystem, 10);
    Pool(playerHitGroundParticleSystem, 10);
    Pool(secretGroundDashEffectPrefab, 3);
    Pool(secretStompDebrisEffectPrefab, 200);
    Pool(secretHitWallDebrisPrefab, 3);
    Pool(secretHitWallParticleSystem, 3);
    Pool(secretHitGroundParticleSystem, 3);
    for (const Ref<PoolableObject>& wave : {stompShockwavePoolableObject, stompNormalWavePoolableObject,
                                            stompSketchShockwavePoolableObject, stompSketchNormalWavePoolableObject})
        Pool(wave, 10);
}

void WorldPrefabReference::Destroyed() {
    if (worldInstance == this) worldInstance = nullptr;
}

// Puts a template where it stands itself.
class PrefabInstantiator : public Component {
public:
    Ref<SceneObject> prefab;
    FIELDS(prefab)

    void Created() override { Instantiate(prefab, Position(), Object().WorldRotation())->SetParent(Object()); }
};
COMPONENT(PrefabReference)
COMPONENT(WorldPrefabReference)
COMPONENT(PrefabInstantiator)
