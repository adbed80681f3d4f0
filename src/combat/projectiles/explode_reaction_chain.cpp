#include "combat/projectiles/explode_reaction_chain.h"

#include "combat/damage/traits.h"
#include "combat/damageable_object_base.h"
#include "combat/projectiles/ammo.h"
#include "common/object_pool.h"
#include "engine/physics/physics.h"
#include "engine/scenes/scene.h"

void ExplodeReactionChain::Disarm() {
    hasStuck = attached = false;
    enemy = nullptr;
    SetEnabled(false);
}

void ExplodeReactionChain::LieInWait() {
    hasStuck = true;
    SetEnabled(true);
}

void ExplodeReactionChain::StickTo(const Ref<DamageableObjectBase>& target) {
    const Ref<Ammo> charge = GetComponent<Ammo>();
    if (charge->disableInsteadOfDestroy) {
        Ref<OnDisableReturnToPoolContainer> way = GetComponent<OnDisableReturnToPoolContainer>();
        if (!way) way = Object().AddComponent<OnDisableReturnToPoolContainer>();
        way->poolIdx = charge->thisAmmoPoolIdx;
    }
    Object().SetParent(target->Object());
    startPosition = Object().LocalPosition();
    enemy = target;
    attached = true;
    LieInWait();
}

void ExplodeReactionChain::Defuse() {
    Disarm();
    if (const auto way = GetComponent<OnDisableReturnToPoolContainer>())
        way->ChangeParentAndDisable();
    else
        Destroy(Object());
}

void ExplodeReactionChain::Update() {
    if (!attached) return;
    Object().SetLocalPosition(startPosition);
    const Ref<ICanHide> hider = enemy ? enemy->GetComponent<ICanHide>() : nullptr;
    if (!enemy || enemy->isDead || (hider && hider->IsHidden())) SetOff();
}

// The charge explodes when its enemy is deactivated, unless the run is ending. A mine that the pool takes back does not
// explode, because the heroes have left.
void ExplodeReactionChain::Disabled() {
    if (hasStuck && ObjectPool::Get() && (attached ? !Object().GetScene().isLeaving : Object().IsActive())) SetOff();
}

void ExplodeReactionChain::SetOff() {
    GetComponent<Ammo>()->DestroyMe();
}

// A charge that is ending already pays no attention, so each goes off once. One in flight has yet to arrive.
void ExplodeReactionChain::OnDestroyCustom() {
    if (attached) Object().SetParent({}); // or it would go wherever its enemy is going
    hasStuck = attached = false;
    for (const Ref<Collider>& near : Physics::InCircle(Position(), range, LayerMask{"Ammo"}))
        if (const Ref<ExplodeReactionChain> next = near ? near->GetComponentInParent<ExplodeReactionChain>() : nullptr)
            if (next->hasStuck) next->SetOff();
}
COMPONENT(ExplodeReactionChain)
