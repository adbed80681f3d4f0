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

// The charge sticks in an enemy, and moves with it as its child.
void ExplodeReactionChain::StickTo(const Ref<DamageableObjectBase>& target) {
    const Ref<Ammo> charge = GetComponent<Ammo>();
    const bool isFromPool = charge->disableInsteadOfDestroy;
    if (isFromPool) PrepareWayBack(charge->thisAmmoPoolIdx);
    Object().SetParent(target->Object());
    startPosition = Object().LocalPosition(); // in the enemy, where Update keeps it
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

// A charge that has stuck explodes when it is switched off together with its enemy, but not when it is put away.
void ExplodeReactionChain::Disabled() {
    const bool isGameClosing = !ObjectPool::Get();
    if (hasStuck && !isGameClosing && !IsPutAway()) SetOff();
}

// A charge in an enemy is put away when the run ends. A mine is taken back by its pool once the heroes have left.
bool ExplodeReactionChain::IsPutAway() const {
    if (attached) return Object().GetScene().isLeaving;
    return !Object().IsActive();
}

void ExplodeReactionChain::SetOff() {
    GetComponent<Ammo>()->DestroyMe();
}

// Called when this charge explodes. It lets go of its enemy, and sets off all charges nearby.
void ExplodeReactionChain::OnDestroyCustom() {
    if (attached) Object().SetParent({}); // or it would go wherever its enemy is going
    attached = false;
    hasStuck = false; // only charges that are stuck can be set off, and the others would do that to this one
    SetOffOthersNearby();
}

// Lets all charges explode that are stuck nearby. Each of them does the same in turn. One in flight has yet to arrive.
void ExplodeReactionChain::SetOffOthersNearby() const {
    for (const Ref<Collider>& collider : Physics::InCircle(Position(), range, LayerMask{"Ammo"})) {
        const Ref<ExplodeReactionChain> other =
            collider ? collider->GetComponentInParent<ExplodeReactionChain>() : nullptr;
        if (other && other->hasStuck) other->SetOff();
    }
}
COMPONENT(ExplodeReactionChain)
