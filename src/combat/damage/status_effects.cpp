#include "combat/combo_system.h"
#include "combat/damage/kinds.h"
#include "combat/damage/traits.h"
#include "combat/damageable_object_base.h"
#include "common/current.h"
#include "common/parts/effects.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/scratch.h"
#include "engine/time.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kTick = 0.5f; // seconds between two bites of fire or poison
constexpr int kFireDamage = 5, kPoisonDamage = 2;
constexpr float kPoisonTime = 6;     // seconds
constexpr float kFireTime = 2.1f;    // seconds: four bites
constexpr Vec3 kStars{0, -0.5f, 0};  // from the health bar
constexpr float kLongestStun = 1000; // seconds; whoever is stunned for longer is there to be looked at, without stars

int ScaledByWorld(int damage) {
    return int(GameMaster::gm->worldScaledDamage() * float(damage));
}

// Counts both times down, and returns whether fire or poison bites now. What a frame overshoots is taken off the next
// wait, and a bite that falls on the very end doesn't come: so there are as many at every frame rate.
bool Bites(float& untilBite, float& untilEnd) {
    constexpr float kRounding = 0.002f; // seconds
    untilBite -= Time::Delta();
    untilEnd -= Time::Delta();
    if (untilBite > 0 || untilBite > untilEnd - kRounding) return false;
    untilBite += kTick;
    return true;
}

// A machine's behaviour is on a parent of the part that is hit, so its parents are told too.
template <class Listener> void Tell(const DamageableObjectBase& it, void (Listener::*hear)(bool), bool value) {
    Scratch<Ref<Listener>> listeners;
    it.Object().CollectBelow(listeners, true);
    if (DamageInfo::IsMachine(it.damageInfo.source))
        for (Ref<SceneObject> above = it.Object().Parent(); above; above = above->Parent())
            std::ranges::copy(above->GetComponents<Listener>(), std::back_inserter(listeners));
    for (const Ref<Listener>& listener : listeners)
        if (listener) (listener.Get()->*hear)(value);
}

void ShowIce(const SceneObject& object, bool isShown) {
    object.EachChild([isShown](SceneObject& child) {
        if (child.tag == "Ice") child.SetActive(isShown);
        ShowIce(child, isShown);
    });
}

bool CanBeStunned(const DamageableObjectBase& it) {
    const DamageSource kind = it.damageInfo.source;
    if (const Ref<ICanHide> hider = it.GetComponent<ICanHide>(); hider && hider->IsHidden()) return false;
    return !it.isElite && !it.isBoss && !it.isInvulnerable && !DamageInfo::IsMachine(kind) && !IsLifeless(kind) &&
           !HasTrait(kind, Trait::Accessory);
}

// Resets the animator, which cancels any attack that was under way.
void StartOver(Animator& figure, DamageSource kind) {
    figure.Rebind();
    if (HasTrait(kind, Trait::TurnsInvisible)) figure.SetBool("Visible", true);
    figure.Play("Idle");
}
}

bool IsHeldByFrost(const DamageableObjectBase& it) {
    return it.isFrozen && !it.isElite && !it.isBoss && !DamageInfo::IsMachine(it.damageInfo.source);
}

// An enemy from a saved run, or one that replaces another, may already have status effects. Their damage is already
// scaled.
void DamageableObjectBase::PrepareStatusEffects() {
    const auto wear = [this](const Ref<ParticleSystem>& look) -> Ref<ParticleSystem> {
        if (!look) return nullptr;
        const Ref<SceneObject> holder = onDeathParticlePoint ? onDeathParticlePoint : Ref<SceneObject>(Object());
        const Ref<ParticleSystem> worn = Instantiate(look, EffectPoint(), Rotation(0), holder);
        worn->Object().SetActive(false);
        return worn;
    };
    const auto recall = [this](DamageInfo& source, DamageType type) {
        if (source.type != type) source = lastDamageInfo;
        source.type = type;
    };
    burningParticlesInstance = wear(burningParticles);
    poisonParticlesInstance = wear(poisonParticles);
    recall(burningDamageSource, DamageType::Burning);
    recall(poisonDamageSource, DamageType::Poison);
    if (isFrozen) SetIsFrozen(true, freezeTimer, damageInfo.activeSuperPower);
    if (isBurning) ShowFire(true);
    if (isPoisoned) ShowPoison(true);
    if (isStunned) HoldStill();
}

