#include "hazards/props/explosive_barrel.h"

#include "combat/combo_system.h"
#include "combat/damage/kinds.h"
#include "combat/damage/traits.h"
#include "combat/damageable_object_enemy.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/explosion.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"
#include "hazards/check_player_trigger.h"
#include "hero/crosshair.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "presentation/devices/android_input.h"
#include "ui/panels/main_menu.h"
#include "ui/popups/action_popups.h"

namespace {
constexpr int kThrowsToLearn = 5;
constexpr float kAimLength = 1.4f, kKickSpeed = 40; // their product is units a second
constexpr float kFastestDownward = -5;              // units a second
constexpr Vec2 kGlancingKick{20, 2};                // for steeper ones: added sideways, and what is left upward
constexpr float kKickedMass = 20, kKickedSpin = 360;
constexpr float kFrostWhileAiming = 2; // seconds more, once
constexpr Vec2 kTouchMargin{0.4f, 0.4f};
constexpr Vec3 kPromptOffset{0, 0.6f};
}

void ExplosiveBarrel::Start() {
    FindWhatIsKicked();
    if (directionArrow) directionArrow->SetActive(false);
    if (particles) particles->Object().SetActive(false);
    if (const Ref<Explosion> blast = GetComponent<Explosion>()) blast->damageInfo.type = DamageType::Explosion;
    if (MustTeachKick()) actionPopUp = Object().AddComponent<ActionPopUp>();
}

// Finds the damage model and the body of what is kicked. It is a barrel with this component, or the enemy above this
// object, whom a hero may kick once he is in ice.
void ExplosiveBarrel::FindWhatIsKicked() {
    if (!barrelDamageableObject) barrelDamageableObject = GetComponentInParent<DamageableObjectEnemy>();
    if (!rigidbody2D) rigidbody2D = barrelDamageableObject->GetComponent<Body>();
}

// Players who haven't kicked many barrels are told how.
bool ExplosiveBarrel::MustTeachKick() const {
    const bool isBarrel = HasTrait(barrelDamageableObject->damageInfo.source, Trait::Barrel);
    return isBarrel && GameData::FindInstance()->heroStats[StatsNames::BarrelsThrown] < kThrowsToLearn;
}

// A barrel blows up at the end of its fuse, or on an enemy whom it hits while it burns. Until then a hero may kick it.
void ExplosiveBarrel::Update() {
    if (barrelDamageableObject->isDead || Time::IsPaused()) return;
    if (canBurn) BurnFuse();
    if (isBurning && TouchesEnemy()) BlowUp();
    const bool hasBlownUp = barrelDamageableObject->isDead;
    if (!hasBlownUp) OfferKick();
}

// Lets a hero kick it, as long as one is near and nobody has kicked it yet.
void ExplosiveBarrel::OfferKick() {
    const bool isInReach = IsHeroNear() && MayBeKickedAtAll();
    const Ref<PlatformerCharacter2D> nearest = SessionData::FindInstance()->GetClosestPlayer(Object());
    const bool isButtonForPackage = nearest && nearest->isNearPackage;
    // While a finger aims, its button stays: without it the barrel would fly at once.
    if (!isButtonForPackage) OfferTouchButton(isInReach && (isPlayerGoingToKick || CanBeThrown()));
    if (isInReach)
        LetHeroKick(nearest);
    else
        StopAiming();
    ShowPrompt(isInReach && !isBurning, nearest);
}

// The nearest hero presses the use button, aims as long as he holds it, and kicks as he lets go. While he aims he is
// the `kicker_`, even if his friend comes nearer.
void ExplosiveBarrel::LetHeroKick(const Ref<PlatformerCharacter2D>& nearest) {
    const bool canKickerGoOn = kicker_ && !kicker_->isDead;
    if (!canKickerGoOn) StopAiming();
    const bool wantsToKick = nearest && nearest->userControl->PressesUse();
    if (wantsToKick && CanBeThrown()) StartAiming(nearest);
    if (isPlayerGoingToKick) Aim();
}

bool ExplosiveBarrel::IsHeroNear() const {
    return checkPlayerTriggerInKickRegion && checkPlayerTriggerInKickRegion->playerInside;
}

