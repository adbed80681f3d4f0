#include "presentation/particle_system_auto_destroy.h"

#include "combat/projectiles/ammo.h"
#include "common/object_pool.h"
#include "common/parts/lifetimes.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"

namespace {
constexpr float kBegins = 0.18f;                  // seconds: some effects give off their first particle late
constexpr float kForward = 0.01f;                 // in front of what stands at the same depth
constexpr float kLongestLoop = 1;                 // a longer one would be cut off where everybody sees it
constexpr std::string_view kCopyMark = "(Clone)"; // at the end of its name
}

// Effects that don't say where they are drawn go behind the figures, and behind the ground too.
void ParticleSystemAutoDestroy::Created() {
    const Asset<SortingLayer> behindGround("Neutrals");
    for (const Ref<ParticleSystem>& particles : GetComponentsInChildren<ParticleSystem>()) {
        const bool hasLayer = particles->sortingLayer && particles->sortingLayer->id != 0;
        if (!hasLayer) particles->sortingLayer = behindGround;
    }
}

// Begins the effect anew, a little in front of what stands at the same depth.
void ParticleSystemAutoDestroy::Enabled() {
    actualLifeTime = 0;
    if (!initialZValue) initialZValue = Position().z;
    SetDepth(*initialZValue - kForward);
    if (!ps) ps = GetComponent<ParticleSystem>();
    if (ps) ps->Play();
}

// Decides what becomes of the effect when it ends, or its owner does. A copy of it may then take its place
// (`LeaveOwner`) and must play like it, so this also notes how it plays.
void ParticleSystemAutoDestroy::Start() {
    const bool isOnProjectile = bool(GetComponentInParent<Ammo>(kInactiveToo)); // which is used again
    if (isOnProjectile) disableInstead = true;
    if (!ps) return;
    const bool wouldBeCutOff = ps->loop && ps->duration > kLongestLoop; // a detached effect stops looping
    if (wouldBeCutOff) detachUponDestruction = false;
    initialLoopState = ps->loop;
    initialPrewarmState = ps->prewarm;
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
    if (initialZValue) SetDepth(*initialZValue); // back from in front
    LeaveOwner();
    ps->loop = false;
    ps->Stop();
}

// Moves the effect from its owner to the object pool, and puts a copy in its place: the owner is often kept for another
// life, and then needs one. Where there is no copy to be had, the effect stays and goes with its owner.
void ParticleSystemAutoDestroy::LeaveOwner() {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    const Ref<SceneObject> copy = pool ? pool->GetRuntimeAddedObject(Object()) : nullptr;
    if (!copy) return;
    GivePlaceTo(*copy);
    const int slotOfBoth = pool->GetObjectsListIdx(Object());
    Object().SetParent(pool->defaultPoolGroup.at(slotOfBoth)->container);
}

// Hangs the copy on the owner where this effect is. It gives off nothing until it is played.
void ParticleSystemAutoDestroy::GivePlaceTo(SceneObject& copy) const {
    copy.SetParent(Object().Parent());
    copy.SetPosition(Position());
    copy.SetLocalScale(ps->Object().LocalScale());
    const size_t copyMark = copy.name.find(kCopyMark); // the owner's own parts have none
    if (copyMark != std::string::npos) copy.name.erase(copyMark, kCopyMark.size());

    const Ref<ParticleSystem> particles = copy.GetComponent<ParticleSystem>();
    particles->loop = initialLoopState;
    particles->prewarm = initialPrewarmState;
    copy.GetComponent<ParticleSystemAutoDestroy>()->disableInstead = true;
    copy.SetActive(true); // it plays at once, so it has to be stopped after that
    particles->Stop();
    particles->Clear();
}
COMPONENT(ParticleSystemAutoDestroy)
