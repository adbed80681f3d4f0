/*
 * Carries a projectile through one flight, from leaving the pool to going back or being destroyed.
 * Enabled resets the state and rolls for a critical hit, and TakeOff then reads what the weapon
 * has written since, once per flight. Update measures the distance, changes the speed and counts
 * down the lifetime. DestroyMe is the common end: it settles health, tells the listeners and plays
 * the sound before the object goes. What Update and TakeOff leave in the fields, such as
 * `flyingDistance` and `isDestroyable`, is read when the projectile hits something.
 */
#include "combat/ammo.h"

#include "combat/damage_callbacks.h"
#include "common/combat_tools.h"
#include "common/lifetimes.h"
#include "common/object_pool.h"
#include "common/world_prefab_reference.h"
#include "core/game_master.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "presentation/sound_trigger.h"

namespace {
constexpr float kSteadyStart = 1; // units before a projectile slows down
constexpr float kLoudest = 35;    // units a second
constexpr float kBeyondRoom = -5; // that far outside an entrance enemy shots end
}

// Remembers the values that a flight changes, because piercing halves `hitDamage` and items switch
// on `isPiercing`, and Enabled has to undo that for the next flight. `body_` must be found first,
// since its gravity is among them.
void Ammo::Created() {
    body_ = GetComponent<Body>();
    maxLifeTime = std::max(minLifeTime, maxLifeTime);
    authored_ = {hitDamage,
                 maxNumCollisions,
                 isPiercing,
                 isRicocheting,
                 isDestroyable,
                 body_ ? body_->gravityScale : 0,
                 Object().LocalScale()};
    GameplayTools::SetChildrenLayers(Object(), Object().layer);
}

// Nothing is left of the flight before, unless this is the same one.
void Ammo::Enabled() {
    // The same flight goes on: it gets back the velocity that Update stored last, and none of the
    // resets below may run. A projectile that was practically at rest is switched off instead.
    if (isLockedOnLevel) {
        if (body_) body_->velocity = storedVelocity_;
        if (storedVelocity_.Length() < 0.01f) Object().SetActive(false);
        return;
    }
    hitDamage = authored_.hitDamage;
    maxNumCollisions = authored_.maxNumCollisions;
    isPiercing = authored_.isPiercing;
    isRicocheting = authored_.isRicocheting;
    isDestroyable = authored_.isDestroyable;
    if (body_) body_->gravityScale = authored_.gravityScale;
    Object().SetLocalScale(authored_.scale);
    lifetime = Random(minLifeTime, maxLifeTime);
    // Cleared before RollCritical, so the roll at the end of this method uses the session's player
    // and no extra chance. Until a new source is set, Item returns 0.
    sourcePlayer = nullptr;
    afterEffectCriticalChance = killedEnemies = numCollisions = debrisToCome_ = 0;
    isCritical = isBeingDestroyed = hasTakenOff_ = pausedVelocity = isHolding_ = false;
    hitEnemies.clear();
    startPosition = Position();
    flyingDistance = collisionCooldown = 0;
    surfaceEffect_ = nullptr;
    // -1 switches the random range off, and then `minSlowedVelocity` is the lower limit for each
    // flight.
    slowest_ = randomMaxSlowedVelocity == -1 ? minSlowedVelocity : Random(minSlowedVelocity, randomMaxSlowedVelocity);
    const auto colliders = GetComponentsInChildren<Collider>();
    for (const Ref<Collider>& collider : colliders) collider->SetEnabled(true);
    if (Layers::NameOf(Object().layer) == "Ammo" && !colliders.empty())
        for (const Ref<Collider>& ignored : SessionData::FindInstance()->ammoToIgnoreCollisionColliders)
            if (ignored) colliders[0]->Ignore(ignored);
    RollCritical();
}

// The chance is in whole percent and the roll runs from 0 to 99, so 25 wins on 0 to 24, 0 can't
// win and 100 can't lose.
void Ammo::RollCritical() {
    isCritical = false;
    if (!canCritical) return;
    const Ref<PlatformerCharacter2D> hero = sourcePlayer ? sourcePlayer : SessionData::FindInstance()->player;
    const int chance = GameData::FindInstance()->CalculateBaseCriticalChance(hero) + afterEffectCriticalChance;
    isCritical = Random(0, 100) < chance;
}

// Returns 0 without a hero or his inventory, so callers may compare the result without checking
// `sourcePlayer` first.
float Ammo::Item(Modifier modifier) const {
    return sourcePlayer && sourcePlayer->inventory ? (*sourcePlayer->inventory)[modifier] : 0;
}

bool Ammo::IsAutoHelper() const {
    return damageInfo.weaponType == WeaponType::Drone || damageInfo.weaponType == WeaponType::Turret;
}

bool Ammo::IsHeros() const {
    return Layers::NameOf(Object().layer) == "Ammo" || IsAutoHelper() ||
           (damageInfo.source == DamageSource::Player && IsGrenade());
}

