#include "presentation/particle_system_auto_destroy.h"

#include "combat/projectiles/ammo.h"
#include "common/object_pool.h"
#include "common/parts/lifetimes.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"

namespace {
constexpr float kBegins = 0.18f;  // seconds: some effects give off their first particle late
constexpr float kForward = 0.01f; // in front of what stands at the same depth
constexpr float kLongestLoop = 1; // a longer one would be cut off where everybody sees it
constexpr std::string_view kCopy = "(Clone)";
}

// Effects that don't say where they are drawn go behind the figures, and behind the ground too.
void ParticleSystemAutoDestroy::Created() {
    const Asset<SortingLayer> layer("Neutrals");
    for (const Ref<ParticleSystem>& particles : GetComponentsInChildren<ParticleSystem>())
        if (!particles->sortingLayer || particles->sortingLayer->id == 0) particles->sortingLayer = layer;
}

// Begins the effect anew, a little in front of what stands at the same depth.
void ParticleSystemAutoDestroy::Enabled() {
    actualLifeTime = 0;
    ComeForward();
    if (!ps) ps = GetComponent<ParticleSystem>();
    if (ps) ps->Play();
}

// Notes how the effect plays, because the one that it may leave to its owner must play like it.
void ParticleSystemAutoDestroy::Start() {
    if (GetComponentInParent<Ammo>(kInactiveToo)) disableInstead = true; // projectiles are used again
    if (!ps) return;
    const bool wouldBeCutOff = ps->loop && ps->duration > kLongestLoop; // a detached effect stops looping
    if (wouldBeCutOff) detachUponDestruction = false;
    initialLoopState = ps->loop;
    initialPrewarmState = ps->prewarm;
}

void ParticleSystemAutoDestroy::ComeForward() {
    if (!initialZValue) initialZValue = Position().z;
    SetDepth(*initialZValue - kForward);
}

void ParticleSystemAutoDestroy::SetDepth(float z) {
    SetPosition({Position().x, Position().y, z});
}

// The effect is over when no particle is left. At first there may be none yet.
void ParticleSystemAutoDestroy::Update() {
    actualLifeTime += Time::Delta();
    const bool hasBegun = actualLifeTime >= kBegins;
    const bool isSeen = ps && ps->Count() > 0;
    if (hasBegun && !isSeen) SwitchOffOrDestroy(Object(), disableInstead);
}

// The owner is destroyed, but its effect plays to the end.
void ParticleSystemAutoDestroy::OnDestroyCustom() {
    if (!detachUponDestruction || !ps) return;
    if (initialZValue) SetDepth(*initialZValue); // back from in front
    LeaveOwner();
    ps->loop = false;
    ps->Stop();
}

// Leaves the owner, and a fresh effect in its place: the owner is often kept for another life, and then needs it.
void ParticleSystemAutoDestroy::LeaveOwner() {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    const Ref<SceneObject> fresh = pool ? pool->GetRuntimeAddedObject(Object()) : nullptr;
    if (!fresh) return;
    ReplaceWith(*fresh);
    const int slot = pool->GetObjectsListIdx(Object());
    Object().SetParent(pool->defaultPoolGroup.at(slot)->container);
}

// Puts the fresh effect where this one hangs on its owner, ready but silent.
void ParticleSystemAutoDestroy::ReplaceWith(SceneObject& fresh) const {
    fresh.SetParent(Object().Parent());
    fresh.SetPosition(Position());
    fresh.SetLocalScale(ps->Object().LocalScale());
    const size_t copyMark = fresh.name.find(kCopy);
    if (copyMark != std::string::npos) fresh.name.erase(copyMark, kCopy.size());

    const Ref<ParticleSystem> particles = fresh.GetComponent<ParticleSystem>();
    particles->loop = initialLoopState;
    particles->prewarm = initialPrewarmState;
    fresh.GetComponent<ParticleSystemAutoDestroy>()->disableInstead = true;
    fresh.SetActive(true); // which plays it
    particles->Stop();
    particles->Clear();
}
COMPONENT(ParticleSystemAutoDestroy)
