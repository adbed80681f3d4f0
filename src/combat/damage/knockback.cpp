#include "combat/damage/kinds.h"
#include "combat/damageable_object_enemy.h"
#include "common/layers.h"
#include "enemies/flying_object.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"

namespace {
constexpr float kPush = 0.5f;       // units
constexpr float kLowestStep = 0.5f; // nobody is pushed over a deeper edge
constexpr float kFlyerPush = 50;    // units a second, for a hit that takes all its health

// Returns how far a hit of ordinary force pushes a walker of ordinary weight: less from above or below than level.
float PushDistance(Vec2 velocity) {
    const float speed = velocity.Length();
    return speed > 0 ? (std::abs(velocity.x) - std::abs(velocity.y / 10)) / speed * kPush : 0;
}
}

void DamageableObjectEnemy::MeasureBody() {
    if (!thisCollider) thisCollider = GetComponent<Collider>();
    if (const Ref<BoxCollider> box = GetComponent<BoxCollider>()) {
        onHitWallCheckDistance = box->size.x / 2;
        onHitGroundCheckDistance = box->size.y / 2 + box->offset.y;
    }
    if (const Ref<CircleCollider> circle = GetComponent<CircleCollider>())
        onHitWallCheckDistance = onHitGroundCheckDistance = circle->radius;
}

Vec3 DamageableObjectEnemy::BodyCenter() const {
    const Ref<Collider> body = thisCollider ? thisCollider : GetComponent<Collider>();
    return body ? Vec3(body->Center(), Position().z) : EffectPoint();
}

// Pushes a walker neither into a wall nor off its ledge. Walls are looked for at the height of its middle: at its feet
// every rise of the ground would be one.
void DamageableObjectEnemy::PushWalker(Vec2 velocity, float force) {
    float distance = PushDistance(velocity) * force / massKnockbackModifier;
    if (distance == 0 || !std::isfinite(distance)) return;
    const Vec2 feet = Position(), ahead{velocity.x > 0 ? 1.f : -1.f, 0};
    const Vec2 middle{feet.x, BodyCenter().y};
    if (const RayHit wall = Physics::Ray(middle, ahead, distance + onHitWallCheckDistance, kWalls))
        distance = std::max(0.f, wall.distance - onHitWallCheckDistance);
    const Vec2 above = feet + ahead * (distance + onHitWallCheckDistance) + Vec2(0, onHitGroundCheckDistance);
    if (!Physics::Ray(above, {0, -1}, onHitGroundCheckDistance + kLowestStep, kGround)) return;
    if (thisRigidbody && !thisRigidbody->isKinematic)
        thisRigidbody->MoveTo(feet + ahead * distance);
    else
        SetPosition(Position() + Vec3(ahead * distance));
}

// Ice takes it out of the air for a moment.
void DamageableObjectEnemy::PushFlyer(FlyingObject& flyer, int damage, Vec2 velocity, const DamageInfo& info) {
    if (info.elementalType == ElementalType::Ice) {
        flyer.SetFlying(false);
        StartLastingRoutine(EnableFlyingObject(flyer));
    }
    const float share = std::min(1.f, float(damage) / float(std::max(1, initialHealth)));
    flyer.hitKnockback->Add(velocity.Unit() * (massKnockbackModifier * share * kFlyerPush));
}

Routine DamageableObjectEnemy::EnableFlyingObject(Ref<FlyingObject> flyingObject) {
    co_await EndOfFrame();
    co_await EndOfFrame();
    if (isDead) co_return;
    flyingObject->SetFlying(true);
    HoldStill(); // the same hit may have frozen or stunned it, and that goes on
    if (IsHeldByFrost(*this)) flyingObject->OnChangeIsFrozen(true);
}