// Enemies can be kicked only in ice, and only with the skill for it.
bool ExplosiveBarrel::MayBeKickedAtAll() const {
    const bool isThing = DamageInfo::IsPassiveObject(barrelDamageableObject->damageInfo.source);
    if (isThing) return true;
    return IsHeldByFrost(*barrelDamageableObject) &&
           PlatformerCharacter2D::GetPlayerParameter(GameData::PlayerParameterType::KickFrozenEnemies).value >= 1;
}

// Returns whether the nearest hero is free to kick it, and nobody does so already.
bool ExplosiveBarrel::CanBeThrown() const {
    if (isPlayerGoingToKick || isBurning) return false;
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->GetClosestPlayer(Object());
    const bool isHeroFree = hero && !hero->isKickingBarrel && !hero->isNearPackage && !hero->blockUseInput;
    return isHeroFree && !Menu().Object().IsActive();
}

// A barrel that has lost enough health catches fire, and blows up after some seconds.
void ExplosiveBarrel::BurnFuse() {
    const bool isDamaged = barrelDamageableObject->getHealthPercentage() <= healthPercentThreshold / 100;
    if (isDamaged) isBurning = true;
    if (!isBurning) return;
    if (particles) particles->Object().SetActive(true);
    timeToBlow -= Time::Delta();
    if (timeToBlow < 0) BlowUp();
}

// Returns whether it is at an enemy on whom it would blow up. Barrels and enemies pass through each other, so there is
// no contact to wait for.
bool ExplosiveBarrel::TouchesEnemy() const {
    const Rect body = barrelDamageableObject->GetComponent<Collider>()->Bounds();
    std::array<Ref<Collider>, 16> found;
    const int count = Physics::InBox(body.Center(), Vec2(body.width, body.height) + kTouchMargin,
                                     LayerMask::Of(Layers::Find("Enemy")), found);
    return std::any_of(found.begin(), found.begin() + count, [this](const auto& thing) { return IsSetOffBy(thing); });
}

// Loot and barrels count as enemies, too, but don't set it off. Nor does its own collider.
bool ExplosiveBarrel::IsSetOffBy(const Ref<Collider>& thing) const {
    const auto enemy = thing->GetComponentInParent<DamageableObjectEnemy>();
    if (!enemy || enemy == barrelDamageableObject) return false;
    const DamageSource kind = enemy->damageInfo.source;
    return !IsLoot(kind) && !HasTrait(kind, Trait::Barrel);
}

void ExplosiveBarrel::Collided(const Collision& collision) {
    if (blowOnWallCollision && isBurning && collision.other->Object().tag == "Collision") BlowUp();
}

void ExplosiveBarrel::BlowUp() const {
    barrelDamageableObject->Kill({}, barrelDamageableObject->lastDamageSourcePlatformerCharacter2D);
}

// Called when the barrel is destroyed, or the enemy in ice is killed.
void ExplosiveBarrel::OnKill() {
    StopAiming();
    ShowPrompt(false, nullptr);
    const Ref<Explosion> blast = GetComponent<Explosion>();
    const bool goesOffByItself = IsBarrel(); // the damage model sees to that, but doesn't know of an enemy's explosion
    if (blast && !goesOffByItself) blast->OnDestroyCustom();
}

// A touch screen shows the use button only when needed. All barrels share it, so each takes back only its own offer.
void ExplosiveBarrel::OfferTouchButton(bool isOffered) {
    const bool wasOffered = offersUseButton_;
    offersUseButton_ = isOffered;
    if (isOffered || wasOffered) AndroidInput::OfferUseButton(isOffered);
}

// The hero may take his time: when he aims for the first time, the enemy gets to stay in ice a little longer.
void ExplosiveBarrel::StartAiming(const Ref<PlatformerCharacter2D>& hero) {
    kicker_ = hero;
    isPlayerGoingToKick = hero->isKickingBarrel = true;
    if (const Ref<Explosion> blast = GetComponent<Explosion>()) blast->sourcePlatformerCharacter2D = hero;
    const bool mayThawTooSoon = barrelDamageableObject->isFrozen && !hasExtendedFrost_;
    if (mayThawTooSoon) {
        hasExtendedFrost_ = true;
        barrelDamageableObject->freezeTimer += kFrostWhileAiming;
    }
}

