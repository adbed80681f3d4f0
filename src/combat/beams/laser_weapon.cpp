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

// Makes a beam as long as wished, if that isn't too long, and returns its length.
float Stretch(SceneObject& beam, float length) {
    length = std::min(length, kLongestBeam);
    beam.SetLocalScale({beam.LocalScale().x, length, 0});
    return length;
}
}

// This beam ends at the first thing that it meets.
RayHit LaserWeapon::CalculateAndScaleBeamLength(const Ref<SceneObject>& beam, const Ref<SceneObject>& scaled,
                                                Vec2 direction, int beamRange, LayerMask additionalMask) {
    const RayHit hit = Physics::Ray(beam->Position(), direction, float(beamRange), additionalMask | kWalls);
    Stretch(*scaled, hit.distance + kOverlap);
    return hit;
}

// This beam goes through everything that stands before its target. If it doesn't meet the target, it has no length.
RayHit LaserWeapon::CalculateAndScaleBeamLength(const Ref<SceneObject>& beam, const Ref<SceneObject>& scaled,
                                                Vec2 direction, int beamRange,
                                                const Ref<SceneObject>& transfromForCheckCollision,
                                                LayerMask additionalMask) {
    std::array<RayHit, kMostInTheWay> hits;
    const int count = Physics::RayAll(beam->Position(), direction, float(beamRange), additionalMask | kWalls, hits);
    RayHit end;
    for (const RayHit& hit : std::span(hits).first(size_t(count))) {
        if (transfromForCheckCollision != &hit.collider->Object()) continue;
        end = hit;
        break;
    }
    Stretch(*scaled, end.distance + kOverlap);
    return end;
}

// This beam grows out of the muzzle, a little more in each frame. `partOfTheWay`, from 0 to 1, is how much of the way
// to the first thing that it meets it may have by now.
RayHit LaserWeapon::CalculateAndScaleBeamLength(const Ref<SceneObject>& beam, const Ref<SceneObject>& scaled,
                                                Vec2 direction, int beamRange, float& lastLength,
                                                LayerMask additionalMask, float partOfTheWay) {
    const RayHit hit = Physics::Ray(beam->Position(), direction, float(beamRange), additionalMask | kWalls);
    const float mostByNow = (hit.distance + kOverlap) * partOfTheWay;
    float length = std::min(lastLength + kGrowth * Time::Delta(), mostByNow);
    const bool hasYetToBegin = length == 0;
    if (hasYetToBegin) length = lastLength + kFirstLength;
    lastLength = Stretch(*scaled, length);
    return hit;
}

// Replaces the firearm's Start and Update, because a beam has no projectiles and no cadence.
void LaserWeapon::Start() {
    if (!firearmAnimator) firearmAnimator = GetComponent<Animator>();
    FindHolder();
    beamAnimator->SetBool("Visible", false);
    actualShootTime = shootTime;
}

// Fires: the animator of the beam shows a warning, and then lights it up. `shoot` stays set until the shot is over.
void LaserWeapon::InitShoot() {
    shoot = true;
    wasSoundPlayed = false;
    ShowShooting(true);
    beamAnimator->SetBool("Visible", true);
}

// After InitShoot the beam's animator shows a warning, and then lets it burn until its time is over.
void LaserWeapon::Update() {
    const Ref<SceneObject> beam = beamCollider->Object();
    CalculateAndScaleBeamLength(beam, /*scaled=*/beam, shootingDirection, range, {"Player"}); // to a hero or wall
    const bool isWarningOver = beamAnimator->IsIn("Idle");
    if (isWarningOver) Burn();
    const bool isTimeOver = actualShootTime < 0;
    if (isTimeOver) beamAnimator->SetBool("Visible", false); // which lets it go out
    const bool hasGoneOut = HasBurned() && IsBeamOff();
    if (hasGoneOut) CloseShot();
    UpdateSound();
}

// A frame in which the beam hurts. Its collider does that, and stays on until CloseShot.
void LaserWeapon::Burn() {
    beamCollider->SetEnabled(true);
    actualShootTime -= Time::Delta();
}

// Each shot is heard once, when its beam lights up.
void LaserWeapon::UpdateSound() {
    shootSoundTimer -= Time::Delta(); // GunFireSound is silent until it is over
    const bool isLightingUp = beamAnimator->IsIn("IdleStart");
    if (!isLightingUp || wasSoundPlayed) return;
    wasSoundPlayed = true;
    GunFireSound();
}

// The beam no longer hurts, and the gun is ready for the next InitShoot.
void LaserWeapon::CloseShot() {
    actualShootTime = shootTime;
    beamCollider->SetEnabled(false);
    shoot = false;
    ShowShooting(false);
}

// Ends the beam at once, also during its warning.
void LaserWeapon::BreakOff() {
    if (!beamAnimator || !beamCollider) return; // they have gone before it
    beamAnimator->Rebind();
    CloseShot();
}

// Called when frost begins or ends. In the ice there is no beam, and after it the gun waits for its next InitShoot.
void LaserWeapon::OnChangeIsFrozen(bool isFrozen) {
    const Ref<DamageableObjectBase> owner = GetComponentInParent<DamageableObjectBase>(kInactiveToo);
    const bool resistsFrost = owner && (owner->isElite || owner->isBoss);
    if (resistsFrost) return;
    beamCollider->Object().Parent()->SetActive(!isFrozen);
    beamAnimator->SetEnabled(!isFrozen);
    beamAnimator->SetBool("Visible", false);
    beamAnimator->CrossFade("Hidden", 0.1f); // also while it is switched off, so that it is hidden after the ice
    CloseShot();                             // also one that was still a warning: its owner waits for the end
}

bool LaserWeapon::IsBeamOff() const {
    return beamAnimator->IsIn("Hidden") || beamAnimator->IsIn("End");
}

void LaserWeapon::ShowShooting(bool isShooting) const {
    if (firearmAnimator) firearmAnimator->SetBool("Shoot", isShooting);
}
COMPONENT(LaserWeapon)
