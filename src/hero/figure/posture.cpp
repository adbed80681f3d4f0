// How the figure stands and leans, above its shadow.
#include "engine/physics/physics.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hero/figure/hero_looks.h"

namespace {
// How far the body leans into a run, in degrees, and how fast it gets there and back.
constexpr float kLeanForward = 12, kLean = 8, kLeanOfHer = 0.8f;
constexpr float kLeanSpeed = 360, kStraightenSpeed = 1080;

constexpr float kAnkle = 0.3f, kSink = 0.9f, kSinkSpeed = 14; // units, units, units a second
}

// Runs after the animators, which pose what is below the pivot.
void HeroLooks::LateUpdate() {
    if (isDead || !animParent || !hasBeenInitialized) return;
    PutFeetOnGround();
    LeanIntoRun();
}

// Returns how many degrees the figure leans to the right. That is most while the hero runs forward on the ground.
float HeroLooks::LeanOfRun() const {
    if (isCrouching) return 0;
    const bool runsRight = movementInput > 0;
    const bool runsForward = movementInput != 0 && isOnGround && runsRight == facingRight;
    const float lean = movementInput * (runsForward ? kLeanForward : kLean);
    const bool isFemale = GetMPAdjustedChosenGender() != 0;
    return isFemale ? lean * kLeanOfHer : lean;
}

// Leans the figure little by little to the side where the hero runs, or straightens it when he stops.
void HeroLooks::LeanIntoRun() {
    const float speed = movementInput != 0 ? kLeanSpeed : kStraightenSpeed;
    const Rotation wanted(-LeanOfRun()); // turns are counted to the left
    animParent->SetLocalRotation(animParent->LocalRotation().Toward(wanted, speed * Time::Delta()));
}

// On a slope the hero's box stands on a corner. His figure sinks little by little until its feet are on the ground.
void HeroLooks::PutFeetOnGround() {
    const float gap = isOnGround ? GapBelowBox() : 0;
    sunk = Toward(sunk, gap, kSinkSpeed * Time::Delta());
    figureFeet->SetLocalPosition(-centerPointPosition - Vec3(0, sunk)); // its pivot is in the hero's middle
}

// Returns how far the ground is below the middle of the box.
float HeroLooks::GapBelowBox() const {
    const RayHit ground = Physics::Ray(Position() + Vec3(0, kAnkle), {0, -1}, kAnkle + kSink, whatIsGround);
    return ground ? std::max(0.f, ground.distance - kAnkle) : 0;
}

// Called in each frame. Only a living hero has a shadow, which lies on the ground below him.
void HeroLooks::RaycastShadow() {
    if (!playerShadow) return;
    if (isDead)
        playerShadow->GetComponent<SpriteRenderer>()->materialColor.a = 0;
    else
        PutShadowOn(Physics::Ray(Position(), {0, -1}, 100, whatIsGround).point);
}

// The higher the hero is above the ground, the smaller and fainter his shadow gets.
void HeroLooks::PutShadowOn(Vec2 ground) {
    const float height = std::abs(Position().y - ground.y);
    playerShadow->SetPosition({ground.x, ground.y - 0.1f});
    const float size = std::clamp(3 - height / 3, 1.f, 3.f); // smallest from 6 units up
    playerShadow->SetLocalScale({size, size, size});
    const float alpha = std::clamp(0.7f - height / 20, 0.1f, 0.7f); // faintest from 12 units up
    playerShadow->GetComponent<SpriteRenderer>()->materialColor = Color().WithAlpha(alpha);
}
