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
constexpr float kLoudSpeed = 35;  // units a second, from which a grenade is as loud as it gets
constexpr float kBeyondRoom = -5; // that far outside an entrance enemy shots end
constexpr int kDebrisKept = 7;

// Some things, such as beetles, let the heroes' shots through.
void PassThroughWhatIgnoresHeroesShots(Collider& collider) {
    for (const Ref<Collider>& ignored : SessionData::FindInstance()->ammoToIgnoreCollisionColliders)
        if (ignored) collider.Ignore(ignored);
}

// An item lets its hero, and so his friend, shoot down what enemies shoot.
bool CanHeroesShootBulletsDown() {
    return std::ranges::any_of(SessionData::FindInstance()->alivePlayers,
                               [](const auto& hero) { return ItemValue(hero, Modifier::SuperBullet) > 0; });
}

// A wave sets its projectile's velocity anew in each step, from its own speed along the line.
void LimitSpeed(SinusoidVelocityModifier& wave, float maxSpeed) {
    const bool isTooFast = wave.initialVelocity.Length() > maxSpeed;
    if (isTooFast) wave.initialVelocity = wave.initialVelocity.Unit() * maxSpeed;
}

// Returns the speed below which the projectile doesn't slow down. Its template may leave that to chance.
float RollSlowestSpeed(const Ammo& shot) {
    const bool isRandom = shot.randomMaxSlowedVelocity != -1;
    return isRandom ? Random(shot.minSlowedVelocity, shot.randomMaxSlowedVelocity) : shot.minSlowedVelocity;
}

template <class Listener> void TellOfEnd(const std::vector<Ref<Listener>>& parts) {
    for (const Ref<Listener>& part : parts)
        if (part) part->OnDestroyCustom();
}
}

// Called once, when the pool makes the projectile for many flights.
void Ammo::Created() {
    FindParts();
    NoteAuthored();
    maxLifeTime = std::max(minLifeTime, maxLifeTime); // templates may set only the shortest
    hitEnemies.reserve(4);                            // so that a hit allocates nothing
    GameplayTools::SetChildrenLayers(Object(), Object().layer);
    // On a slow device players can do without moving pictures.
    if (animator) animator->Object().AddComponent<DisableOnLowGraphicQuality>()->onlyDisableAnimator = true;
}

// Finds the parts that its template has, and notes how it meets things: as a solid body, by triggers, or both.
void Ammo::FindParts() {
    ownBody = GetComponent<Body>();
    picture = GetComponentInChildren<SpriteRenderer>();
    animator = GetComponentInChildren<Animator>();
    sawBloodAdd = Object().FindChild("Blood");
    explosion = GetComponent<Explosion>();
    chain = GetComponent<ExplodeReactionChain>();
    wave = GetComponent<SinusoidVelocityModifier>();
    randomSpeed = GetComponent<RandomRigidbodySpeedModification>();
    colliders = GetComponentsInChildren<Collider>();
    addOns = GetComponents<IOnAmmoContact>();
    trails = GetComponentsInChildren<IDetachOnDestroy>(kInactiveToo);
    listeners = GetComponents<IOnDestroy>();

    const bool isSwept = ownBody && ownBody->isSwept; // all colliders of such a body are triggers
    for (const Ref<Collider>& collider : colliders) {
        if (collider->isTrigger || isSwept)
            hasTrigger = true;
        else
            isSolid = true;
    }
}

// The pool has handed it out for a new flight, or the heroes are back in the room that they left while it flew.
void Ammo::Enabled() {
    if (isLockedOnLevel)
        FlyOn();
    else
        Reset();
}

// It flies on as it did when the heroes left. What lay still then is gone.
void Ammo::FlyOn() {
    if (ownBody) ownBody->velocity = storedVelocity;
    const bool layStill = storedVelocity.Length() < 0.01f;
    if (layStill) Object().SetActive(false);
}

// Begins a new flight, on which nothing must be left of the one before.
void Ammo::Reset() {
    RestoreAuthored();
    RestoreParts();
    lifetime = Random(minLifeTime, maxLifeTime);
    AmmoFlight& lastFlight = *this; // the members that say whose it was, and what happened to it
    lastFlight = {};
    hitEnemies.clear();
    startPosition = Position();
    minimumSlowedVelocity = RollSlowestSpeed(*this);
    RollCritical();
}

// Notes the template's values that a flight may change. RestoreAuthored gives them to the next one.
void Ammo::NoteAuthored() {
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
}

