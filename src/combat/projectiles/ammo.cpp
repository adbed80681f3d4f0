#include "combat/projectiles/ammo.h"

#include "combat/damage/kinds.h"
#include "combat/gameplay_tools.h"
#include "combat/projectiles/destroyable_boss_ammo.h"
#include "combat/projectiles/explode_reaction_chain.h"
#include "combat/projectiles/explosion.h"
#include "combat/projectiles/random_rigidbody_speed_modification.h"
#include "combat/projectiles/sinusoid_velocity_modifier.h"
#include "common/current.h"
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
    body_ = GetComponent<Body>();
    picture_ = GetComponentInChildren<SpriteRenderer>();
    animator_ = GetComponentInChildren<Animator>();
    sawBloodAdd_ = Object().FindChild("Blood");
    explosion_ = GetComponent<Explosion>();
    chain_ = GetComponent<ExplodeReactionChain>();
    wave_ = GetComponent<SinusoidVelocityModifier>();
    whim_ = GetComponent<RandomRigidbodySpeedModification>();
    colliders_ = GetComponentsInChildren<Collider>();
    addOns_ = GetComponents<IOnAmmoContact>();
    trails_ = GetComponentsInChildren<IDetachOnDestroy>(true);
    listeners_ = GetComponents<IOnDestroy>();
    for (const Ref<Collider>& collider : colliders_)
        (collider->isTrigger || (body_ && body_->isSwept) ? hasTrigger_ : isSolid_) = true;
    maxLifeTime = std::max(minLifeTime, maxLifeTime);
    authored_ = {.hitDamage = hitDamage,
                 .maxNumCollisions = maxNumCollisions,
                 .isPiercing = isPiercing,
                 .isRicocheting = isRicocheting,
                 .isDestroyable = isDestroyable,
                 .canCritical = canCritical,
                 .gravityScale = body_ ? body_->gravityScale : 0,
                 .pushForceModifier = pushForceModifier,
                 .scale = Object().LocalScale(),
                 .color = picture_ ? picture_->color : Color(),
                 .damageInfo = damageInfo};
    GameplayTools::SetChildrenLayers(Object(), Object().layer);
    if (animator_) animator_->Object().AddComponent<DisableOnLowGraphicQuality>()->onlyDisableAnimator = true;
}

// Nothing is left of the flight before, unless this is the same one.
void Ammo::Enabled() {
    if (isLockedOnLevel) {
        if (body_) body_->velocity = storedVelocity;
        if (storedVelocity.Length() < 0.01f) Object().SetActive(false);
        return;
    }
    RestoreAuthored();
    RestoreParts();
    lifetime = Random(minLifeTime, maxLifeTime);
    sourcePlayer = nullptr;
    afterEffectCriticalChance = killedEnemies = numCollisions = 0;
    isBeingDestroyed = hasTakenOff_ = pausedVelocity = velocityPauseActive = false;
    hitEnemies.clear();
    startPosition = Position();
    storedVelocity = {};
    flyingDistance = collisionCooldown = 0;
    surface_ = Surface::Unknown;
    minimumSlowedVelocity =
        randomMaxSlowedVelocity == -1 ? minSlowedVelocity : Random(minSlowedVelocity, randomMaxSlowedVelocity);
    RollCritical();
}

void Ammo::RestoreAuthored() {
    hitDamage = authored_.hitDamage;
    maxNumCollisions = authored_.maxNumCollisions;
    isPiercing = authored_.isPiercing;
    isRicocheting = authored_.isRicocheting;
    isDestroyable = authored_.isDestroyable;
    canCritical = authored_.canCritical;
    pushForceModifier = authored_.pushForceModifier;
    damageInfo = authored_.damageInfo;
    Object().SetLocalScale(authored_.scale);
    if (body_) body_->gravityScale = authored_.gravityScale;
    if (picture_) picture_->color = authored_.color;
}

