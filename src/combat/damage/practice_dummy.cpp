#include "combat/damageable_object_enemy.h"
#include "engine/animation/animator.h"
#include "engine/physics/collider.h"
#include "ui/health_bar.h"

namespace {
constexpr float kLies = 1.6f; // seconds
}

// Lies in pieces for a moment, and is as good as new.
class PracticeDummy : public Component, public IOnKill {
public:
    void OnKill() override {
        GetComponent<Collider>()->SetEnabled(false);
        if (const Ref<HealthBar> bar = GetComponent<DamageableObjectEnemy>()->healthBar) bar->Object().SetActive(false);
        CallLater(kLies, [this] { StandUp(); });
    }

private:
    void StandUp() {
        const Ref<DamageableObjectEnemy> model = GetComponent<DamageableObjectEnemy>();
        model->Health = model->initialHealth;
        model->isDead = false;
        model->animator->SetTrigger("StandUp");
        GetComponent<Collider>()->SetEnabled(true);
    }
};
COMPONENT(PracticeDummy)
