#include "combat/projectiles/ammo.h"

#include "combat/damage/kinds.h"
#include "combat/gameplay_tools.h"
#include "combat/projectiles/destroyable_boss_ammo.h"
#include "combat/projectiles/explode_reaction_chain.h"
#include "combat/projectiles/explosion.h"
#include "combat/projectiles/random_rigidbody_speed_modification.h"
#include "combat/projectiles/sinusoid_velocity_modifier.h"
#include "common/current.h"
#include "common/layers.h"
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "core/game_master.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "presentation/lights/bullet_distortion.h"
#include "presentation/sketch_switches.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kSteadyStart = 1; // units before a projectile slows down
constexpr float kLoudest = 35;    // units a second
constexpr float kBeyondRoom = -5; // that far outside an entrance enemy shots end
constexpr int kDebrisKept = 7;
}

void Ammo::Created() {
    hitEnemies.reserve(4); // so that a hit allocates nothing
    ownBody = GetComponent<Body>();
    picture = GetComponentInChildren<SpriteRenderer>();
    animator = GetComponentInChildren<Animator>();
    sawBloodAdd = Object().FindChild("Blood");
    explosion = GetComponent<Explosion>();
    chain = GetComponent<ExplodeReactionChain>();
    wave = GetComponent<SinusoidVelocityModifier>();
    whim = GetComponent<RandomRigidbodySpeedModification>();
    colliders = GetComponentsInChildren<Collider>();
    addOns = GetComponents<IOnAmmoContact>();
    trails = GetComponentsInChildren<IDetachOnDestroy>(kInactiveToo);
    listeners = GetComponents<IOnDestroy>();
    for (const Ref<Collider>& collider : colliders)
        (collider->isTrigger || (ownBody && ownBody->isSwept) ? hasTrigger : isSolid) = true;
    maxLifeTime = std::max(minLifeTime, maxLifeTime);
    authored = {.hitDamage = hitDamage,
                .maxNumCollisions = maxNumCollisions,
                .isPiercing = isPiercing,
                .isRicocheting = isRicocheting,
                .isDestroyable = isDestroyable,
                .canCritical = canCritical,
                .gravityScale = ownBody ? ownBody->gravityScale : 0,
                .pushForceModifier = pushForceModifier,
                .scale = Object().LocalScale(),
                .color = picture ? picture->color : Color(),
                .damageInfo = damageInfo};
    GameplayTools::SetChildrenLayers(Object(), Object().layer);
    if (animator) animator->Object().AddComponent<DisableOnLowGraphicQuality>()->onlyDisableAnimator = true;
}

// Nothing is left of the flight before, unless this is the same one.
void Ammo::Enabled() {
    if (isLockedOnLevel) {
        if (ownBody) ownBody->velocity = storedVelocity;
        if (storedVelocity.Length() < 0.01f) Object().SetActive(false);
        return;
    }
    RestoreAuthored();
    RestoreParts();
    lifetime = Random(minLifeTime, maxLifeTime);
    sourcePlayer = nullptr;
    afterEffectCriticalChance = killedEnemies = numCollisions = 0;
    isBeingDestroyed = hasTakenOff = pausedVelocity = velocityPauseActive = false;
    hitEnemies.clear();
    startPosition = Position();
    storedVelocity = {};
    flyingDistance = collisionCooldown = rollsFor = 0;
    surfaceAhead = Surface::Unknown;
    minimumSlowedVelocity =
        randomMaxSlowedVelocity == -1 ? minSlowedVelocity : Random(minSlowedVelocity, randomMaxSlowedVelocity);
    RollCritical();
}

void Ammo::RestoreAuthored() {
    hitDamage = authored.hitDamage;
    maxNumCollisions = authored.maxNumCollisions;
    isPiercing = authored.isPiercing;
    isRicocheting = authored.isRicocheting;
    isDestroyable = authored.isDestroyable;
    canCritical = authored.canCritical;
    pushForceModifier = authored.pushForceModifier;
    damageInfo = authored.damageInfo;
    Object().SetLocalScale(authored.scale);
    if (ownBody) ownBody->gravityScale = authored.gravityScale;
    if (picture) picture->color = authored.color;
}

void Ammo::RestoreParts() {
    if (eliteAmmoParticle) eliteAmmoParticle->SetActive(false);
    if (sawBloodAdd) sawBloodAdd->SetActive(false);
    if (chain) chain->Disarm();
    // The animator froze with the enemy in whom the projectile stuck.
    if (animator) animator->GetComponent<DisableOnLowGraphicQuality>()->CheckShouldBeActive();
    DestroyableBossAmmo::Mark(Object(), false);
    for (const Ref<Collider>& collider : colliders) {
        collider->SetEnabled(true);
        if (!IsOnHeroesLayer()) continue;
        for (const Ref<Collider>& ignored : SessionData::FindInstance()->ammoToIgnoreCollisionColliders)
            if (ignored) collider->Ignore(ignored);
    }
}

