#include "enemies/shooters/railgun.h"

#include "combat/damage/deal_damage_on_contact.h"
#include "common/parts/effects.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/physics.h"
#include "engine/render/particle_system.h"
#include "hero/platformer_character_2d.h"
#include "presentation/particle_system_auto_destroy.h"

namespace {
constexpr float kRailRange = 100;        // units
constexpr float kRailWarningEnds = 0.9f; // of its animation
constexpr float kRailFlashLasts = 0.4f;  // seconds
constexpr float kRailPush = 40;          // units a second
}

void Railgun::Start() {
    dealDamageOnContact = GetComponentInChildren<DealDamageOnContact>(kInactiveToo);
    dealDamageOnContact->SetEnabled(false);
    beamCollider = railGun->GetComponentInChildren<Collider>(kInactiveToo);
    beamAnimator = railGun->GetComponentInChildren<Animator>(kInactiveToo);
    beamAnimator->keepState = true;
    Effects::Prepare(laserHitParticleSystem, 2 * Effects::kFew);
}

void Railgun::InitShoot() {
    railGun->SetActive(true);
    isShooting = true;
    if (startEventEmitter) startEventEmitter->Play();
    if (loopEventEmitter && !loopEventEmitter->IsPlaying()) loopEventEmitter->Play();
}

// A shot is one pass of the beam's animator, from "Warning" over "Fire" to "Hidden". EndShot rewinds that.
void Railgun::Update() {
    if (!isShooting) return;
    const bool isWarningOver = beamAnimator->IsIn("Warning") && beamAnimator->StateTime() >= kRailWarningEnds;
    if (isWarningOver) Discharge();
    if (beamAnimator->IsIn("Fire")) SwitchBeamOn();

    const bool hasHitHero = dealDamageOnContact->IsEnabled() && dealDamageOnContact->hitPlayer;
    if (hasHitHero) ReactToHit();
    const bool isOver = beamAnimator->IsEnabled() && beamAnimator->IsIn("Hidden");
    if (isOver) EndShot();
}

// Called in the last frames of the warning. The owner shows the shot, and the beam becomes dangerous.
void Railgun::Discharge() {
    const bool isOwnerShowingShot = parentAnimator->State().name == "Shooting";
    if (isOwnerShowingShot) return;
    if (parentAnimator->HasParameter("Shoot")) parentAnimator->SetTrigger("Shoot");
    if (!hasFlashed) BecomeDangerous();
}

void Railgun::OnKill() {
    if (isShooting) EndShot();
}

void Railgun::BecomeDangerous() {
    hasFlashed = true;
    Flash();
    beamCollider->SetEnabled(true);
    dealDamageOnContact->SetEnabled(true);
    dealDamageOnContact->damageVelocity = Direction() * kRailPush; // the first hit pushes, too
}

// Shows the flash at the muzzle: a copy of the inactive effect that stands there in the scene.
void Railgun::Flash() {
    shootParticles = Instantiate(railGunParticlesPrefab, railGunParticlesPrefab->Position(),
                                 railGunParticlesPrefab->WorldRotation());
    shootParticles->SetParent(railGun->Parent());
    shootParticles->SetActive(true);
    const Ref<ParticleSystemAutoDestroy> ending = shootParticles->GetComponent<ParticleSystemAutoDestroy>();
    ending->detachUponDestruction = true;
    ending->autoDestructionDelay = kRailFlashLasts;
    shootParticles->GetComponent<ParticleSystem>()->Play();
}

// Called in each frame in which the beam fires. In the first one it also shows where the beam meets walls.
void Railgun::SwitchBeamOn() {
    beamCollider->Object().SetActive(true);
    if (hasMarkedWalls) return;
    hasMarkedWalls = true;
    for (const Vec2 point : GetWallCollisionPoints()) Effects::Show(laserHitParticleSystem, point);
}

// Called when the beam has struck a hero, who must be the one nearest to it. Its next hit pushes in his direction.
void Railgun::ReactToHit() {
    dealDamageOnContact->hitPlayer = false; // until the next hit
    const auto& heroes = SessionData::FindInstance()->activePlayers;
    if (heroes.empty()) return;
    const auto distance = [&](const Ref<PlatformerCharacter2D>& hero) { return DistanceToBeam(*hero); };
    const Vec2 struck = std::ranges::min(heroes, {}, distance)->playerCenter->Position();
    Effects::Show(laserHitParticleSystem, struck);
    const Vec2 fromGun = struck - Vec2(railGunPivotTransform->Position());
    dealDamageOnContact->damageVelocity = fromGun.Unit() * kRailPush;
}

float Railgun::DistanceToBeam(const PlatformerCharacter2D& hero) const {
    const Vec2 way = hero.playerCenter->Position() - railGunPivotTransform->Position(), beam = Direction();
    return std::abs(way.x * beam.y - way.y * beam.x);
}

// Switches the beam and its sound off, and gets everything ready for the next shot.
void Railgun::EndShot() {
    beamAnimator->Rebind();
    beamCollider->Object().SetActive(false);
    dealDamageOnContact->SetEnabled(false);
    railGun->SetActive(false);
    shootParticles = nullptr;
    hasFlashed = hasMarkedWalls = isShooting = false;
    if (loopEventEmitter && loopEventEmitter->IsPlaying()) {
        loopEventEmitter->AllowFadeout = false;
        loopEventEmitter->Stop(true);
    }
    if (stopEventEmitter) stopEventEmitter->Play();
}

Vec2 Railgun::Direction() const {
    return Vec2(railGun->Position() - railGunPivotTransform->Position()).Unit();
}

// Returns where the beam goes into walls and, found by a ray from its far end back to the gun, where it comes out.
std::vector<Vec2> Railgun::GetWallCollisionPoints() const {
    const Vec2 gun = railGunPivotTransform->Position(), beam = Direction();
    const Vec2 farEnd = gun + beam * kRailRange;
    std::vector<Vec2> points;
    for (const RayHit& hit : Physics::RayAll(gun, beam, kRailRange, kWalls)) points.push_back(hit.point);
    for (const RayHit& hit : Physics::RayAll(farEnd, -beam, kRailRange, kWalls)) points.push_back(hit.point);
    return points;
}
COMPONENT(Railgun)
