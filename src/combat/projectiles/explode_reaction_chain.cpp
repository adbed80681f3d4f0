#include "combat/projectiles/explode_reaction_chain.h"

#include "combat/damage/traits.h"
#include "combat/damageable_object_base.h"
#include "combat/projectiles/ammo.h"
#include "common/object_pool.h"
#include "engine/physics/physics.h"
#include "engine/scenes/scene.h"

void ExplodeReactionChain::Disarm() {
    hasStuck = false;
    attached = false;
    enemy = nullptr;
    SetEnabled(false);
}

// The charge is stuck. In a wall it waits for another one to set it off.
void ExplodeReactionChain::LieInWait() {
    hasStuck = true;
    SetEnabled(true);
}

// The charge sticks in an enemy, and moves with it.
void ExplodeReactionChain::StickTo(const Ref<DamageableObjectBase>& target) {
    const Ref<Ammo> charge = GetComponent<Ammo>();
    if (charge->disableInsteadOfDestroy) PrepareWayBack(charge->thisAmmoPoolIdx);
    Object().SetParent(target->Object());
    startPosition = Object().LocalPosition();
    enemy = target;
    attached = true;
    LieInWait();
}

// A charge that gets another parent has to find back to its pool.
void ExplodeReactionChain::PrepareWayBack(int poolIdx) {
    Ref<OnDisableReturnToPoolContainer> wayBack = GetComponent<OnDisableReturnToPoolContainer>();
    if (!wayBack) wayBack = Object().AddComponent<OnDisableReturnToPoolContainer>();
    wayBack->poolIdx = poolIdx;
}

// Ends the charge without a blast.
void ExplodeReactionChain::Defuse() {
    Disarm();
    const Ref<OnDisableReturnToPoolContainer> wayBack = GetComponent<OnDisableReturnToPoolContainer>();
    if (wayBack)
        wayBack->ChangeParentAndDisable();
    else
        Destroy(Object());
}

// A charge in an enemy explodes when that dies or hides.
void ExplodeReactionChain::Update() {
    if (!attached) return;
    Object().SetLocalPosition(startPosition);
    const Ref<ICanHide> hider = enemy ? enemy->GetComponent<ICanHide>() : nullptr;
    const bool isHidden = hider && hider->IsHidden();
    if (!enemy || enemy->isDead || isHidden) SetOff();
}

// The charge explodes when its enemy is deactivated, unless the run is ending. A mine that the pool takes back does not
// explode, because the heroes have left.
void ExplodeReactionChain::Disabled() {
    if (!hasStuck || !ObjectPool::Get()) return;
    if (attached) {
        const bool isRunEnding = Object().GetScene().isLeaving;
        if (!isRunEnding) SetOff();
    } else {
        const bool hasPoolTakenItBack = !Object().IsActive();
        if (!hasPoolTakenItBack) SetOff();
    }
}

void ExplodeReactionChain::SetOff() {
    GetComponent<Ammo>()->DestroyMe();
}

// The charge explodes, and sets off all others nearby that are stuck. One in flight has yet to arrive.
void ExplodeReactionChain::OnDestroyCustom() {
    if (attached) Object().SetParent({}); // or it would go wherever its enemy is going
    hasStuck = false;                     // so that each goes off once
    attached = false;
    for (const Ref<Collider>& collider : Physics::InCircle(Position(), range, LayerMask{"Ammo"})) {
        const Ref<ExplodeReactionChain> other =
            collider ? collider->GetComponentInParent<ExplodeReactionChain>() : nullptr;
        if (other && other->hasStuck) other->SetOff();
    }
}
COMPONENT(ExplodeReactionChain)
