#include "combat/damageable_object_enemy.h"
#include "engine/animation/animator.h"
#include "engine/physics/collider.h"
#include "ui/hud/health_bar.h"

namespace {
constexpr float kLiesFor = 1.6f; // seconds
}

// Lies in pieces for a moment, and is as good as new.
class PracticeDummy : public Component, public IOnKill {
public:
    NEEDS("states: Rises")

    // It falls apart, and can't be hit until it stands again.
    void OnKill() override {
        GetComponent<Collider>()->SetEnabled(false);
        const Ref<DamageableObjectEnemy> dummy = GetComponent<DamageableObjectEnemy>();
        if (dummy->healthBar) dummy->healthBar->Object().SetActive(false);
        CallLater(kLiesFor, [this] { StandUp(); });
    }

private:
    // Makes it as good as new.
    void StandUp() {
        const Ref<DamageableObjectEnemy> dummy = GetComponent<DamageableObjectEnemy>();
        dummy->Health = dummy->initialHealth;
        dummy->isDead = false;
        dummy->SetIsFrozen(false); // it may have fallen in the ice, or dizzy
        dummy->freezeTimer = 0;
        dummy->Stun(false, 0);
        dummy->animator->Play("Rises");
        GetComponent<Collider>()->SetEnabled(true);
    }
};
COMPONENT(PracticeDummy)