// Takes back what guns, items and hits changed during the flight before.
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

// Makes all parts look and touch things as they do at the start of a flight.
void Ammo::RestoreParts() {
    if (eliteAmmoParticle) eliteAmmoParticle->SetActive(false);
    if (sawBloodAdd) sawBloodAdd->SetActive(false);
    if (chain) chain->Disarm();
    // It may have stood still with a frozen enemy. This lets it run again, if the player's settings allow that.
    if (animator) animator->GetComponent<DisableOnLowGraphicQuality>()->CheckShouldBeActive();
    DestroyableBossAmmo::Mark(Object(), /*isBosses=*/false);
    for (const Ref<Collider>& collider : colliders) {
        collider->SetEnabled(true);
        if (IsOnHeroesLayer()) PassThroughWhatIgnoresHeroesShots(*collider);
    }
}

void Ammo::Start() {
    if (IsOnHeroesLayer()) Effects::Prepare(WallDebrisOfWorld(), kDebrisKept);
}

// Decides by chance whether the shot is a critical hit.
void Ammo::RollCritical() {
    isCritical = canCritical && RollsCritical(OrFirstHero(sourcePlayer), afterEffectCriticalChance);
}

// Returns how much the shooter's items give of something; nothing for an enemy's shot.
float Ammo::Item(Modifier modifier) const {
    return ItemValue(sourcePlayer, modifier);
}

Vec2 Ammo::Velocity() const {
    return ownBody ? ownBody->velocity : Vec2();
}

// The shots of the heroes' guns have a layer of their own, which is named after all ammo.
bool Ammo::IsOnHeroesLayer() const {
    return Layers::NameOf(Object().layer) == "Ammo";
}

// Also true for what their turrets and drones shoot, and for their grenades.
bool Ammo::IsHeros() const {
    const bool isHerosGrenade = IsGrenade() && damageInfo.source == DamageSource::Player;
    return IsOnHeroesLayer() || IsHelper(damageInfo.weaponType) || isHerosGrenade;
}

// Items never make explosive projectiles pierce, because those must stop at the enemy to damage it.
bool Ammo::MayItemsPierce() const {
    return !explosion && !IsHelper(damageInfo.weaponType) && !IsGrenade();
}

bool Ammo::HasPiercingItem() const {
    return MayItemsPierce() && Item(Modifier::PiercingBullets) > 0;
}

// The gun says whether the shot pierces. Items may make it pierce anyway.
void Ammo::SetPiercing(bool state) {
    isPiercing = state || HasPiercingItem();
}

// Begins the flight, at its first frame, step or contact: only by then the gun has said whose it is, and how fast.
void Ammo::TakeOff() {
    hasTakenOff = true;
    initialVelocityMagnitude = Velocity().Length();
    acceleratedSpeedMagnitude = initialVelocityMagnitude; // which grows if it accelerates
    FollowRulesOfShooter();
    if (wave) wave->Initialize();
    LaunchStreak();
}

// A boss's shots end with him, a hero's may get more from his items, and those of ordinary enemies may be shot down.
void Ammo::FollowRulesOfShooter() {
    const bool isBosses = DamageInfo::IsBossSource(damageInfo.source);
    if (isBosses) DestroyableBossAmmo::Mark(Object(), /*isBosses=*/true);
    if (IsOnHeroesLayer()) CombineRicochetAndPiercing();
    if (IsOrdinaryEnemys() && CanHeroesShootBulletsDown()) isDestroyable = true;
}

// No item helps against the shots of bosses and the fire from traps.
bool Ammo::IsOrdinaryEnemys() const {
    return !IsHeros() && !DamageInfo::IsBossSource(damageInfo.source) && damageInfo.source != DamageSource::FireTrap;
}

// With the item for it, a shot that pierces also bounces, as often as the item says, and one that bounces also pierces.
void Ammo::CombineRicochetAndPiercing() {
    const float bouncesByItem = Item(Modifier::RichochetBullets);
    const bool hasItemForBounces = bouncesByItem > 0;
    const bool hasItemForPiercing = Item(Modifier::PiercingBullets) > 0;
    const bool doesBoth = (isPiercing && hasItemForBounces) || (isRicocheting && hasItemForPiercing);
    if (doesBoth) {
        isPiercing = true;
        isRicocheting = true;
    }

    const bool doesItemCount = isRicocheting && hasItemForBounces && damageInfo.source == DamageSource::Player;
    if (doesItemCount) maxNumCollisions = int(bouncesByItem) + 1; // it ends at the wall after its last bounce
}

