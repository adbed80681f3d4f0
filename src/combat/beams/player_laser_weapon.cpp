#include "combat/beams/player_laser_weapon.h"

#include "combat/beams/damage_enemy_over_time.h"
#include "combat/beams/laser_sight.h"
#include "combat/player_weapon_controller.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kOpening = 3;      // a second, of the way that a growing beam may have
constexpr float kBite = 0.5f;      // units into an enemy, so that one who backs away is still in the beam a frame later
constexpr float kShortest = 0.01f; // units
constexpr float kDimmest = 0.6f;   // of its flickering light
}

void PlayerLaserWeapon::Start() {
    isPlayerWeapon = true;
    LaserWeapon::Start();
    CountClip();
    gunClipSize = actualClipSize;
    AddElementalToColorableList();
    HideGunFireLight();
    sight = GetComponentInChildren<LaserSight>(kInactiveToo);

    beams = {{beamCollider, beamCollider->GetComponent<DamageEnemyOverTime>(), beamAnimator}};
    for (size_t i = 0; i < additionalBeamCollider.size(); ++i)
        beams.push_back({additionalBeamCollider[i], additionalBeamCollider[i]->GetComponent<DamageEnemyOverTime>(),
                         additionalBeamAnimator.at(i)});
    for (const Beam& beam : beams) {
        beam.zone->damageCooldown = fireRate > 0 ? 1 / fireRate : shootTime;
        beam.zone->damageInfo.weaponType = weaponType;
        for (const Ref<ParticleSystem>& sparks : beam.collider->GetComponentsInChildren<ParticleSystem>(kInactiveToo))
            if (!std::ranges::count(colorableParticleSystems,
                                    sparks->Object().Parent()->GetComponent<ParticleSystem>()))
                colorableParticleSystems.push_back(sparks);
    }
    SetDamage(damage);
    EndShot();
}

void PlayerLaserWeapon::SetDamage(int tDamage) {
    damage = tDamage;
    for (const Beam& beam : beams) beam.zone->SetDamage(damage);
}

// Ends a shot in the middle of which the gun was put away.
void PlayerLaserWeapon::Disabled() {
    EndShot();
}

void PlayerLaserWeapon::Update() {
    Tint();
    if (isReloading || !player->isInControl) shoot = isAccelerating = false;
    if (!shoot) player->playerWeaponController->FollowAim(*this);
    if (!beamAnimator->IsIn("Hidden")) MeasureBeams();

    if (shoot)
        Burn();
    else if (isAccelerating)
        WarmUp();
    else
        Cool();
    // A tap may be over before the beam was ever hot.
    if (isFiring && IsBeamOff() && (beamCollider->IsEnabled() || !shoot)) EndShot();

    if (actualShootTime <= 0) actualClipSize = 0;
    if (actualClipSize <= 0) {
        shoot = false;
        StartReloading();
    }
    Flicker();
}

void PlayerLaserWeapon::Tint() {
    ColorElementalSprites();
    if (gunLightColor.a == 0) return;
    for (const Ref<ParticleSystem>& sparks : colorableParticleSystems) sparks->startColor = gunLightColor;
}

void PlayerLaserWeapon::MeasureBeams() {
    scalingTime = std::min(scalingTime + kOpening * Time::Delta(), 1.f);
    const LayerMask stoppers = isPiercing ? LayerMask() : LayerMask{"Enemy"};
    const float lengthBefore = lastBeamLength;
    for (const Beam& one : beams) {
        const Ref<SceneObject> beam = one.collider->Object();
        const bool isMain = one.collider == beamCollider;
        const float turn = isMain ? 0 : beam->Parent()->LocalRotation().Degrees() - 90;
        const Vec2 way = Rotation(player->facingRight ? turn : -turn) * shootingDirection;
        float length = lengthBefore;
        const RayHit hit = timeScalingLaser
                               ? CalculateAndScaleBeamLength(beam, beam, way, range, length, stoppers, scalingTime)
                               : CalculateAndScaleBeamLength(beam, beam, way, range, stoppers);
        if (!timeScalingLaser) length = hit.distance;
        lastBeamLength = isMain ? length : std::max(lastBeamLength, length);
        if (hit && stoppers.Has(hit.collider->Object().layer) && length >= hit.distance)
            beam->SetLocalScale(beam->LocalScale() + Vec3(0, kBite));
        BurnFromHand(*one.collider, way.Unit(), stoppers);
        if (isMain)
            for (const Ref<SpriteRenderer>& tiles : additionalResizableSprites)
                tiles->size.x = std::max(length, kShortest);
    }
    if (additionalLineGraphics)
        additionalLineGraphics->SetActive(!additionalSpritesOnlyInIdle || beamAnimator->IsIn("Idle"));
}