void Ammo::Start() {
    if (IsOnHeroesLayer()) Effects::Prepare(WallDebrisOfWorld(), kDebrisKept);
}

void Ammo::RollCritical() {
    isCritical = canCritical && RollsCritical(OrFirstHero(sourcePlayer), afterEffectCriticalChance);
}

float Ammo::Item(Modifier modifier) const {
    return ItemValue(sourcePlayer, modifier);
}

Vec2 Ammo::Velocity() const {
    return ownBody ? ownBody->velocity : Vec2();
}

bool Ammo::IsOnHeroesLayer() const {
    return Layers::NameOf(Object().layer) == "Ammo";
}

bool Ammo::IsHeros() const {
    return IsOnHeroesLayer() || IsHelper(damageInfo.weaponType) ||
           (damageInfo.source == DamageSource::Player && IsGrenade());
}

// Items never make explosive projectiles pierce, because those must stop at the enemy to damage it.
bool Ammo::MayItemsPierce() const {
    return !explosion && !IsHelper(damageInfo.weaponType) && !IsGrenade();
}

bool Ammo::HasPiercingItem() const {
    return MayItemsPierce() && Item(Modifier::PiercingBullets) > 0;
}

void Ammo::SetPiercing(bool state) {
    isPiercing = state || HasPiercingItem();
}

// Begins the flight, now that the gun has written damage and owner on the projectile.
void Ammo::TakeOff() {
    hasTakenOff = true;
    acceleratedSpeedMagnitude = initialVelocityMagnitude = Velocity().Length();
    if (DamageInfo::IsBossSource(damageInfo.source)) DestroyableBossAmmo::Mark(Object(), true);
    if (wave) wave->Initialize();
    LaunchStreak();
    if (IsOnHeroesLayer()) {
        const bool bounces = Item(Modifier::RichochetBullets) > 0;
        if (isPiercing && bounces) isRicocheting = true;
        if (isRicocheting && Item(Modifier::PiercingBullets) > 0) isPiercing = true;
        if (bounces && isRicocheting && damageInfo.source == DamageSource::Player)
            maxNumCollisions = 1 + int(Item(Modifier::RichochetBullets)); // and ends at the next wall
    } else if (!IsHeros() && !DamageInfo::IsBossSource(damageInfo.source) &&
               damageInfo.source != DamageSource::FireTrap) {
        for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
            if (ItemValue(hero, Modifier::SuperBullet) > 0) isDestroyable = true;
    }
}

void Ammo::LaunchStreak() {
    if (!bulletDistortionObject) return;
    const Ref<BulletDistortion> streak =
        Effects::Show(bulletDistortionObject, Position())->GetComponent<BulletDistortion>();
    if (streak->lightSpriteRenderer && picture)
        streak->lightSpriteRenderer->color = Lerp(picture->color, Color(), 0.75f).WithAlpha(0.6f);
    streak->Launch(Object());
}

void Ammo::FixedUpdate() {
    if (!hasTakenOff) TakeOff();
    if (hasTrigger && ownBody && !ownBody->isSwept) FeelAhead();
}

void Ammo::Update() {
    if (!hasTakenOff) TakeOff(); // while it still has its speed: it may be held at once
    flyingDistance = Vec2(Position() - startPosition).Length();
    if (!ownBody || HangsInTheAir()) return;
    ChangeSpeed();
    storedVelocity = ownBody->velocity;
    if (whim) whim->UpdateVelocity();
    if (!IsHeros() && GameplayTools::CheckIfPositionIsOutsideOfEnterance(Position(), kBeyondRoom)) DestroyMe();
    if (IsHeros() && maxNumCollisions > 1 && ownBody->gravityScale > 0) CountRolling();
    collisionCooldown -= Time::Delta();
    lifetime -= Time::Delta();
    if (lifetime >= 0 || isBeingDestroyed) return;
    ShowSpark();
    DestroyMe();
}

// A grenade hops on for as long as the physics' steps are long, and else begins to roll. Both bring it to its end.
void Ammo::CountRolling() {
    constexpr float kLevel = 0.5f; // units a second up or down
    constexpr float kHop = 0.12f;  // seconds
    const bool rolls = numCollisions > 0 && std::abs(ownBody->velocity.y) < kLevel;
    rollsFor = rolls ? rollsFor + Time::Delta() : 0;
    if (rollsFor < kHop) return;
    rollsFor = 0;
    if (++numCollisions >= maxNumCollisions) DestroyMe();
}

