/*
 * Finds the registries of templates, one for the whole game and one for a world, and lets them
 * fill the object pool when they start. Each GetInstance caches what its search found, and
 * Destroyed empties that cache so that the next call searches again. The effects go through
 * Effects::Prepare, which skips empty templates, so content may leave some of them out.
 */
#include "common/prefab_reference.h"

#include "common/current.h"
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "common/world_prefab_reference.h"
#include "engine/render/particle_system.h"
#include "engine/scenes/scene.h"
#include "hazards/collectible.h"
#include "hazards/spawn_consumables_on_destroy.h"

namespace {
// Fills the pools of a drop, and of the effects that it shows when taken, in flight, and when nobody came.
void PoolDrop(PrefabReference::PrefabPoolIndexPair& pair, int drops, int takings, int fadings) {
    if (!pair.prefab) return;
    if (const Ref<ObjectPool> pool = ObjectPool::Get())
        pair.poolIndex = pool->CreatePrefabsPoolIfNeeded(pair.prefab, drops);
    // A drop's template must have a Collectible, because the effects to pool are read from it.
    Ref<Collectible> drop = pair.prefab->GetComponent<Collectible>();
    Effects::Prepare(drop->particleConsumed, takings);
    Effects::Prepare(drop->particleOnConsumption, takings);
    Effects::Prepare(drop->particleDestroyed, fadings);
}
}

Ref<PrefabReference> PrefabReference::GetInstance() {
    if (instance) return instance;
    for (const Ref<PrefabReference>& found : FindAll<PrefabReference>(Inactive::Include)) {
        // The search can also return a world's registry, which must not pass for the common one.
        // Of several others, the last one found stays.
        const bool isOfOneWorld = As<WorldPrefabReference>(found.Get());
        if (!isOfOneWorld) instance = found;
    }
    return instance;
}

Ref<SceneObject> PrefabReference::GetPrefab(std::string_view name) {
    // A missing optional name gives an empty result without asking Find.
    return Templates::Has(name) || !ClassInfo::IsOptionalName(name) ? Templates::Find(name) : nullptr;
}

void PrefabReference::Created() {
    KeepAcrossScenes(Object());
}

// Makes as many of each thing as a fight needs at once, so that few have to be made during play.
void PrefabReference::Start() {
    Effects::Prepare(GetPrefab("StunStars"), 3);
    Effects::Prepare(GetPrefab("StunStars_SKETCH"), 3);
    Effects::Prepare(GetPrefab("BloodDebris_02"), 30);
    // Golden ink gets 30 drops, 30 of each of the two effects for taking it, and 10 of the one for
    // its fading.
    PoolDrop(goldenInk, 30, 30, 10);
    PoolDrop(regularInk, 30, 30, 10);
    PoolDrop(healthOrb, 5, 5, 2);
    Effects::Prepare(explosionLight, 10);
    // The template is optional; without it the member stays empty.
    if (Ref<SceneObject> consumables = GetPrefab("ConsumablesPrefab")) {
        spawnConsumablesOnDestroyInstance =
            Instantiate(consumables, Ref(Object()))->GetComponent<SpawnConsumablesOnDestroy>();
        spawnConsumablesOnDestroyInstance->CreateObjectPools();
    }
}

void PrefabReference::Destroyed() {
    // A second registry that goes away must not clear the reference to the one in use.
    if (instance == this) instance = nullptr;
}

Ref<WorldPrefabReference> WorldPrefabReference::GetInstance() {
    if (!worldInstance) worldInstance = FindFirst<WorldPrefabReference>();
    return worldInstance;
}

const Ref<ParticleSystem>& WorldPrefabReference::WallHitParticles() const {
    // The choice is made anew at each call, so ask again after a change of room rather than keep
    // the result.
    return IsSketchRoom() ? secretHitWallParticleSystem : playerHitWallParticleSystem;
}

const Ref<ParticleSystem>& WorldPrefabReference::GroundHitParticles() const {
    return IsSketchRoom() ? secretHitGroundParticleSystem : playerHitGroundParticleSystem;
}

// Makes as many of each effect as the heroes need at once, so that none has to be made during play.
void WorldPrefabReference::Start() {
    Effects::Prepare(playerMoveEffectPrefab, 3);
    Effects::Prepare(playerGroundDashEffectPrefab, 3);
    Effects::Prepare(playerStompDebrisEffectPrefab, 200);
    Effects::Prepare(playerHitWallDebrisPrefab, 20);
    Effects::Prepare(playerHitWallParticleSystem, 10);
    Effects::Prepare(playerHitGroundParticleSystem, 10);
    Effects::Prepare(secretGroundDashEffectPrefab, 3);
    Effects::Prepare(secretStompDebrisEffectPrefab, 200);
    Effects::Prepare(secretHitWallDebrisPrefab, 3);
    Effects::Prepare(secretHitWallParticleSystem, 3);
    Effects::Prepare(secretHitGroundParticleSystem, 3);
    // Four kinds of wave with 10 instances each make 40, if all four are set.
    for (const Ref<PoolableObject>& wave : {stompShockwavePoolableObject, stompNormalWavePoolableObject,
                                            stompSketchShockwavePoolableObject, stompSketchNormalWavePoolableObject})
        Effects::Prepare(wave, 10);
}

void WorldPrefabReference::Destroyed() {
    if (worldInstance == this) worldInstance = nullptr;
}

// Puts a copy of a template where this object stands.
class PrefabInstantiator : public Component {
public:
    // Must be set, since the copy is given its parent right away.
    Ref<SceneObject> prefab;
    FIELDS(prefab)

    void Created() override { Instantiate(prefab, Position(), Object().WorldRotation())->SetParent(Object()); }
};
COMPONENT(PrefabReference)
COMPONENT(WorldPrefabReference)
COMPONENT(PrefabInstantiator)