void DamageableObjectBase::ShowEffect(Effect effect) const {
    Effects::Show(effects_[effect], EffectPoint());
}

void DamageableObjectBase::Ignite(const DamageInfo& info) {
    Ignite(kFireDamage, kFireTime, info);
}

void DamageableObjectBase::Ignite(int damage, float duration, const DamageInfo& info) {
    if (isImmuneToFire || isInvulnerable) return;
    burningDamageSource = info;
    burningDamageSource.type = DamageType::Burning;
    burningDuration = burningTimer = duration;
    burningDamage = ScaledByWorld(damage);
    if (!isBurning) ShowEffect(FireStart);
    ShowFire(true);
    if (isFrozen) SetIsFrozen(false);
    Detoxify();
}

void DamageableObjectBase::ShowFire(bool burns) {
    isBurning = burns;
    if (burningParticlesInstance) burningParticlesInstance->Object().SetActive(burns);
}

void DamageableObjectBase::UpdateFire() {
    if (Bites(toBurnTimer, burningTimer))
        Hit(std::max(0, burningDamage + Random(-2, 2)), {}, burningDamageSource, Position(),
            lastDamageSourcePlatformerCharacter2D, 1);
    if (burningTimer > 0 && !isDead) return;
    burningTimer = burningDuration;
    ShowFire(false);
    ShowEffect(FireEnd);
}

void DamageableObjectBase::Poison(const DamageInfo& info) {
    Poison(kPoisonDamage, kPoisonTime, info);
}

void DamageableObjectBase::Poison(int damage, float duration, const DamageInfo& info) {
    if (isImmuneToPoison || isInvulnerable) return;
    poisonDamageSource = info;
    poisonDamageSource.type = DamageType::Poison;
    poisonDuration = poisonTimer = duration;
    poisonDamage = ScaledByWorld(damage);
    if (!isPoisoned) ShowEffect(PoisonStart);
    ShowPoison(true);
    if (isFrozen) SetIsFrozen(false);
    ShowFire(false);
}

void DamageableObjectBase::Detoxify() {
    if (!isPoisoned) return;
    poisonTimer = poisonDuration;
    ShowPoison(false);
}

void DamageableObjectBase::ShowPoison(bool poisoned) {
    isPoisoned = poisoned;
    if (poisonParticlesInstance) poisonParticlesInstance->Object().SetActive(poisoned);
    Tell(*this, &IOnChangeIsPoison::OnChangeIsPoison, poisoned);
}

void DamageableObjectBase::UpdatePoison() {
    if (Bites(timeBetweenPoisonDamage, poisonTimer))
        Hit(std::max(0, poisonDamage + Random(-1, 2)), {}, poisonDamageSource, EffectPoint(),
            lastDamageSourcePlatformerCharacter2D, 1);
    if (poisonTimer > 0 && !isDead) return;
    Detoxify();
    ShowEffect(PoisonEnd);
}

void DamageableObjectBase::SetIsFrozen(bool value, float duration, Powers power) {
    if (value && (isImmuneToCold || isInvulnerable)) return;
    if (value && !isFrozen) ShowEffect(FrozenStart);
    isFrozen = value;
    freezeDuration = value ? duration : 0;
    freezeTimer = std::max(freezeDuration, freezeTimer);
    damageInfo.activeSuperPower = power;
    if (power == Powers::IceBlast) iceBlastTimer = duration;
    if (!isBoss) {
        HoldStill();
        Tell(*this, &IOnChangeIsFrozen::OnChangeIsFrozen, value);
    }
    ShowIce(Object(), value);
    if (value) {
        ShowFire(false);
        Detoxify();
        if (thisRigidbody) thisRigidbody->velocity = {};
    }
    if (animator) animator->ResetTrigger("Hit"); // or it would flinch when it thaws
}

