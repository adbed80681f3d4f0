// The dust and the debris that a hero raises. Each comic book has its own.
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "common/world_prefab_reference.h"
#include "engine/physics/body.h"
#include "engine/render/particle_system.h"
#include "hero/movement/hero_movement.h"
#include "presentation/onomatopoeia_generator.h"
#include "world/world.h"

namespace {
constexpr int kLandingsAtOnce = 5;
}

// Makes the effects of landings ahead, so that nothing has to be made during play.
void HeroMovement::PrepareDust() {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!pool) return;
    fxStompPoolIdx =
        pool->CreatePrefabsPoolIfNeeded(Effects::TemplateOf(fxStompLand), kLandingsAtOnce, /*disableOnExit=*/false);
    fxLandPoolIdx =
        pool->CreatePrefabsPoolIfNeeded(Effects::TemplateOf(fxPlayerLand), kLandingsAtOnce, /*disableOnExit=*/false);
    const auto words = fxStompLand ? fxStompLand->GetComponent<OnomatopoeiaGenerator>() : nullptr;
    if (words) words->PreparePools();
}

// Called whenever a room or the menu begins, because each comic book has dust of its own.
void HeroMovement::UseDustOfThisBook() {
    ReplaceDustOfOtherBook();
    RefreshPlayerSketchDebris();
    if (Ref<ObjectPool> pool = ObjectPool::Get())
        fxStompPoolIdx = pool->CreatePrefabsPoolIfNeeded(Effects::TemplateOf(fxStompLand), 1);
    CountAsPutHere(); // whoever has just come in raises no dust as he touches the ground
}

// Gives the hero the dust of this book for his runs, if he has that of another one. RefreshPlayerSketchDebris, which
// comes next, does the same for his dashes.
void HeroMovement::ReplaceDustOfOtherBook() {
    const Ref<World> world = World::FindInstance();
    const Ref<WorldPrefabReference> templates = WorldPrefabReference::GetInstance();
    const bool isOtherBook = world && templates && world->worldIndex != previouslyLoadedWorld;
    if (!isOtherBook) return;
    previouslyLoadedWorld = world->worldIndex;
    ReplaceDust(fxPlayerMove, templates->playerMoveEffectPrefab);
    dashDustTemplate = {}; // so that the dust of his dashes doesn't count as the right one
}

// Puts a copy of that template in the place of the effect.
void HeroMovement::ReplaceDust(Ref<ParticleSystem>& effect, const Ref<SceneObject>& original) {
    if (!original) return;
    if (effect) Destroy(effect->Object());
    effect = Instantiate(original, Ref<SceneObject>(Object()))->GetComponent<ParticleSystem>();
    effect->Stop();
}

// Gives the hero the debris of his stomps and the dust of his dashes. A room that is drawn in pencil has its own.
void HeroMovement::RefreshPlayerSketchDebris() {
    const Ref<WorldPrefabReference> templates = WorldPrefabReference::GetInstance();
    const Ref<World> world = World::FindInstance();
    if (!templates || !world) return;
    const bool isInPencil = world->isSketchbook;
    if (isInPencil) {
        TakeStompDebris(templates->secretStompDebrisEffectPrefab, /*endsWithRoom=*/false);
        TakeDashDust(templates->secretGroundDashEffectPrefab);
    } else {
        TakeStompDebris(templates->playerStompDebrisEffectPrefab, /*endsWithRoom=*/true);
        TakeDashDust(templates->playerGroundDashEffectPrefab);
    }
}

void HeroMovement::TakeStompDebris(const Ref<SceneObject>& debris, bool endsWithRoom) {
    if (debris == stompDebris) return;
    stompDebris = debris;
    const Ref<ObjectPool> pool = ObjectPool::Get();
    stompDebrisPoolIdx = pool && debris ? pool->CreatePrefabsPoolIfNeeded(debris, 1, endsWithRoom) : -1;
}

void HeroMovement::TakeDashDust(const Ref<SceneObject>& dust) {
    if (dust == dashDustTemplate) return;
    dashDustTemplate = dust;
    ReplaceDust(fxGroundDash, dust);
}

void HeroMovement::ShowRunDust() {
    if (!fxPlayerMove) return;
    const bool isRunning = isOnGround && std::abs(thisRigidbody->velocity.x) > kStill;
    if (isRunning)
        fxPlayerMove->Play();
    else
        fxPlayerMove->Stop();
}

void HeroMovement::ShowGroundDashDust() {
    if (!fxGroundDash) return;
    const bool isDashingOnGround = isDashing && isOnGround;
    if (isDashingOnGround == fxGroundDash->IsPlaying()) return;
    if (isDashingOnGround)
        fxGroundDash->Play();
    else
        fxGroundDash->Stop();
}