// Some shots draw a streak of light behind them, paler than they are.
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
    const bool mayJumpOverEnemies = hasTrigger && ownBody && !ownBody->isSwept;
    if (mayJumpOverEnemies) HitEnemyAhead();
}

// Lets the projectile fly on for a frame, unless it is paused and hangs in the air.
void Ammo::Update() {
    if (!hasTakenOff) TakeOff(); // before a pause takes its speed away
    flyingDistance = Vec2(Position() - startPosition).Length();
    if (!ownBody) return;
    if (pausedVelocity) HangInAir(); // which may end the pause
    if (!pausedVelocity) Fly();
}

// A frame of the flight, which may be its last one.
void Ammo::Fly() {
    UpdateVelocity();
    if (HasLeftRoom()) {
        DestroyMe();
        return;
    }
    CountRollingAsBounces();
    collisionCooldown -= Time::Delta();
    CountDownLifetime();
}

// Also notes the velocity, for when it bounces or the heroes leave. What chance changes is noted a frame later.
void Ammo::UpdateVelocity() {
    ChangeSpeed();
    storedVelocity = ownBody->velocity;
    if (randomSpeed) randomSpeed->UpdateVelocity();
}

// Only the shots of enemies end outside the room.
bool Ammo::HasLeftRoom() const {
    return !IsHeros() && GameplayTools::CheckIfPositionIsOutsideOfEnterance(Position(), kBeyondRoom);
}

void Ammo::CountDownLifetime() {
    lifetime -= Time::Delta();
    const bool isTimeOver = lifetime < 0 && !isBeingDestroyed;
    if (!isTimeOver) return;
    ShowSpark();
    DestroyMe();
}

// A grenade ends after so many bounces. One that rolls along the ground doesn't bounce, so a moment of that counts.
void Ammo::CountRollingAsBounces() {
    constexpr float kHardlyUpOrDown = 0.5f;  // units a second
    constexpr float kCountsAsBounce = 0.12f; // seconds of rolling
    const bool canRoll = IsHeros() && maxNumCollisions > 1 && ownBody->gravityScale > 0;
    if (!canRoll) return;
    const bool isRolling = numCollisions > 0 && std::abs(ownBody->velocity.y) < kHardlyUpOrDown;
    rollsFor = isRolling ? rollsFor + Time::Delta() : 0;
    if (rollsFor < kCountsAsBounce) return;
    rollsFor = 0;
    ++numCollisions;
    if (numCollisions >= maxNumCollisions) DestroyMe();
}

// Called each frame while the projectile hangs in the air, for `pausedVelocityTime` more, as skulls do before they fly.
void Ammo::HangInAir() {
    if (!velocityPauseActive) BeginPause();
    if (pausedVelocityTime <= 0) return EndPause();
    ownBody->velocity = {};
    pausedVelocityTime -= Time::Delta();
}

void Ammo::BeginPause() {
    velocityPauseActive = true;
    pausedVelocityValue = ownBody->velocity; // with which EndPause lets it fly on
}

void Ammo::EndPause() {
    pausedVelocity = false;
    velocityPauseActive = false;
    ownBody->velocity = pausedVelocityValue;
}

// Some projectiles slow down or accelerate once they are under way, and some have a highest speed.
void Ammo::ChangeSpeed() {
    const Vec2 way = ownBody->velocity.Unit();
    float speed = ownBody->velocity.Length();
    const bool slowsDownByNow = isSlowingDown && flyingDistance > kSteadyStart;
    const bool acceleratesByNow = isAccelerating && flyingDistance > accelerationStartDistance;
    if (slowsDownByNow) speed = std::max(minimumSlowedVelocity, speed - slowFactor * Time::Delta());
    if (acceleratesByNow) speed = Accelerate();
    if (maxSpeed > 0) speed = std::min(speed, maxSpeed);
    ownBody->velocity = way * speed;
    if (wave && maxSpeed > 0) LimitSpeed(*wave, maxSpeed);
}

// Returns the new speed. The shots of enemies grow faster as the run becomes more dangerous.
float Ammo::Accelerate() {
    const float danger = IsHeros() ? 1 : GameMaster::EnemiesGlobalDangerFactor;
    acceleratedSpeedMagnitude += accelerationFactor * Time::Delta() * danger;
    return std::min(acceleratedSpeedMagnitude, maxAcceleratedVelocity * danger);
}

