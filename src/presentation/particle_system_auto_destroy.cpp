#include "presentation/particle_system_auto_destroy.h"

#include "combat/projectiles/ammo.h"
#include "common/object_pool.h"
#include "common/parts/lifetimes.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"

namespace {
constexpr float kBegins = 0.18f;                  // seconds: some effects give off their first particle late
constexpr float kForward = 0.01f;                 // in front of what stands at the same depth
constexpr float kLongestLoop = 1;                 // seconds
constexpr std::string_view kCopyMark = "(Clone)"; // at the end of a copy's name
}

// Effects that don't say in which layer they are drawn get one behind the ground and the figures.
void ParticleSystemAutoDestroy::Created() {
    const Asset<SortingLayer> behindGround("Neutrals"); // the ground's layer is the next one
    for (const Ref<ParticleSystem>& particles : GetComponentsInChildren<ParticleSystem>()) {
        const bool hasLayer = particles->sortingLayer && particles->sortingLayer->id != 0;
        if (!hasLayer) particles->sortingLayer = behindGround;
    }
}

// Plays the effect from its beginning, always a little in front of the depth at which it was shown first.
void ParticleSystemAutoDestroy::Enabled() {
    if (!ps) ps = GetComponent<ParticleSystem>();
    if (!initialZValue) initialZValue = Position().z;
    SetDepth(*initialZValue - kForward);
    actualLifeTime = 0;
    if (ps) ps->Play();
}

// Notes how the effect plays before anything stops its loop, and how it is to end.
void ParticleSystemAutoDestroy::Start() {
    const bool isOnProjectile = bool(GetComponentInParent<Ammo>(kInactiveToo));
    if (isOnProjectile) disableInstead = true; // projectiles are used again, with all that hangs on them
    if (!ps) return;
    initialLoopState = ps->loop;
    initialPrewarmState = ps->prewarm;
    const bool isLongLoop = ps->loop && ps->duration > kLongestLoop;
    if (isLongLoop) detachUponDestruction = false; // alone it would break off in its loop, for all to see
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

// Called when the owner is destroyed. The particles that are in the air stay to their end, but no new ones come.
void ParticleSystemAutoDestroy::OnDestroyCustom() {
    if (!detachUponDestruction || !ps) return;
    if (initialZValue) SetDepth(*initialZValue); // or the copy would begin in front of it, and come forward once more
    ChangePlacesWithCopy();
    ps->loop = false;
    ps->Stop();
}

// This effect ends in the pool. A copy from there stays with the owner, who may get another life.
void ParticleSystemAutoDestroy::ChangePlacesWithCopy() {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    const Ref<SceneObject> copy = pool ? pool->GetRuntimeAddedObject(Object()) : nullptr;
    if (!copy) return;    // it stays with him
    PutInOwnPlace(*copy); // as long as this effect still has it
    MakeReadyToPlay(*copy);
    const int numberOfPool = pool->GetObjectsListIdx(Object()); // of all copies of this effect
    Object().SetParent(pool->defaultPoolGroup.at(numberOfPool)->container);
}

// Hangs the copy on the owner where this effect is, and calls it like any part of him.
void ParticleSystemAutoDestroy::PutInOwnPlace(SceneObject& copy) const {
    copy.SetParent(Object().Parent());
    copy.SetPosition(Position());
    copy.SetLocalScale(Object().LocalScale());
    const size_t copyMark = copy.name.find(kCopyMark);
    if (copyMark != std::string::npos) copy.name.erase(copyMark, kCopyMark.size());
}

// The copy will play like this effect did at first. Until then it gives off nothing.
void ParticleSystemAutoDestroy::MakeReadyToPlay(SceneObject& copy) const {
    const Ref<ParticleSystem> particles = copy.GetComponent<ParticleSystem>();
    particles->loop = initialLoopState;
    particles->prewarm = initialPrewarmState;
    copy.GetComponent<ParticleSystemAutoDestroy>()->disableInstead = true;
    copy.SetActive(true); // which begins to play it
    particles->Stop();
    particles->Clear();
}
COMPONENT(ParticleSystemAutoDestroy)
