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
constexpr float kIntoEnemy = 0.5f; // units into an enemy, so that one who backs away is still in the beam a frame later
constexpr float kShortest = 0.01f; // units
constexpr float kDimmest = 0.6f;   // of its flickering light

// A beam that was stopped before it came out of the muzzle is hardly seen, but it still reaches into an enemy.
void EndAtMuzzle(SceneObject& beam, const RayHit& stop) {
    const bool isWall = kWalls.Has(stop.collider->Object().layer);
    const float lengthLeft = isWall ? kShortest : kIntoEnemy;
    beam.SetLocalScale({beam.LocalScale().x, lengthLeft, 0});
}
}

void PlayerLaserWeapon::Start() {
    isPlayerWeapon = true;
    LaserWeapon::Start(); // which gives it its full time to burn
    CountShotsLeft();
    gunClipSize = actualClipSize;
    AddElementalToColorableList();
    HideGunFireLight();
    sight = GetComponentInChildren<LaserSight>(kInactiveToo);
    FindBeams();
    EndShot();
}

void PlayerLaserWeapon::FindBeams() {
    beams.clear();
    AddBeam(beamCollider, beamAnimator);
    for (size_t i = 0; i < additionalBeamCollider.size(); ++i)
        AddBeam(additionalBeamCollider[i], additionalBeamAnimator.at(i));
    SetDamage(damage); // which the beams don't know yet
}

// A beam hurts as often as the gun would fire; without a rate of fire, once in a whole clip.
void PlayerLaserWeapon::AddBeam(const Ref<Collider>& collider, const Ref<Animator>& animator) {
    const Ref<DamageEnemyOverTime> zone = collider->GetComponent<DamageEnemyOverTime>();
    zone->damageCooldown = fireRate > 0 ? 1 / fireRate : shootTime;
    zone->damageInfo.weaponType = weaponType;
    beams.push_back({collider, zone, animator});
    AddColorableSparksOf(*collider);
}

// Notes the beam's sparks as some that take the colour of the hero's element. Sparks on other sparks keep their own.
void PlayerLaserWeapon::AddColorableSparksOf(const Collider& beam) {
    for (const Ref<ParticleSystem>& sparks : beam.GetComponentsInChildren<ParticleSystem>(kInactiveToo)) {
        const Ref<ParticleSystem> parent = sparks->Object().Parent()->GetComponent<ParticleSystem>();
        const bool areOnOtherSparks = std::ranges::count(colorableParticleSystems, parent) > 0; // which come first
        if (!areOnOtherSparks) colorableParticleSystems.push_back(sparks);
    }
}

void PlayerLaserWeapon::SetDamage(int tDamage) {
    damage = tDamage;
    for (const Beam& beam : beams) beam.zone->SetDamage(damage);
}

// Ends a shot in the middle of which the gun was put away.
void PlayerLaserWeapon::Disabled() {
    EndShot();
}

// A frame of the gun: it aims, does what the trigger asks for, and reloads if that has emptied it.
void PlayerLaserWeapon::Update() {
    Tint();
    const bool mayFire = !isReloading && player->isInControl;
    if (!mayFire) shoot = isAccelerating = false;
    Aim();
    FollowTrigger();
    if (IsShotOver()) EndShot();
    ReloadIfEmpty();
    FadeGlow(Flicker());
    timeSinceShot += Time::Delta(); // after FadeGlow, so that a shot is seen at its brightest
    shootSoundTimer -= Time::Delta();
}

// Turns the gun, and its beams if they are seen, to where the hero aims.
void PlayerLaserWeapon::Aim() {
    if (!shoot) player->playerWeaponController->FollowAim(*this); // each request for a shot aims by itself
    const bool areBeamsSeen = !beamAnimator->IsIn("Hidden");
    if (areBeamsSeen) StretchBeams();
}

// The hero's controller has set `shoot`, or `isAccelerating` while the gun charges. At rest the gun cools.
void PlayerLaserWeapon::FollowTrigger() {
    if (shoot) {
        if (!isFiring) BeginShot();
        KeepFiring();
    } else if (isAccelerating) {
        LetBeamsAppear();
    } else {
        PutOut();
        Cool();
    }
}

// The clip is empty when its time (`actualShootTime`) or its shots (`actualClipSize`) are used up.
void PlayerLaserWeapon::ReloadIfEmpty() {
    if (actualShootTime <= 0) actualClipSize = 0;
    const bool isEmpty = actualClipSize <= 0;
    if (!isEmpty) return;
    shoot = false;
    StartReloading(); // unless that has begun
}

