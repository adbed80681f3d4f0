#pragma once
#include "common/prefab_reference.h"

class ParticleSystem;

// The templates that look different in each comic book. The registry of the book that is played stands in the scene
// that all its rooms share.
class WorldPrefabReference : public PrefabReference {
public:
    // Of heroes, and of their bullets hitting walls and ground; then the same in sketched rooms.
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

    // In the look of the room that is played.
    const Ref<ParticleSystem>& WallHitParticles() const;
    const Ref<ParticleSystem>& GroundHitParticles() const;

    void Start() override;
    void Destroyed() override;
};
