#pragma once
#include "common/prefab_reference.h"

class ParticleSystem;

// The registry of templates that differ in each comic book. It is in the scene that all rooms of the current book
// share.
class WorldPrefabReference : public PrefabReference {
public:
    // The effects of heroes moving and of their bullets hitting walls. The "secret" ones are for sketch rooms.
    Ref<SceneObject> playerMoveEffectPrefab, playerGroundDashEffectPrefab, playerStompDebrisEffectPrefab,
        playerHitWallDebrisPrefab;
    Ref<ParticleSystem> playerHitWallParticleSystem, playerHitGroundParticleSystem;
    Ref<SceneObject> secretGroundDashEffectPrefab, secretStompDebrisEffectPrefab, secretHitWallDebrisPrefab;
    Ref<ParticleSystem> secretHitWallParticleSystem, secretHitGroundParticleSystem;

    std::vector<Ref<ParticleSystem>> lightShafts; // by page
    std::vector<Ref<SceneObject>> destructibleDecorations;
    Ref<PoolableObject> stompShockwavePoolableObject, stompNormalWavePoolableObject, stompSketchShockwavePoolableObject,
        stompSketchNormalWavePoolableObject;
    std::vector<Ref<SceneObject>> bosses;
    Ref<SceneObject> goldPrefab, destroyablePrefab, explosiveBarrel;
    FIELDS(playerMoveEffectPrefab, playerGroundDashEffectPrefab, playerStompDebrisEffectPrefab,
           playerHitWallDebrisPrefab, playerHitWallParticleSystem, playerHitGroundParticleSystem,
           secretGroundDashEffectPrefab, secretStompDebrisEffectPrefab, secretHitWallDebrisPrefab,
           secretHitWallParticleSystem, secretHitGroundParticleSystem, lightShafts, destructibleDecorations,
           stompShockwavePoolableObject, stompNormalWavePoolableObject, stompSketchShockwavePoolableObject,
           stompSketchNormalWavePoolableObject, bosses, goldPrefab, destroyablePrefab, explosiveBarrel)

    static inline Ref<WorldPrefabReference> worldInstance;
    static Ref<WorldPrefabReference> GetInstance();

    // These return the normal or the sketch version, to match the current room.
    const Ref<ParticleSystem>& WallHitParticles() const;
    const Ref<ParticleSystem>& GroundHitParticles() const;

    void Start() override;
    void Destroyed() override;
};
