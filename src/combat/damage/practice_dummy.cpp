#include "combat/damageable_object_enemy.h"
#include "engine/animation/animator.h"
#include "engine/physics/collider.h"
#include "ui/hud/health_bar.h"

namespace {
constexpr float kLies = 1.6f; // seconds
}

// Lies in pieces for a moment, and is as good as new.
class PracticeDummy : public Component, public IOnKill {
public:
    NEEDS("states: Rises")
    void OnKill() override {
        GetComponent<Collider>()->SetEnabled(false);
        const Ref<DamageableObjectEnemy> model = GetComponent<DamageableObjectEnemy>();
        if (model->healthBar) model->healthBar->Object().SetActive(false);
        CallLater(kLies, [this] { StandUp(); });
    }

private:
    void StandUp() {
        const Ref<DamageableObjectEnemy> model = GetComponent<DamageableObjectEnemy>();
        model->Health = model->initialHealth;
        model->isDead = false;
        model->SetIsFrozen(false); // it may have fallen in the ice, or dizzy
        model->freezeTimer = 0;
        model->Stun(false, 0);
        model->animator->Play("Rises");
        GetComponent<Collider>()->SetEnabled(true);
    }
};
COMPONENT(PracticeDummy)
