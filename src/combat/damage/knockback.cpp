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

// Returns how far a hit of ordinary force pushes a walker of ordinary weight, in units: `kPush` for a level one, and
// the less the steeper it comes. Straight from above or below it is a little less than 0, which draws him back.
float PushDistance(Vec2 velocity) {
    const float speed = velocity.Length();
    if (speed <= 0) return 0;
    const float levelSpeed = std::abs(velocity.x) - std::abs(velocity.y / 10);
    return levelSpeed / speed * kPush;
}
}

// Notes how far the body reaches to its sides, as `onHitWallCheckDistance`, and upward, as `onHitGroundCheckDistance`.
// A hit then pushes it neither into a wall nor off a ledge.
void DamageableObjectEnemy::MeasureBody() {
    if (!thisCollider) thisCollider = GetComponent<Collider>();
    if (const Ref<BoxCollider> box = GetComponent<BoxCollider>()) {
        onHitWallCheckDistance = box->size.x / 2;
        onHitGroundCheckDistance = box->size.y / 2 + box->offset.y;
    }
    if (const Ref<CircleCollider> circle = GetComponent<CircleCollider>()) {
        onHitWallCheckDistance = circle->radius;
        onHitGroundCheckDistance = circle->radius;
    }
}

Vec3 DamageableObjectEnemy::BodyCenter() const {
    const Ref<Collider> body = thisCollider ? thisCollider : GetComponent<Collider>();
    return body ? Vec3(body->Center(), Position().z) : EffectPoint();
}

// Pushes a walker, but neither into a wall nor off its ledge. The higher `massKnockbackModifier`, the less he moves.
void DamageableObjectEnemy::PushWalker(Vec2 velocity, float force) {
    const float fullPush = PushDistance(velocity) * force / massKnockbackModifier;
    if (fullPush == 0 || !std::isfinite(fullPush)) return; // it isn't finite for a walker without weight
    const Vec2 ahead{velocity.x > 0 ? 1.f : -1.f, 0};
    const float distance = PushBeforeWall(ahead, fullPush);
    if (!HasGroundAfterPush(ahead, distance)) return;
    if (thisRigidbody && !thisRigidbody->isKinematic)
        thisRigidbody->MoveTo(Vec2(Position()) + ahead * distance);
    else
        SetPosition(Position() + Vec3(ahead * distance));
}

// Returns how far the walker can be pushed until his side touches a wall. Walls are looked for at the height of his
// middle: at his feet every rise of the ground would be one.
float DamageableObjectEnemy::PushBeforeWall(Vec2 ahead, float fullPush) const {
    const Vec2 middle{Position().x, BodyCenter().y};
    const RayHit wall = Physics::Ray(middle, ahead, fullPush + onHitWallCheckDistance, kWalls);
    return wall ? std::max(0.f, wall.distance - onHitWallCheckDistance) : fullPush;
}

// Returns whether there is ground below the walker's front when he has been pushed so far. A low step is no ledge.
bool DamageableObjectEnemy::HasGroundAfterPush(Vec2 ahead, float distance) const {
    const Vec2 front = Vec2(Position()) + ahead * (distance + onHitWallCheckDistance);
    const Vec2 aboveFront = front + Vec2(0, onHitGroundCheckDistance);
    return bool(Physics::Ray(aboveFront, {0, -1}, onHitGroundCheckDistance + kLowestStep, kGround));
}

// Pushes a flyer, the further the more of its health the hit takes. Ice also lets it drop for a moment.
void DamageableObjectEnemy::PushFlyer(FlyingObject& flyer, int damage, Vec2 velocity, const DamageInfo& info) {
    const bool isIce = info.elementalType == ElementalType::Ice;
    if (isIce) {
        flyer.SetFlying(false);
        StartLastingRoutine(EnableFlyingObject(flyer)); // as soon as it has dropped a little
    }
    const float shareOfHealth = std::min(1.f, float(damage) / float(std::max(1, initialHealth)));
    const float lightness = massKnockbackModifier; // for walkers the same value is their weight
    flyer.hitKnockback->Add(velocity.Unit() * (lightness * shareOfHealth * kFlyerPush));
}

// Lets a flyer that ice has hit drop for two frames, and then fly on, unless the hit has killed, frozen or stunned it.
Routine DamageableObjectEnemy::EnableFlyingObject(Ref<FlyingObject> flyingObject) {
    co_await EndOfFrame();
    co_await EndOfFrame();
    if (isDead) co_return;
    flyingObject->SetFlying(true);
    HoldOrRelease();                                                // stops it again if it is frozen or stunned
    if (IsHeldByFrost(*this)) flyingObject->OnChangeIsFrozen(true); // some fall in ice, instead of hanging in the air
}