// Ends the flight, whatever the reason. Despite its name most projectiles then only go back to their pool.
void Ammo::DestroyMe() {
    if (isBeingDestroyed) return;
    isBeingDestroyed = true;
    SettleHealth();
    EndParts(); // with which a grenade or rocket explodes
    PlayImpact(soundOnHit);
    LeaveScene();
}

// Trails stay behind. All other parts hear that the flight is over, and an explosion goes off at that.
void Ammo::EndParts() const {
    TellOfEnd(trails);
    if (explosion) HandOverTo(*explosion); // it must know whose it is
    TellOfEnd(listeners);
}

// What came from the pool goes back there.
void Ammo::LeaveScene() {
    const Ref<OnDisableReturnToPoolContainer> wayBack = GetComponent<OnDisableReturnToPoolContainer>();
    if (!disableInsteadOfDestroy)
        Destroy(Object());
    else if (wayBack)
        wayBack->ChangeParentAndDisable();
    else
        Object().SetActive(false);
}

// The blast belongs to the shooter, too.
void Ammo::HandOverTo(Explosion& blast) const {
    if (IsHeros() && sourcePlayer) blast.sourcePlatformerCharacter2D = sourcePlayer;
    if (blast.damageInfo.source == DamageSource::NotSet) blast.damageInfo = damageInfo;
}

// With some items a miss costs health, and several kills with one shot give some.
void Ammo::SettleHealth() const {
    const bool isByHerosGun = !IsHelper(damageInfo.weaponType) && DamageInfo::IsPlayerFirearm(damageInfo.weaponType);
    if (!sourcePlayer || !isByHerosGun) return;
    const Ref<SessionData> session = SessionData::FindInstance();
    const int priceOfMiss = int(Item(Modifier::ReduceHpWhenMiss));
    const int gainPerKill = int(Item(Modifier::MultiKillInstantHealth));
    const bool isMultiKill = killedEnemies > 1;
    if (priceOfMiss > 0 && hitEnemies.empty()) session->ReduceHP(sourcePlayer, priceOfMiss);
    if (gainPerKill > 0 && isMultiKill) // he sees each gain by itself
        for (int i = 0; i < killedEnemies; ++i) session->AddHP(sourcePlayer, gainPerKill, /*showHealAmount=*/true);
}

// Plays the sound of a hit or a bounce, if there is one. A grenade's is the louder, the faster it is.
void Ammo::PlayImpact(const Ref<SoundTrigger>& sound) const {
    if (!sound) return;
    const Ref<SceneObject> played = sound->Play(Object());
    const bool isLouderWhenFast = onHitSoundVelocityParameter && ownBody;
    if (!played || !isLouderWhenFast) return;
    const float speed = ownBody->velocity.Length() / kLoudSpeed;
    const float loudness = std::min(1.f, speed * speed);
    if (const Ref<SoundEventEmitter> emitter = played->GetComponent<SoundEventEmitter>())
        emitter->SetParameter("Grenade_Bounce_ImpactForce_Mod", loudness);
}

// For a shot that begins inside something and must get clear of that first.
Routine Ammo::EnableColliderAfter(float seconds) {
    co_await Seconds(seconds);
    if (!colliders.empty()) colliders[0]->SetEnabled(true);
}

// Shows an effect where the projectile is, and on its layer.
Ref<SceneObject> Ammo::ShowEffect(const Ref<ParticleSystem>& effect, Vec3 offset) const {
    const Ref<SceneObject> shown = Effects::Show(effect, Position() + offset, Object().WorldRotation());
    if (shown) GameplayTools::SetChildrenLayers(shown, Object().layer);
    return shown;
}

// Shows an effect in the projectile's own colour, if its template wants that.
void Ammo::ShowColoredEffect(const Ref<ParticleSystem>& effect, Vec3 offset) const {
    const Ref<SceneObject> shown = ShowEffect(effect, offset);
    if (!shown) return;
    ChooseColorOf(shown, effect->Object());
    ChooseColorOf(shown->FindChild("Sparks"), effect->Object().FindChild("Sparks"));
}

// Effects are used again, so a part without the projectile's colour gets back that of its `original` in the template.
void Ammo::ChooseColorOf(const Ref<SceneObject>& part, const Ref<SceneObject>& original) const {
    const Ref<ParticleSystem> particles = part ? part->GetComponent<ParticleSystem>() : nullptr;
    if (!particles) return;
    const bool takesOwnColor = colorableParticles && picture;
    particles->startColor = takesOwnColor ? picture->color : original->GetComponent<ParticleSystem>()->startColor;
}
COMPONENT(Ammo)