// A shot is over when its beam has gone out. But with the trigger pulled, a beam that is off may have yet to light up.
bool PlayerLaserWeapon::IsShotOver() const {
    if (!isFiring || !IsBeamOff()) return false;
    const bool isTriggerReleased = !shoot;
    return HasBurned() || isTriggerReleased;
}

// The hero's element colours the gun and the beam's sparks.
void PlayerLaserWeapon::Tint() {
    ColorElementalSprites();
    const bool hasColor = gunLightColor.a != 0;
    if (!hasColor) return;
    for (const Ref<ParticleSystem>& sparks : colorableParticleSystems) sparks->startColor = gunLightColor;
}

// Called when the beams appear, and in each frame in which they are seen. Each reaches to what stops it. The beams of
// some guns have yet to grow so long, and come a little closer to that with each call.
void PlayerLaserWeapon::StretchBeams() {
    scalingTime = std::min(scalingTime + kOpening * Time::Delta(), 1.f); // the part of their way that they may have
    float longest = 0;
    for (const Beam& beam : beams) {
        const float length = StretchBeam(beam);
        longest = std::max(longest, length);
        const bool isMain = beam.collider == beamCollider;
        if (isMain) StretchTiles(length);
    }
    lastBeamLength = longest; // from which growing beams go on next time
    const bool isHot = beamAnimator->IsIn("Idle");
    if (additionalLineGraphics) additionalLineGraphics->SetActive(isHot || !additionalSpritesOnlyInIdle);
}

// Some pictures are repeated along the main beam, instead of being stretched with it.
void PlayerLaserWeapon::StretchTiles(float length) const {
    for (const Ref<SpriteRenderer>& tiles : additionalResizableSprites) tiles->size.x = std::max(length, kShortest);
}

// Stretches one beam toward what stops it, and returns how far it has come. It is drawn a little longer than that if it
// has got to an enemy, or he would get out of it when he backs away.
float PlayerLaserWeapon::StretchBeam(const Beam& beam) const {
    const Ref<SceneObject> line = beam.collider->Object();
    const Vec2 way = DirectionOf(beam);
    const LayerMask stoppers = isPiercing ? LayerMask() : LayerMask{"Enemy"}; // besides walls
    const auto [length, stopper] = StretchLine(line, way, stoppers);
    const bool hasArrived = stopper && length >= stopper.distance;
    const bool reachesEnemy = hasArrived && stoppers.Has(stopper.collider->Object().layer);
    if (reachesEnemy) line->SetLocalScale(line->LocalScale() + Vec3(0, kIntoEnemy));
    BeginHitBoxAtHand(dynamic_cast<BoxCollider&>(*beam.collider), way.Unit(), stoppers);
    return length;
}

// Most beams reach at once to what stops them, but those of some guns grow toward it frame by frame.
PlayerLaserWeapon::Reach PlayerLaserWeapon::StretchLine(const Ref<SceneObject>& line, Vec2 way,
                                                        LayerMask stoppers) const {
    const Ref<SceneObject>& muzzle = line; // the line begins there
    const bool grows = timeScalingLaser;
    if (!grows) {
        const RayHit stopper = CalculateAndScaleBeamLength(muzzle, line, way, range, stoppers);
        return {stopper.distance, stopper};
    }
    float length = lastBeamLength; // to which the call adds
    const RayHit stopper = CalculateAndScaleBeamLength(muzzle, line, way, range, length, stoppers, scalingTime);
    return {length, stopper};
}

// The main beam goes where the hero aims. Any other one is turned away from it by its parent, which lies along the main
// beam at 90 degrees. A hero who looks left mirrors the gun, and so the turn.
Vec2 PlayerLaserWeapon::DirectionOf(const Beam& beam) const {
    if (beam.collider == beamCollider) return shootingDirection;
    const float turn = beam.collider->Object().Parent()->LocalRotation().Degrees() - 90;
    return Rotation(player->facingRight ? turn : -turn) * shootingDirection;
}

// Heroes run through enemies, so a beam also hurts whoever stands between hand and muzzle: its hit box begins at the
// hand. A wall or an enemy there may stop it before it comes out of the muzzle.
void PlayerLaserWeapon::BeginHitBoxAtHand(BoxCollider& hitBox, Vec2 way, LayerMask stoppers) const {
    SceneObject& beam = hitBox.Object(); // it begins at the muzzle
    const float barrel = std::max(0.f, way.Dot(Vec2(beam.Position() - Position())));
    const Vec2 hand = Vec2(beam.Position()) - way * barrel;
    const RayHit stop = Physics::Ray(hand, way, barrel, stoppers | kWalls);
    if (stop) EndAtMuzzle(beam, stop);
    StretchHitBox(hitBox, barrel); // last, because it depends on how long the beam is
}

