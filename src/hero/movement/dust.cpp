// The dust and the debris that a hero raises. Each comic book has its own.
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "common/world_prefab_reference.h"
#include "engine/render/particle_system.h"
#include "hero/movement/hero_movement.h"
#include "presentation/onomatopoeia_generator.h"
#include "world/world.h"

namespace {
constexpr int kLandings = 5; // that are seen at the same time
}

void HeroMovement::PrepareDust() {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!pool) return;
    fxStompPoolIdx = pool->CreatePrefabsPoolIfNeeded(Effects::TemplateOf(fxStompLand), kLandings, false);
    fxLandPoolIdx = pool->CreatePrefabsPoolIfNeeded(Effects::TemplateOf(fxPlayerLand), kLandings, false);
    const auto words = fxStompLand ? fxStompLand->GetComponent<OnomatopoeiaGenerator>() : nullptr;
    if (words) words->PreparePools();
}

void HeroMovement::TakeDustOfWorld() {
    const Ref<World> world = World::FindInstance();
    const Ref<WorldPrefabReference> templates = WorldPrefabReference::GetInstance();
    if (world && templates && world->worldIndex != previouslyLoadedWorld) {
        previouslyLoadedWorld = world->worldIndex;
        ReplaceDust(fxPlayerMove, templates->playerMoveEffectPrefab);
        dashDustTemplate = {}; // the dash gets its own in a moment
    }
    RefreshPlayerSketchDebris();
    if (Ref<ObjectPool> pool = ObjectPool::Get())
        fxStompPoolIdx = pool->CreatePrefabsPoolIfNeeded(Effects::TemplateOf(fxStompLand), 1, true);
    timeSinceAlignedWithGround = 0; // nobody lands who has just come in
}

void HeroMovement::ReplaceDust(Ref<ParticleSystem>& effect, const Ref<SceneObject>& original) {
    if (!original) return;
    if (effect) Destroy(effect->Object());
    effect = Instantiate(original, Ref<SceneObject>(Object()))->GetComponent<ParticleSystem>();
    effect->Stop();
}

void HeroMovement::RefreshPlayerSketchDebris() {
    const Ref<WorldPrefabReference> templates = WorldPrefabReference::GetInstance();
    const Ref<World> world = World::FindInstance();
    if (!templates || !world) return;
    const bool isPaper = world->isSketchbook;
    const Ref<SceneObject> debris =
        isPaper ? templates->secretStompDebrisEffectPrefab : templates->playerStompDebrisEffectPrefab;
    if (debris != stompDebris) {
        stompDebris = debris;
        const Ref<ObjectPool> pool = ObjectPool::Get();
        stompDebrisPoolIdx = pool && debris ? pool->CreatePrefabsPoolIfNeeded(debris, 1, !isPaper) : -1;
    }
    const Ref<SceneObject> dust =
        isPaper ? templates->secretGroundDashEffectPrefab : templates->playerGroundDashEffectPrefab;
    if (dust != dashDustTemplate) ReplaceDust(fxGroundDash, dashDustTemplate = dust);
}