void DamageableObjectBase::UpdateFrost() {
    if (damageInfo.activeSuperPower == Powers::IceBlast && (iceBlastTimer -= Time::Delta()) <= 0)
        damageInfo.activeSuperPower = Powers::None;
    if (!isFrozen || (freezeTimer -= Time::Delta()) > 0) return;
    SetIsFrozen(false);
    ShowEffect(FrozenEnd);
}

// The last flame's or frost's own time is extended, not what is left of it and of earlier ones: that would grow with
// every hit of a quick gun.
void DamageableObjectBase::RecalculateElementalTimers(const Ref<PlatformerCharacter2D>& player) {
    if (isInvulnerable) return;
    const float longer = 1 + ItemValue(player, Modifier::ElementalBonus) / 100;
    if (isFrozen) freezeTimer = std::max(freezeTimer, freezeDuration * longer);
    if (isBurning) burningTimer = std::max(burningTimer, burningDuration * longer);
}

void DamageableObjectBase::Stun(bool value, float stunTime) {
    if (value ? !CanBeStunned(*this) : !isStunned) return;
    if (isDead && hasDeadAnimation) return;
    if (animator && value != isStunned) {
        StartOver(*animator, damageInfo.source);
        if (value) StartHitAnimation(*animator);
    }
    isStunned = value;
    actualStunTimer = value ? stunTime : 0;
    HoldStill();
    if (thisRigidbody) thisRigidbody->velocity = {};
    if (!value) HideStars();
    ComboSystem::RefreshCombos();
}

Routine DamageableObjectBase::StunAfterFrame(bool value, float stunTime) {
    co_await EndOfFrame();
    Stun(value, stunTime);
}

void DamageableObjectBase::UpdateStun() {
    if ((actualStunTimer -= Time::Delta()) <= 0) Stun(false, 0);
    if (!isStunned || isDead || actualStunTimer > kLongestStun) return HideStars();
    const Vec3 place = (hitNumberPoint ? hitNumberPoint->Position() : Position()) + kStars;
    if (stunStars) return stunStars->SetPosition(place);
    stunStars = Effects::Show(PrefabReference::GetPrefab(IsSketchRoom() ? "StunStars_SKETCH" : "StunStars"), place);
}

// Gives the stars back to their pool by switching them off; they may soon circle another head.
void DamageableObjectBase::HideStars() {
    if (stunStars) stunStars->SetActive(false);
    stunStars = nullptr;
}

// Frost and stun are weighed together, so that the end of one doesn't wake what the other still holds. Who fights on
// in the ice also moves in it, or his attacks would come without warning. A stunned figure still sways.
void DamageableObjectBase::HoldStill() {
    const bool isNumb = IsHeldByFrost(*this);
    const auto isHeld = [&](const Ref<Component>& part) {
        return part && ((isNumb && As<IDisableOnFreeze>(part.Get())) || (isStunned && As<IDisableOnStun>(part.Get())));
    };
    Scratch<Ref<Component>> parts;
    Object().CollectBelow(parts, false);
    for (const Ref<Component>& part : parts) {
        if (!isHeld(part) || !part->IsEnabled()) continue; // what its enemy has switched off is his to switch on
        part->SetEnabled(false);
        heldParts_.push_back(part);
    }
    std::erase_if(heldParts_, [&](const Ref<Component>& part) { // also one whose object is switched off by now
        if (isHeld(part)) return false;
        if (part) part->SetEnabled(true);
        return true;
    });
    Scratch<Ref<Animator>> animators;
    Object().CollectBelow(animators, false);
    for (const Ref<Animator>& part : animators) {
        const Ref<SceneObject> holder = part->Object().Parent();
        const bool keepsMoving = holder && KeepsMovingInIce(*holder);
        part->SetEnabled(!isStunned && (!isNumb || keepsMoving));
    }
    if (headAnimator) headAnimator->SetEnabled(!isNumb && !isStunned);
    if (animator) animator->SetEnabled(!isNumb || (isDead && hasDeadAnimation));
}
