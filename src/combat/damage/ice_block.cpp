#include "combat/damage/kinds.h"
#include "combat/damageable_object_enemy.h"
#include "common/parts/effects.h"
#include "engine/physics/collider.h"
#include "engine/render/sprite_renderer.h"

namespace {
constexpr Vec2 kThickness{1, 0.3f}; // on top of the collider, which arms and hats stick out of
constexpr float kThin = 0.5f;       // how much is seen of ice that only slows, so that nobody feels safe
}

// The ice round a frozen enemy: one picture for all, stretched to fit. It bursts when its enemy dies in it.
class IceBlock : public Component, public IOnKill {
public:
    Ref<SceneObject> shatter; // a template
    Vec2 inside{1, 1};        // the size that its picture holds as it is drawn
    FIELDS(shatter, inside)

    // The enemy's ice is switched on when frost begins.
    void Enabled() override {
        enemy_ = GetComponentInParent<DamageableObjectEnemy>();
        GetComponent<SpriteRenderer>()->color.a = IsHeldByFrost(*enemy_) ? 1 : kThin;
        LateUpdate(); // fits it before it is seen
    }

    // Fits the block in every frame, because a turret turns in it, and grows as it comes out of its wall. The block
    // stays upright and as large as the body, however its parent is turned, mirrored or scaled.
    void LateUpdate() override {
        const Vec3 parentScale = Object().Parent()->WorldScale();
        const bool isParentFlat = parentScale.x * parentScale.y == 0;
        if (!enemy_->thisCollider || isParentFlat) return;
        const Rect body = enemy_->thisCollider->Bounds();
        const Vec2 size = Vec2(body.width, body.height) + kThickness;
        SetPosition(enemy_->BodyCenter());
        Object().SetWorldRotation(Rotation(0));
        Object().SetLocalScale(
            {size.x / inside.x / std::abs(parentScale.x), size.y / inside.y / std::abs(parentScale.y), 1});
    }

    // The ice bursts.
    void OnKill() override {
        Effects::Show(shatter, Position());
        Object().SetActive(false);
    }

private:
    Ref<DamageableObjectEnemy> enemy_;
};
COMPONENT(IceBlock)
