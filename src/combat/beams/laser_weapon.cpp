#include "combat/beams/laser_weapon.h"

#include "combat/damageable_object_base.h"
#include "engine/animation/animator.h"
#include "engine/time.h"

namespace {
constexpr float kLongestBeam = 60;
constexpr float kOverlap = 0.1f;  // with what it meets, so that the two touch
constexpr float kGrowth = 42;     // units a second
constexpr float kFirstLength = 2; // of a beam that begins to grow
constexpr size_t kMostInTheWay = 32;

float Stretch(SceneObject& beam, float length) {
    length = std::min(length, kLongestBeam);
    beam.SetLocalScale({beam.LocalScale().x, length, 0});
    return length;
}
}

RayHit LaserWeapon::CalculateAndScaleBeamLength(const Ref<SceneObject>& beam, const Ref<SceneObject>& scaled,
                                                Vec2 direction, int beamRange, LayerMask additionalMask) {
    RayHit hit = Physics::Ray(beam->Position(), direction, float(beamRange), additionalMask | kWalls);
    Stretch(*scaled, hit.distance + kOverlap);
    return hit;
}

RayHit LaserWeapon::CalculateAndScaleBeamLength(const Ref<SceneObject>& beam, const Ref<SceneObject>& scaled,
                                                Vec2 direction, int beamRange, const Ref<SceneObject>& wanted,
                                                LayerMask additionalMask) {
    std::array<RayHit, kMostInTheWay> hits;
    const auto end =
        hits.begin() + Physics::RayAll(beam->Position(), direction, float(beamRange), additionalMask | kWalls, hits);
    const auto found = std::find_if(hits.begin(), end, [&](RayHit& one) { return wanted == &one.collider->Object(); });
    const RayHit hit = found == end ? RayHit() : *found;
    Stretch(*scaled, hit.distance + kOverlap);
    return hit;
}

RayHit LaserWeapon::CalculateAndScaleBeamLength(const Ref<SceneObject>& beam, const Ref<SceneObject>& scaled,
                                                Vec2 direction, int beamRange, float& lastLength,
                                                LayerMask additionalMask, float partOfTheWay) {
    RayHit hit = Physics::Ray(beam->Position(), direction, float(beamRange), additionalMask | kWalls);
    const float length = std::min(lastLength + kGrowth * Time::Delta(), (hit.distance + kOverlap) * partOfTheWay);
    lastLength = Stretch(*scaled, length == 0 ? lastLength + kFirstLength : length);
    return hit;
}

// Replaces the firearm's Start and Update, because a beam has no projectiles and no cadence.
void LaserWeapon::Start() {
    if (!firearmAnimator) firearmAnimator = GetComponent<Animator>();
    FindHolder();
    beamAnimator->SetBool("Visible", false);
    actualShootTime = shootTime;
}

void LaserWeapon::InitShoot() {
    shoot = true;
    wasSoundPlayed = false;
    ShowShooting(true);
    beamAnimator->SetBool("Visible", true);
}

void LaserWeapon::Update() {
    const Ref<SceneObject> beam = beamCollider->Object();
    CalculateAndScaleBeamLength(beam, beam, shootingDirection, range, {"Player"});
    if (beamAnimator->IsIn("Idle")) {
        beamCollider->SetEnabled(true);
        actualShootTime -= Time::Delta();
    }
    if (actualShootTime < 0) beamAnimator->SetBool("Visible", false);
    if (IsBeamOff() && beamCollider->IsEnabled()) CloseShot();
    shootSoundTimer -= Time::Delta();
    if (beamAnimator->IsIn("IdleStart") && !std::exchange(wasSoundPlayed, true)) GunFireSound();
}

void LaserWeapon::CloseShot() {
    actualShootTime = shootTime;
    beamCollider->SetEnabled(false);
    shoot = false;
    ShowShooting(false);
}

void LaserWeapon::BreakOff() {
    if (!beamAnimator || !beamCollider) return; // they have gone before it
    beamAnimator->Rebind();
    CloseShot();
}

void LaserWeapon::OnChangeIsFrozen(bool isFrozen) {
    const Ref<DamageableObjectBase> owner = GetComponentInParent<DamageableObjectBase>(kInactiveToo);
    if (owner && (owner->isElite || owner->isBoss)) return;
    beamCollider->Object().Parent()->SetActive(!isFrozen);
    beamAnimator->SetEnabled(!isFrozen);
    beamAnimator->SetBool("Visible", false);
    beamAnimator->CrossFade("Hidden", 0.1f);
    CloseShot(); // also one that was still a warning: its owner waits for the end
}

bool LaserWeapon::IsBeamOff() const {
    return beamAnimator->IsIn("Hidden") || beamAnimator->IsIn("End");
}

void LaserWeapon::ShowShooting(bool isShooting) const {
    if (firearmAnimator) firearmAnimator->SetBool("Shoot", isShooting);
}
COMPONENT(LaserWeapon)