// Passing false doesn't take away the piercing that a hero's item gives.
void Ammo::SetPiercing(bool state) {
    isPiercing = state || (IsHeros() && Item(Modifier::PiercingBullets) > 0);
}

// The weapon has written on it by now.
void Ammo::TakeOff() {
    hasTakenOff_ = true;
    acceleratedSpeed_ = initialVelocityMagnitude = body_ ? body_->velocity.Length() : 0;
    if (Layers::NameOf(Object().layer) == "Ammo") {
        const bool bounces = Item(Modifier::RichochetBullets) > 0;
        // Whoever has both items gets both effects as soon as the shot has one of them. These two
        // lines come before the next check, which needs the final `isRicocheting`.
        if (isPiercing && bounces) isRicocheting = true;
        if (isRicocheting && Item(Modifier::PiercingBullets) > 0) isPiercing = true;
        // The item's value becomes the number of walls: with 3, the shot can bounce off two and
        // ends at the third.
        if (bounces && isRicocheting && damageInfo.source == DamageSource::Player)
            maxNumCollisions = int(Item(Modifier::RichochetBullets));
    } else if (!IsHeros() && !DamageInfo::IsBossSource(damageInfo.source) &&
               damageInfo.source != DamageSource::FireTrap) {
        // One living hero with the item is enough to let shots of ordinary enemies be shot down.
        // Those of bosses and fire traps keep their own setting.
        for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
            if ((*hero->inventory)[Modifier::SuperBullet] > 0) isDestroyable = true;
    }
}

void Ammo::FixedUpdate() {
    if (!hasTakenOff_) TakeOff();
}

void Ammo::Update() {
    // This is the straight line from the start, not the length of the path, so it can shrink again
    // after a ricochet.
    flyingDistance = Vec2(Position() - startPosition).Length();
    // While the shot hangs, `storedVelocity_` isn't overwritten with zero and keeps the velocity
    // of the flight.
    if (!body_ || HangsInTheAir()) return;
    ChangeSpeed();
    storedVelocity_ = body_->velocity;
    if (!IsHeros() && GameplayTools::CheckIfPositionIsOutsideOfEnterance(Position(), kBeyondRoom)) DestroyMe();
    collisionCooldown -= Time::Delta();
    lifetime -= Time::Delta();
    // A shot that was just destroyed outside the room stops here, so it shows no spark.
    if (lifetime >= 0 || isBeingDestroyed) return;
    ShowSpark();
    DestroyMe();
}

// It neither moves nor grows older, and then flies on as before.
bool Ammo::HangsInTheAir() {
    if (!pausedVelocity) return false;
    // Saves the velocity in the first frame of the pause only. In later frames the body stands
    // still, and saving again would lose the way it flew.
    if (!std::exchange(isHolding_, true)) heldVelocity_ = body_->velocity;
    if (pausedVelocityTime > 0) {
        body_->velocity = {};
        pausedVelocityTime -= Time::Delta();
        return true;
    }
    pausedVelocity = isHolding_ = false;
    body_->velocity = heldVelocity_;
    return false;
}

// Changes the speed and keeps the direction. Where a shot both slows down and accelerates, the
// acceleration wins once its start distance is passed, because it replaces the slowed speed.
void Ammo::ChangeSpeed() {
    const Vec2 way = body_->velocity.Unit();
    float speed = body_->velocity.Length();
    if (isSlowingDown && flyingDistance > kSteadyStart) speed = std::max(slowest_, speed - slowFactor * Time::Delta());
    if (isAccelerating && flyingDistance > accelerationStartDistance) {
        const float danger = IsHeros() ? 1 : GameMaster::EnemiesGlobalDangerFactor;
        // Counts on from the take-off speed without a limit of its own; the cap applies to `speed`
        // alone. For enemy shots the danger factor scales both the gain and the cap.
        acceleratedSpeed_ += accelerationFactor * Time::Delta() * danger;
        speed = std::min(acceleratedSpeed_, maxAcceleratedVelocity * danger);
    }
    if (maxSpeed > 0) speed = std::min(speed, maxSpeed);
    body_->velocity = way * speed;
}

// Several hits may ask for the end in one frame, but only the first call gets through, so health
// is settled and listeners are told once. Enabled clears the flag for the next flight.
void Ammo::DestroyMe() {
    if (std::exchange(isBeingDestroyed, true)) return;
    SettleHealth();
    for (const Ref<IOnDestroy>& listener : Object().GetComponents<IOnDestroy>()) listener->OnDestroyCustom();
    PlayImpact(soundOnHit);
    if (!disableInsteadOfDestroy)
        Destroy(Object());
    else if (Ref<OnDisableReturnToPoolContainer> way = GetComponent<OnDisableReturnToPoolContainer>())
        way->ChangeParentAndDisable();
    else
        Object().SetActive(false);
}