// Returns true while a paused projectile hangs still; its lifetime is stopped, too.
bool Ammo::HangsInTheAir() {
    if (!pausedVelocity) return false;
    if (!std::exchange(velocityPauseActive, true)) pausedVelocityValue = ownBody->velocity;
    if (pausedVelocityTime > 0) {
        ownBody->velocity = {};
        pausedVelocityTime -= Time::Delta();
        return true;
    }
    pausedVelocity = velocityPauseActive = false;
    ownBody->velocity = pausedVelocityValue;
    return false;
}

void Ammo::ChangeSpeed() {
    const Vec2 way = ownBody->velocity.Unit();
    float speed = ownBody->velocity.Length();
    if (isSlowingDown && flyingDistance > kSteadyStart)
        speed = std::max(minimumSlowedVelocity, speed - slowFactor * Time::Delta());
    if (isAccelerating && flyingDistance > accelerationStartDistance) {
        const float danger = IsHeros() ? 1 : GameMaster::EnemiesGlobalDangerFactor;
        acceleratedSpeedMagnitude += accelerationFactor * Time::Delta() * danger;
        speed = std::min(acceleratedSpeedMagnitude, maxAcceleratedVelocity * danger);
    }
    if (maxSpeed > 0) speed = std::min(speed, maxSpeed);
    ownBody->velocity = way * speed;
    if (wave && maxSpeed > 0 && wave->initialVelocity.Length() > maxSpeed)
        wave->initialVelocity = wave->initialVelocity.Unit() * maxSpeed;
}

void Ammo::DestroyMe() {
    if (std::exchange(isBeingDestroyed, true)) return;
    SettleHealth();
    if (explosion) {
        if (IsHeros() && sourcePlayer) explosion->sourcePlatformerCharacter2D = sourcePlayer;
        if (explosion->damageInfo.source == DamageSource::NotSet) explosion->damageInfo = damageInfo;
    }
    for (const Ref<IDetachOnDestroy>& trail : trails)
        if (trail) trail->OnDestroyCustom();
    for (const Ref<IOnDestroy>& listener : listeners)
        if (listener) listener->OnDestroyCustom();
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
    if (!sourcePlayer || IsHelper(damageInfo.weaponType) || !DamageInfo::IsPlayerFirearm(damageInfo.weaponType)) return;
    const Ref<SessionData> session = SessionData::FindInstance();
    const int price = int(Item(Modifier::ReduceHpWhenMiss)), gain = int(Item(Modifier::MultiKillInstantHealth));
    if (price > 0 && hitEnemies.empty()) session->ReduceHP(sourcePlayer, price);
    if (gain > 0 && killedEnemies > 1)
        for (int i = 0; i < killedEnemies; ++i) session->AddHP(sourcePlayer, gain, true);
}

void Ammo::PlayImpact(const Ref<SoundTrigger>& sound) const {
    const Ref<SceneObject> played = sound ? sound->Play(Object()) : nullptr;
    const Ref<SoundEventEmitter> emitter = played ? played->GetComponent<SoundEventEmitter>() : nullptr;
    if (!emitter || !onHitSoundVelocityParameter || !ownBody) return;
    const float speed = ownBody->velocity.Length() / kLoudest;
    emitter->SetParameter("Grenade_Bounce_ImpactForce_Mod", std::min(1.f, speed * speed));
}

Routine Ammo::EnableColliderAfter(float seconds) {
    co_await Seconds(seconds);
    if (!colliders.empty()) colliders[0]->SetEnabled(true);
}

void Ammo::ShowEffect(const Ref<ParticleSystem>& effect, bool mayTakeColor, Vec3 offset) const {
    const Ref<SceneObject> shown = Effects::Show(effect, Position() + offset, Object().WorldRotation());
    if (!shown) return;
    GameplayTools::SetChildrenLayers(shown, Object().layer);
    if (!mayTakeColor) return;
    // The effect may come from a shot of another colour.
    auto paint = [&](const Ref<SceneObject>& part, const Ref<SceneObject>& original) {
        if (const Ref<ParticleSystem> particles = part ? part->GetComponent<ParticleSystem>() : nullptr)
            particles->startColor =
                colorableParticles && picture ? picture->color : original->GetComponent<ParticleSystem>()->startColor;
    };
    paint(shown, effect->Object());
    paint(shown->FindChild("Sparks"), effect->Object().FindChild("Sparks"));
}
COMPONENT(Ammo)