// Called in each frame while a hero aims. He kicks as he lets go of the button.
void ExplosiveBarrel::Aim() {
    const Vec2 aim = kicker_->playerWeaponController->AimThrow() * kAimLength;
    ShowAim(aim);
    const bool hasLetGo = !kicker_->userControl->HoldsUse();
    if (hasLetGo) KickBarrel(aim, kicker_);
}

void ExplosiveBarrel::ShowAim(Vec2 aim) {
    directionArrow->SetActive(true);
    // Below a mirrored enemy the arrow's own axes are mirrored, too.
    const Placement& parent = directionArrow->Parent()->World();
    directionArrow->SetLocalRotation(Rotation(Vec2(parent.ToLocal(parent.position + Vec3(aim))).Angle()));
}

void ExplosiveBarrel::StopAiming() {
    if (!isPlayerGoingToKick) return;
    isPlayerGoingToKick = false;
    if (kicker_) kicker_->isKickingBarrel = false;
    directionArrow->SetActive(false);
}

// Shows or hides the outline of what can be kicked, and to beginners also the button for that.
void ExplosiveBarrel::ShowPrompt(bool isShown, const Ref<PlatformerCharacter2D>& hero) const {
    if (barrelContour) barrelContour->SetActive(isShown);
    if (!actionPopUp) return;
    if (!isShown) return actionPopUp->DisablePopUp();
    actionPopUp->MoveToTargetPosition(barrelDamageableObject->hitNumberPoint->Position() + kPromptOffset);
    actionPopUp->EnablePopUp(hero, "#Use2#");
}

// What is kicked down at the ground glances off it: faster to the side, and a little upward.
Vec2 ExplosiveBarrel::KickVelocity(Vec2 velocityDirection) {
    const Vec2 velocity = velocityDirection * kKickSpeed;
    const bool glancesOff = velocity.y < kFastestDownward;
    if (!glancesOff) return velocity;
    const float sideways = velocity.x >= 0 ? kGlancingKick.x : -kGlancingKick.x;
    return {velocity.x + sideways, kGlancingKick.y};
}

// The barrel, or the enemy in ice, flies off.
void ExplosiveBarrel::KickBarrel(Vec2 velocityDirection, const Ref<PlatformerCharacter2D>& kicker) {
    StopAiming();
    barrelDamageableObject->lastDamageSourcePlatformerCharacter2D = kicker;
    kicker->anim->SetTrigger("Kick");
    FlyOff(KickVelocity(velocityDirection));
    ShowPrompt(false, kicker);
    BecomeLive();
    ComboSystem::RefreshCombos();
    HeroStats::IncrementStat(StatsNames::BarrelsThrown, kicker, 1);
}

// From now on it blows up on an enemy. Even an enemy in ice does so, who then counts as burning.
void ExplosiveBarrel::BecomeLive() {
    isBurning = true;
    ShowTrail();
    if (const Ref<Explosion> blast = GetComponent<Explosion>()) blast->doExplode = true;
}

// A barrel spins in the air. An enemy stays upright, because he may thaw and walk on.
void ExplosiveBarrel::FlyOff(Vec2 velocity) {
    rigidbody2D->isKinematic = false;
    rigidbody2D->mass = kKickedMass;
    rigidbody2D->velocity = velocity;
    if (!IsBarrel()) return;
    rigidbody2D->isUpright = false;
    rigidbody2D->AddTorque(kKickedSpin);
}

// Shows that this is live. A barrel has a fire of its own in `particles`. An enemy in ice, who can be kicked like one,
// gets a trail instead.
void ExplosiveBarrel::ShowTrail() {
    if (!particles) {
        const Ref<SceneObject> trail = Instantiate(PrefabReference::GetPrefab("EnemyThrow_IceTrail"),
                                                   barrelDamageableObject->BodyCenter(), Rotation(0), Object());
        particles = trail->GetComponent<ParticleSystem>();
    }
    particles->Object().SetActive(true);
}

// Called when the room falls asleep, or an enemy thaws and is no bomb any more. A barrel burns on when the room wakes.
void ExplosiveBarrel::Disabled() {
    StopAiming();
    OfferTouchButton(false);
    if (IsBarrel()) return;
    isBurning = hasExtendedFrost_ = false;
    if (particles) particles->Object().SetActive(false);
    if (const Ref<Explosion> blast = GetComponent<Explosion>()) blast->doExplode = false;
}
COMPONENT(ExplosiveBarrel)