// Heroes run through enemies, so whoever stands between hand and muzzle burns too. A wall there keeps the beam in.
void PlayerLaserWeapon::BurnFromHand(Collider& zone, Vec2 way, LayerMask stoppers) const {
    SceneObject& beam = zone.Object();
    const float barrel = std::max(0.f, way.Dot(Vec2(beam.Position() - Position())));
    const Vec2 hand = Vec2(beam.Position()) - way * barrel;
    if (const RayHit stop = Physics::Ray(hand, way, barrel, stoppers | kWalls))
        beam.SetLocalScale({beam.LocalScale().x, kWalls.Has(stop.collider->Object().layer) ? kShortest : kBite, 0});
    const float back = barrel / beam.LocalScale().y;
    BoxCollider& box = dynamic_cast<BoxCollider&>(zone);
    box.size.y = 1 + back;
    box.offset.y = (1 - back) / 2;
}

void PlayerLaserWeapon::ShowBeams(bool isVisible) const {
    for (const Beam& beam : beams) {
        beam.animator->SetBool("Visible", isVisible);
        beam.animator->ResetTrigger("Start");
    }
    if (sight && handHolding != kSecondOfPair) sight->Show(!isVisible);
}

// The beam is seen, thin and harmless, until the gun is charged.
void PlayerLaserWeapon::WarmUp() {
    if (beamAnimator->GetBool("Visible")) return;
    MeasureBeams();
    ShowBeams(true);
}

void PlayerLaserWeapon::BeginShot() {
    isFiring = true;
    ShowShooting(true);
    for (const Beam& beam : beams) {
        beam.zone->SetEnabled(true);
        beam.animator->SetTrigger("Start");
    }
    GunFireSound();
    PlayerImpactEffect();
}

void PlayerLaserWeapon::Burn() {
    if (!isFiring) BeginShot();
    timeSinceShot = 0;
    GunFireLightActive();
    if (beamAnimator->IsIn("Hidden")) WarmUp();
    if (!beamAnimator->IsIn("Idle")) return;
    for (const Beam& beam : beams) beam.collider->SetEnabled(true);
    actualShootTime -= Time::Delta();
    CountClip();
    if (!Time::IsPaused()) ApplyShake();
}

void PlayerLaserWeapon::Cool() {
    lastBeamLength = scalingTime = 0;
    ShowBeams(false);
    GunFireLightFade();
    if (additionalLineGraphics) additionalLineGraphics->SetActive(false);
    if (actualClipSize < 1 || isReloading) return;
    actualShootTime = std::min(actualShootTime + coolingTimeModifier * Time::Delta(), FullBeam(player));
    CountClip();
}

void PlayerLaserWeapon::EndShot() {
    lastBeamLength = scalingTime = 0;
    for (const Beam& beam : beams) {
        if (!beam.collider) continue; // it goes with the gun
        beam.collider->SetEnabled(false);
        beam.zone->SetEnabled(false);
    }
    shoot = isFiring = false;
    ShowShooting(false);
}

void PlayerLaserWeapon::Flicker() {
    FadeGlow(!Time::IsPaused() && isFiring ? Random(kDimmest, 1.f) : 1);
    timeSinceShot += Time::Delta();
    shootSoundTimer -= Time::Delta();
}

float PlayerLaserWeapon::Reload(bool animate) {
    const bool wasOverheated = actualClipSize <= 0;
    const float progress = Firearm::Reload(animate);
    if (progress < 1) return progress;
    if (wasOverheated && hasAmmoShell) AmmoShellInstantiate(); // the burnt-out cell
    actualShootTime = FullBeam(player);
    isAccelerating = timeScalingLaser;
    actualAccelerationTime = accelerationTime;
    return progress;
}

int PlayerLaserWeapon::GetDPS(const Ref<PlatformerCharacter2D>& hero) const {
    const float beam = FullBeam(hero), round = reloadTime / ReloadSpeedOnPaper(*hero) + beam;
    if (round <= 0) return 0;
    return int(beam * fireRate * float(damage * numberOfBullets) / round) * (handHolding == kPair ? 2 : 1);
}
COMPONENT(PlayerLaserWeapon)