// Lets the hit box begin `barrel` behind the muzzle. It is stretched with its beam, whose length counts as 1 in it.
void PlayerLaserWeapon::StretchHitBox(BoxCollider& box, float barrel) {
    const float lengthOfBeam = box.Object().LocalScale().y;
    const float hand = -barrel / lengthOfBeam, end = 1;
    box.size.y = end - hand;
    box.offset.y = (hand + end) / 2; // its middle
}

// Shows the beams, still thin and harmless, or hides them. The line of the sight makes room for them.
void PlayerLaserWeapon::ShowBeams(bool isVisible) const {
    for (const Beam& beam : beams) {
        beam.animator->SetBool("Visible", isVisible);
        beam.animator->ResetTrigger("Start"); // BeginShot sets it when they are to light up
    }
    const bool hasSightOfItsOwn = sight && handHolding != kSecondOfPair;
    if (hasSightOfItsOwn) sight->Show(!isVisible);
}

void PlayerLaserWeapon::LetBeamsAppear() {
    if (beamAnimator->GetBool("Visible")) return;
    StretchBeams();
    ShowBeams(true);
}

// Lets the beams light up. They hurt only once their animators are through with that.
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

// Called in each frame in which the trigger is pulled. The beams have to light up before they burn.
void PlayerLaserWeapon::KeepFiring() {
    timeSinceShot = 0;
    GunFireLightActive();
    if (beamAnimator->IsIn("Hidden")) LetBeamsAppear();
    const bool haveLitUp = beamAnimator->IsIn("Idle");
    if (haveLitUp) Burn();
}

// A frame in which the beams hurt, and use up the clip.
void PlayerLaserWeapon::Burn() {
    for (const Beam& beam : beams) beam.collider->SetEnabled(true); // the colliders are what hurts
    actualShootTime -= Time::Delta();                               // what is left in the clip, in seconds
    CountShotsLeft();
    if (!Time::IsPaused()) ApplyShake();
}

// Hides the beams, and all that is seen with them. The next ones grow from the muzzle.
void PlayerLaserWeapon::PutOut() {
    lastBeamLength = 0;
    scalingTime = 0;
    ShowBeams(false);
    GunFireLightFade();
    if (additionalLineGraphics) additionalLineGraphics->SetActive(false);
}

// While the gun rests, its clip fills up again. An empty one has to be reloaded.
void PlayerLaserWeapon::Cool() {
    const bool hasToBeReloaded = actualClipSize < 1 || isReloading;
    if (hasToBeReloaded) return;
    actualShootTime = std::min(actualShootTime + coolingTimeModifier * Time::Delta(), FullBeam(player));
    CountShotsLeft();
}

// Ends the shot, if there is one. The beams no longer hurt, and the next ones grow anew.
void PlayerLaserWeapon::EndShot() {
    lastBeamLength = 0;
    scalingTime = 0;
    for (const Beam& beam : beams) {
        if (!beam.collider) continue; // it goes with the gun
        beam.collider->SetEnabled(false);
        beam.zone->SetEnabled(false);
    }
    shoot = false;
    isFiring = false;
    ShowShooting(false);
}

// Returns how bright the light at the muzzle is. It flickers while the beam burns.
float PlayerLaserWeapon::Flicker() const {
    const bool flickers = isFiring && !Time::IsPaused();
    return flickers ? Random(kDimmest, 1.f) : 1;
}

// Reloads for one frame, and returns how much is done, from 0 to 1. At the end the gun has its full time to fire again.
float PlayerLaserWeapon::Reload(bool animate) {
    const bool wasEmpty = actualClipSize <= 0;
    const float progress = Firearm::Reload(animate);
    if (progress < 1) return progress;
    if (wasEmpty && hasAmmoShell) AmmoShellInstantiate(); // the burnt-out cell
    actualShootTime = FullBeam(player);
    isAccelerating = timeScalingLaser; // a gun whose beams grow has to charge again
    actualAccelerationTime = accelerationTime;
    return progress;
}

// Returns the average over a whole clip and its reload.
int PlayerLaserWeapon::GetDPS(const Ref<PlatformerCharacter2D>& hero) const {
    const float burning = FullBeam(hero);
    const float seconds = burning + reloadTime / ReloadSpeedOnPaper(*hero);
    if (seconds <= 0) return 0;
    const float damageOfClip = burning * fireRate * float(damage * numberOfBullets);
    const int guns = handHolding == kPair ? 2 : 1;
    return int(damageOfClip / seconds) * guns;
}
COMPONENT(PlayerLaserWeapon)