void Ammo::RestoreParts() {
    if (eliteAmmoParticle) eliteAmmoParticle->SetActive(false);
    if (sawBloodAdd_) sawBloodAdd_->SetActive(false);
    if (chain_) chain_->Disarm();
    // The animator froze with the enemy in whom the projectile stuck.
    if (animator_) animator_->GetComponent<DisableOnLowGraphicQuality>()->CheckShouldBeActive();
    DestroyableBossAmmo::Mark(Object(), false);
    for (const Ref<Collider>& collider : colliders_) {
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
    return body_ ? body_->velocity : Vec2();
}

bool Ammo::IsOnHeroesLayer() const {
    return Layers::NameOf(Object().layer) == "Ammo";
}

bool Ammo::IsHeros() const {
    return IsOnHeroesLayer() || IsHelper(damageInfo.weaponType) ||
           (damageInfo.source == DamageSource::Player && IsGrenade());
}

// Items never make explosive projectiles pierce, because those must stop at the enemy to damage it.
bool Ammo::HasPiercingItem() const {
    return !explosion_ && !IsHelper(damageInfo.weaponType) && !IsGrenade() && Item(Modifier::PiercingBullets) > 0;
}

void Ammo::SetPiercing(bool state) {
    isPiercing = state || HasPiercingItem();
}

// Begins the flight, now that the gun has written damage and owner on the projectile.
void Ammo::TakeOff() {
    hasTakenOff_ = true;
    acceleratedSpeedMagnitude = initialVelocityMagnitude = Velocity().Length();
    if (DamageInfo::IsBossSource(damageInfo.source)) DestroyableBossAmmo::Mark(Object(), true);
    if (wave_) wave_->Initialize();
    LaunchStreak();
    if (IsOnHeroesLayer()) {
        const bool bounces = Item(Modifier::RichochetBullets) > 0;
        if (isPiercing && bounces) isRicocheting = true;
        if (isRicocheting && Item(Modifier::PiercingBullets) > 0) isPiercing = true;
        if (bounces && isRicocheting && damageInfo.source == DamageSource::Player)
            maxNumCollisions = int(Item(Modifier::RichochetBullets));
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
    if (streak->lightSpriteRenderer && picture_)
        streak->lightSpriteRenderer->color = Lerp(picture_->color, Color(), 0.75f).WithAlpha(0.6f);
    streak->Launch(Object());
}

void Ammo::FixedUpdate() {
    if (!hasTakenOff_) TakeOff();
    if (hasTrigger_ && body_ && !body_->isSwept) FeelAhead();
}

void Ammo::Update() {
    if (!hasTakenOff_) TakeOff(); // while it still has its speed: it may be held at once
    flyingDistance = Vec2(Position() - startPosition).Length();
    if (!body_ || HangsInTheAir()) return;
    ChangeSpeed();
    storedVelocity = body_->velocity;
    if (whim_) whim_->UpdateVelocity();
    if (!IsHeros() && GameplayTools::CheckIfPositionIsOutsideOfEnterance(Position(), kBeyondRoom)) DestroyMe();
    collisionCooldown -= Time::Delta();
    lifetime -= Time::Delta();
    if (lifetime >= 0 || isBeingDestroyed) return;
    ShowSpark();
    DestroyMe();
}

// Returns true while a paused projectile hangs still; its lifetime is stopped, too.
bool Ammo::HangsInTheAir() {
    if (!pausedVelocity) return false;
    if (!std::exchange(velocityPauseActive, true)) pausedVelocityValue = body_->velocity;
    if (pausedVelocityTime > 0) {
        body_->velocity = {};
        pausedVelocityTime -= Time::Delta();
        return true;
    }
    pausedVelocity = velocityPauseActive = false;
    body_->velocity = pausedVelocityValue;
    return false;
}

void Ammo::ChangeSpeed() {
    const Vec2 way = body_->velocity.Unit();
    float speed = body_->velocity.Length();
    if (isSlowingDown && flyingDistance > kSteadyStart)
        speed = std::max(minimumSlowedVelocity, speed - slowFactor * Time::Delta());
    if (isAccelerating && flyingDistance > accelerationStartDistance) {
        const float danger = IsHeros() ? 1 : GameMaster::EnemiesGlobalDangerFactor;
        acceleratedSpeedMagnitude += accelerationFactor * Time::Delta() * danger;
        speed = std::min(acceleratedSpeedMagnitude, maxAcceleratedVelocity * danger);
    }
    if (maxSpeed > 0) speed = std::min(speed, maxSpeed);
    body_->velocity = way * speed;
    if (wave_ && maxSpeed > 0 && wave_->initialVelocity.Length() > maxSpeed)
        wave_->initialVelocity = wave_->initialVelocity.Unit() * maxSpeed;
}

void Ammo::DestroyMe() {
    if (std::exchange(isBeingDestroyed, true)) return;
    SettleHealth();
    if (explosion_) {
        if (IsHeros() && sourcePlayer) explosion_->sourcePlatformerCharacter2D = sourcePlayer;
        if (explosion_->damageInfo.source == DamageSource::NotSet) explosion_->damageInfo = damageInfo;
    }
    for (const Ref<IDetachOnDestroy>& trail : trails_)
        if (trail) trail->OnDestroyCustom();
    for (const Ref<IOnDestroy>& listener : listeners_)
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
    if (!emitter || !onHitSoundVelocityParameter || !body_) return;
    const float speed = body_->velocity.Length() / kLoudest;
    emitter->SetParameter("Grenade_Bounce_ImpactForce_Mod", std::min(1.f, speed * speed));
}

Routine Ammo::EnableColliderAfter(float seconds) {
    co_await Seconds(seconds);
    if (!colliders_.empty()) colliders_[0]->SetEnabled(true);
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
                colorableParticles && picture_ ? picture_->color : original->GetComponent<ParticleSystem>()->startColor;
    };
    paint(shown, effect->Object());
    paint(shown->FindChild("Sparks"), effect->Object().FindChild("Sparks"));
}
COMPONENT(Ammo)
