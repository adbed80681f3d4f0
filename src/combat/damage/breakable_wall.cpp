#include "combat/damageable_object_base.h"

// Says how much it still bears by its cracks, in place of a health bar.
class BreakableWall : public Component, public IOnDamage {
public:
    std::vector<Ref<SceneObject>> cracks; // they appear one after the other, the first with the first hit
    FIELDS(cracks)

    void Start() override {
        for (const Ref<SceneObject>& crack : cracks) crack->SetActive(false);
    }

    // With three cracks the second one appears when a third of the health is lost.
    void OnDamage() override {
        const float lostHealth = 1 - GetComponent<DamageableObjectBase>()->getHealthPercentage();
        for (size_t i = 0; i < cracks.size(); ++i) cracks[i]->SetActive(lostHealth > float(i) / float(cracks.size()));
    }
};
COMPONENT(BreakableWall)
