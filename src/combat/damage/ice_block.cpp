#include "combat/damage/effects.h"
#include "combat/damageable_object_enemy.h"
#include "engine/physics/collider.h"

namespace {
constexpr Vec2 kThickness{1, 0.3f}; // on top of the collider, which arms and hats stick out of
}

// The ice round a frozen enemy: one picture for all, stretched to fit. It bursts when its enemy dies in it.
class IceBlock : public Component, public IOnKill {
public:
    Ref<SceneObject> shatter; // a template
    Vec2 inside{1, 1};        // the size that its picture holds as it is drawn
    FIELDS(shatter, inside)

    void Enabled() override {
        const Ref<DamageableObjectEnemy> enemy = GetComponentInParent<DamageableObjectEnemy>();
        if (!enemy->thisCollider) return;
        const Rect body = enemy->thisCollider->Bounds();
        const Vec2 size = Vec2(body.width, body.height) + kThickness;
        const Vec3 above = Object().Parent()->WorldScale();
        SetPosition(enemy->BodyCenter());
        Object().SetWorldRotation(Rotation(0));
        Object().SetLocalScale({size.x / inside.x / std::abs(above.x), size.y / inside.y / std::abs(above.y), 1});
    }

    void OnKill() override {
        DamageEffects::Show(shatter, Position());
        Object().SetActive(false);
    }
};
COMPONENT(IceBlock)