// With some items a miss costs health, and several kills with one shot give some.
void Ammo::SettleHealth() const {
    if (!sourcePlayer || IsAutoHelper() || !DamageInfo::IsPlayerFirearm(damageInfo.weaponType)) return;
    const Ref<SessionData> session = SessionData::FindInstance();
    const int price = int(Item(Modifier::ReduceHpWhenMiss)), gain = int(Item(Modifier::MultiKillInstantHealth));
    // An empty `hitEnemies` means a miss, so whoever hits something must add it to the list before
    // calling DestroyMe.
    if (price > 0 && hitEnemies.empty()) session->ReduceHP(sourcePlayer, price);
    // Three kills with a gain of 2 call AddHP three times with 2. A single kill gives nothing.
    if (gain > 0 && killedEnemies > 1)
        for (int i = 0; i < killedEnemies; ++i) session->AddHP(sourcePlayer, gain, true);
}

// Plays the sound and, if wanted, tells it how hard the impact was. The force grows with the
// square of the speed: 17.5 units a second give 0.25, and from 35 on it stays at 1.
void Ammo::PlayImpact(const Ref<SoundTrigger>& sound) const {
    const Ref<SceneObject> played = sound ? sound->Play(Object()) : nullptr;
    const Ref<SoundEventEmitter> emitter = played ? played->GetComponent<SoundEventEmitter>() : nullptr;
    if (!emitter || !onHitSoundVelocityParameter || !body_) return;
    const float speed = body_->velocity.Length() / kLoudest;
    emitter->SetParameter("Grenade_Bounce_ImpactForce_Mod", std::min(1.f, speed * speed));
}

// The collider is looked up after the wait, and just the first one found is switched on.
Routine Ammo::EnableColliderAfter(float seconds) {
    co_await Seconds(seconds);
    if (const Ref<Collider> collider = GetComponentInChildren<Collider>()) collider->SetEnabled(true);
}

// Returns nothing if no effect is set or the pool has none to give. The spark takes over the layer
// of the shot and, if `colorableParticles` is set, the colour of its picture.
Ref<SceneObject> Ammo::ShowSpark() {
    if (!fxAmmoHit) return {};
    const Ref<SceneObject> spark =
        ObjectPool::Get()->GetFromPoolRepositioned(fxAmmoHit->Object(), Position(), Object().WorldRotation());
    if (!spark) return {};
    GameplayTools::SetChildrenLayers(spark, Object().layer);
    const Ref<SpriteRenderer> picture = GetComponentInChildren<SpriteRenderer>();
    if (colorableParticles && picture)
        if (const Ref<ParticleSystem> particles = spark->GetComponent<ParticleSystem>())
            particles->startColor = picture->color;
    return spark;
}

void Ammo::ShowEffect(const Ref<ParticleSystem>& effect) {
    if (!effect) return;
    const Ref<SceneObject> shown =
        ObjectPool::Get()->GetFromPoolRepositioned(effect->Object(), Position(), Object().WorldRotation());
    if (shown) GameplayTools::SetChildrenLayers(shown, Object().layer);
}

// Throws pieces back from the wall. A shot with direction (0.6, -0.8) that meets a floor with
// normal (0, 1) sends them along (0.6, 0.8), mirrored. If it hits almost straight, or the ray
// finds no wall, they fly back the way it came.
void Ammo::CreateDebris(const Ref<SceneObject>& debris, int count, const SceneObject& source, Vec2 velocity) {
    const Vec2 way = velocity.Unit(), from = source.Position();
    // Starts one unit back, so that a wall the projectile already touches still lies ahead of the
    // ray.
    const RayHit wall = Physics::Ray(from - way, way, velocity.Length(), kWalls);
    const bool isGrazing = wall && std::abs(way.Dot(wall.normal)) < 0.95f;
    const Vec2 back = isGrazing ? way - wall.normal * (2 * way.Dot(wall.normal)) : -way;
    for (int i = 0; i < count; ++i) {
        const Ref<SceneObject> piece =
            ObjectPool::Get()->GetFromPoolRepositioned(debris, from, Rotation(float(Random(0, 360))));
        if (!piece) return;
        const float scale = Random(1.f, 3.f);
        piece->SetLocalScale({scale, scale, scale});
        // Pooled pieces get a new life with each use, up to a fifth longer than usual, so they
        // don't all vanish at once.
        if (const Ref<ObjectTimeDestroy> end = piece->GetComponent<ObjectTimeDestroy>())
            end->life = end->lifeTime * Random(1.f, 1.2f);
        const Ref<Body> body = piece->GetComponent<Body>();
        body->velocity = back * 4 + Vec2{Random(-3.2f, 3.2f), Random(0.4f, 4.2f)};
        body->AddTorque(Random(100.f, 400.f));
    }
}
COMPONENT(Ammo)
