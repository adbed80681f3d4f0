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
constexpr float kSteepestKick = -5;                 // units a second, downward
constexpr Vec2 kGlancingKick{20, 2};                // for steeper ones: added sideways, and what is left upward
constexpr float kKickedMass = 20, kKickedSpin = 360;
constexpr float kFrostWhileAiming = 2; // seconds more, once
constexpr Vec2 kTouchMargin{0.4f, 0.4f};
constexpr Vec3 kPromptOffset{0, 0.6f};
}

void ExplosiveBarrel::Start() {
    if (!barrelDamageableObject) barrelDamageableObject = GetComponentInParent<DamageableObjectEnemy>();
    if (!rigidbody2D) rigidbody2D = barrelDamageableObject->GetComponent<Body>();
    if (directionArrow) directionArrow->SetActive(false);
    if (particles) particles->Object().SetActive(false);
    if (HasTrait(barrelDamageableObject->damageInfo.source, Trait::Barrel) &&
        GameData::FindInstance()->heroStats[StatsNames::BarrelsThrown] < kThrowsToLearn)
        actionPopUp = Object().AddComponent<ActionPopUp>();
    if (const Ref<Explosion> blast = GetComponent<Explosion>()) blast->damageInfo.type = DamageType::Explosion;
}

void ExplosiveBarrel::Update() {
    if (barrelDamageableObject->isDead || Time::IsPaused()) return;
    if (canBurn) BurnFuse();
    if (isBurning && TouchesEnemy()) BlowUp();
    const bool hasBlownUp = barrelDamageableObject->isDead;
    if (!hasBlownUp) OfferKick();
}

// A hero beside it presses the use button, aims as long as he holds it, and kicks as he lets go.
void ExplosiveBarrel::OfferKick() {
    const bool isNear = IsHeroNear() && MayBeKickedAtAll();
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->GetClosestPlayer(Object());
    const bool isButtonForPackage = hero && hero->isNearPackage;
    // While a finger aims, its button stays: without it the barrel would fly at once.
    if (!isButtonForPackage) OfferUseButton(isNear && (isPlayerGoingToKick || CanBeThrown()));

    const bool isKickerThere = isNear && kicker_ && !kicker_->isDead;
    if (!isKickerThere) StopAiming();
    if (isNear && hero && hero->userControl->PressesUse() && CanBeThrown()) StartAiming(hero);
    if (isPlayerGoingToKick) {
        const Vec2 aim = kicker_->playerWeaponController->ThrowDirection() * kAimLength;
        ShowAim(aim);
        if (!kicker_->userControl->HoldsUse()) Throw(aim);
    }
    ShowPrompt(isNear && !isBurning, hero);
}

bool ExplosiveBarrel::IsHeroNear() const {
    return checkPlayerTriggerInKickRegion && checkPlayerTriggerInKickRegion->playerInside;
}

bool ExplosiveBarrel::MayBeKickedAtAll() const {
    if (DamageInfo::IsPassiveObject(barrelDamageableObject->damageInfo.source)) return true;
    return IsHeldByFrost(*barrelDamageableObject) &&
           PlatformerCharacter2D::GetPlayerParameter(GameData::PlayerParameterType::KickFrozenEnemies).value >= 1;
}

bool ExplosiveBarrel::CanBeThrown() const {
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->GetClosestPlayer(Object());
    return !isPlayerGoingToKick && !isBurning && hero && !hero->isKickingBarrel && !hero->isNearPackage &&
           !hero->blockUseInput && !Menu().Object().IsActive();
}

void ExplosiveBarrel::BurnFuse() {
    isBurning |= barrelDamageableObject->getHealthPercentage() <= healthPercentThreshold / 100;
    if (!isBurning) return;
    if (particles) particles->Object().SetActive(true);
    timeToBlow -= Time::Delta();
    if (timeToBlow < 0) BlowUp();
}

// Barrels and enemies pass through each other, so there is no contact to wait for.
bool ExplosiveBarrel::TouchesEnemy() const {
    const Rect body = barrelDamageableObject->GetComponent<Collider>()->Bounds();
    std::array<Ref<Collider>, 16> found;
    const int count = Physics::InBox(body.Center(), Vec2(body.width, body.height) + kTouchMargin,
                                     LayerMask::Of(Layers::Find("Enemy")), found);
    return std::any_of(found.begin(), found.begin() + count, [&](const Ref<Collider>& collider) {
        const auto enemy = collider->GetComponentInParent<DamageableObjectEnemy>();
        return enemy && enemy != barrelDamageableObject && !IsLoot(enemy->damageInfo.source) &&
               !HasTrait(enemy->damageInfo.source, Trait::Barrel);
    });
}

void ExplosiveBarrel::Collided(const Collision& collision) {
    if (blowOnWallCollision && isBurning && collision.other->Object().tag == "Collision") BlowUp();
}

