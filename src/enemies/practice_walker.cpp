#include "combat/damage/deal_damage_on_contact.h"
#include "common/layers.h"
#include "enemies/parts/flippable_object.h"
#include "engine/animation/animator.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"

namespace {
constexpr float kAhead = 1.05f; // units from its middle, a little beyond its body: where it feels for walls and edges
constexpr float kKnee = 0.9f;   // what is no higher or deeper there is a slope
}

// Walks to and fro, and turns at walls and edges.
class PracticeWalker : public Component, public IDisableOnFreeze, public IDisableOnStun, public IOnKill {
public:
    float speed = 3; // units a second
    FIELDS(speed)

    void FixedUpdate() override {
        FlippableObject& facing = *GetComponent<FlippableObject>();
        const Vec2 knee = Vec2(Position()) + Vec2(0, kKnee), ahead{facing.GetDirectionSign(), 0};
        const bool isBlocked = Physics::Ray(knee, ahead, kAhead, kWalls) || !IsGroundBelow(knee + ahead * kAhead);
        if (isBlocked && IsGroundBelow(knee)) facing.Flip();
        GetComponent<Body>()->velocity.x = isBlocked ? 0 : ahead.x * speed;
        GetComponent<Animator>()->SetBool("Walk", true);
    }

    void OnKill() override { GetComponentInChildren<DealDamageOnContact>()->SetEnabled(false); }

private:
    static bool IsGroundBelow(Vec2 knee) { return bool(Physics::Ray(knee, {0, -1}, 2 * kKnee, kGround)); }
};
COMPONENT(PracticeWalker)