void ExplosiveBarrel::BlowUp() const {
    barrelDamageableObject->Kill({}, barrelDamageableObject->lastDamageSourcePlatformerCharacter2D);
}

// The damage model sets off only an explosion on its own object. That of an enemy in ice is on this part.
void ExplosiveBarrel::OnKill() {
    StopAiming();
    ShowPrompt(false, nullptr);
    const Ref<Explosion> blast = GetComponent<Explosion>();
    if (blast && !GetComponent<DamageableObjectEnemy>()) blast->OnDestroyCustom();
}

// A barrel far away says nothing, or it would take the button from one nearby.
void ExplosiveBarrel::OfferUseButton(bool isOffered) {
    const bool hasSomethingToSay = isOffered || offersUseButton_;
    offersUseButton_ = isOffered;
    if (hasSomethingToSay) AndroidInput::OfferUseButton(isOffered);
}

void ExplosiveBarrel::StartAiming(const Ref<PlatformerCharacter2D>& hero) {
    kicker_ = hero;
    isPlayerGoingToKick = hero->isKickingBarrel = true;
    if (const Ref<Explosion> blast = GetComponent<Explosion>()) blast->sourcePlatformerCharacter2D = hero;
    const bool mayThawTooSoon = barrelDamageableObject->isFrozen && !hasExtendedFrost_;
    if (!mayThawTooSoon) return;
    hasExtendedFrost_ = true;
    barrelDamageableObject->freezeTimer += kFrostWhileAiming;
}

void ExplosiveBarrel::ShowAim(Vec2 aim) {
    directionArrow->SetActive(true);
    // Below a mirrored enemy the arrow's own axes are mirrored, too.
    const Placement& parent = directionArrow->Parent()->World();
    directionArrow->SetLocalRotation(Rotation(Vec2(parent.ToLocal(parent.position + Vec3(aim))).Angle()));
}

void ExplosiveBarrel::Throw(Vec2 aim) {
    const Ref<PlatformerCharacter2D> hero = kicker_;
    KickBarrel(aim, hero);
    HeroStats::IncrementStat(StatsNames::BarrelsThrown, hero, 1);
}

void ExplosiveBarrel::StopAiming() {
    if (!isPlayerGoingToKick) return;
    isPlayerGoingToKick = false;
    if (kicker_) kicker_->isKickingBarrel = false;
    directionArrow->SetActive(false);
}

void ExplosiveBarrel::ShowPrompt(bool isShown, const Ref<PlatformerCharacter2D>& hero) const {
    if (barrelContour) barrelContour->SetActive(isShown);
    if (!actionPopUp) return;
    if (!isShown) return actionPopUp->DisablePopUp();
    actionPopUp->MoveToTargetPosition(barrelDamageableObject->hitNumberPoint->Position() + kPromptOffset);
    actionPopUp->EnablePopUp(hero, "#Use2#");
}

Vec2 ExplosiveBarrel::KickVelocity(Vec2 velocityDirection) {
    const Vec2 velocity = velocityDirection * kKickSpeed;
    if (velocity.y >= kSteepestKick) return velocity;
    return {velocity.x + (velocity.x >= 0 ? kGlancingKick.x : -kGlancingKick.x), kGlancingKick.y};
}

void ExplosiveBarrel::KickBarrel(Vec2 velocityDirection, const Ref<PlatformerCharacter2D>& kicker) {
    StopAiming();
    barrelDamageableObject->lastDamageSourcePlatformerCharacter2D = kicker;
    kicker->isKickingBarrel = false;
    kicker->anim->SetTrigger("Kick");
    rigidbody2D->isKinematic = false;
    rigidbody2D->mass = kKickedMass;
    rigidbody2D->velocity = KickVelocity(velocityDirection);
    if (GetComponent<Body>()) { // an enemy in ice stays upright, because it may thaw and walk on
        rigidbody2D->isUpright = false;
        rigidbody2D->AddTorque(kKickedSpin);
    }
    ShowPrompt(false, kicker);
    isBurning = true;
    if (!particles)
        particles = Instantiate(PrefabReference::GetPrefab("EnemyThrow_IceTrail"), barrelDamageableObject->BodyCenter(),
                                Rotation(0), Object())
                        ->GetComponent<ParticleSystem>();
    particles->Object().SetActive(true);
    if (const Ref<Explosion> blast = GetComponent<Explosion>()) blast->doExplode = true;
    ComboSystem::RefreshCombos();
}

// An enemy that thaws is no bomb any more.
void ExplosiveBarrel::Disabled() {
    StopAiming();
    OfferUseButton(false);
    if (canBurn) return;
    isBurning = hasExtendedFrost_ = false;
    if (particles) particles->Object().SetActive(false);
    if (const Ref<Explosion> blast = GetComponent<Explosion>()) blast->doExplode = false;
}
COMPONENT(ExplosiveBarrel)
