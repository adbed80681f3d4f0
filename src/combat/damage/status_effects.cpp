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
constexpr float kPoisonTime = 6;  // seconds
constexpr float kFireTime = 2.1f; // seconds: four bites
constexpr float kUsualPush = 1;
constexpr Vec3 kStars{0, -0.5f, 0};  // from the health bar
constexpr float kLongestStun = 1000; // seconds, in a fight

// Fire and poison grow stronger from book to book, as enemies do.
int ScaledByWorld(int damage) {
    return int(GameMaster::gm->worldScaledDamage() * float(damage));
}

// Lets a frame pass for fire or poison, and returns true if it bites in that. A bite that falls on the very end doesn't
// come, so that there are as many at every frame rate. Both times may be a little below 0, by which they are late.
bool CountDownToBite(float& untilBite, float& untilEnd) {
    constexpr float kRounding = 0.002f; // seconds
    untilBite -= Time::Delta();
    untilEnd -= Time::Delta();
    const bool isDue = untilBite <= 0;
    const bool isBeforeEnd = untilBite <= untilEnd - kRounding;
    if (!isDue || !isBeforeEnd) return false;
    untilBite += kTick; // the next one isn't late as well
    return true;
}

// Finds who must know of frost or poison. A machine's behaviour is on a parent of the part that is hit.
template <class Listener> void FindListeners(const DamageableObjectBase& enemy, Scratch<Ref<Listener>>& listeners) {
    enemy.Object().CollectBelow(listeners, kInactiveToo);
    if (!DamageInfo::IsMachine(enemy.damageInfo.source)) return;
    for (Ref<SceneObject> above = enemy.Object().Parent(); above; above = above->Parent())
        std::ranges::copy(above->GetComponents<Listener>(), std::back_inserter(listeners));
}

void TellOfFrost(const DamageableObjectBase& enemy) {
    Scratch<Ref<IOnChangeIsFrozen>> listeners;
    FindListeners(enemy, listeners);
    const bool isFrozen = enemy.isFrozen;
    for (const Ref<IOnChangeIsFrozen>& listener : listeners)
        if (listener) listener->OnChangeIsFrozen(isFrozen);
}

void TellOfPoison(const DamageableObjectBase& enemy) {
    Scratch<Ref<IOnChangeIsPoison>> listeners;
    FindListeners(enemy, listeners);
    const bool isPoisoned = enemy.isPoisoned;
    for (const Ref<IOnChangeIsPoison>& listener : listeners)
        if (listener) listener->OnChangeIsPoison(isPoisoned);
}

// Puts the look of fire or poison on an enemy, hidden until it suffers from that.
Ref<ParticleSystem> PutOn(const DamageableObjectBase& enemy, const Ref<ParticleSystem>& look) {
    if (!look) return nullptr;
    const Ref<SceneObject> holder = enemy.onDeathParticlePoint ? enemy.onDeathParticlePoint : Ref(enemy.Object());
    const Ref<ParticleSystem> worn = Instantiate(look, enemy.EffectPoint(), Rotation(0), holder);
    worn->Object().SetActive(false);
    return worn;
}

// A stored run doesn't say what has set an enemy on fire, or poisoned it. The last hit stands in for that, until Ignite
// or Poison says what it is.
void AssumeSourceIfUnknown(DamageInfo& source, DamageType type, const DamageInfo& lastHit) {
    const bool isKnown = source.type == type; // which Ignite and Poison set with it
    if (isKnown) return;
    source = lastHit;
    source.type = type;
}

// A kill in the frost of a super power counts as one of that power, so an enemy notes it in its own `damageInfo`.
void NotePowerOfFrost(DamageableObjectBase& enemy, Powers power, float duration) {
    enemy.damageInfo.activeSuperPower = power;
    if (power == Powers::IceBlast) enemy.iceBlastTimer = duration;
}

void CountDownIceBlast(DamageableObjectBase& enemy) {
    Powers& powerOfFrost = enemy.damageInfo.activeSuperPower;
    if (powerOfFrost != Powers::IceBlast) return;
    enemy.iceBlastTimer -= Time::Delta();
    if (enemy.iceBlastTimer <= 0) powerOfFrost = Powers::None;
}

// Shows or hides all ice on a figure.
void ShowIce(const SceneObject& object, bool isShown) {
    object.EachChild([isShown](SceneObject& child) {
        if (child.tag == "Ice") child.SetActive(isShown);
        ShowIce(child, isShown);
    });
}

bool CanBeStunned(const DamageableObjectBase& enemy) {
    const DamageSource kind = enemy.damageInfo.source;
    const Ref<ICanHide> hider = enemy.GetComponent<ICanHide>();
    const bool isHidden = hider && hider->IsHidden();
    const bool isTooStrong = enemy.isElite || enemy.isBoss || enemy.isInvulnerable;
    const bool isThing = DamageInfo::IsMachine(kind) || IsLifeless(kind) || HasTrait(kind, Trait::Accessory);
    return !isHidden && !isTooStrong && !isThing;
}

// Resets the animator, which cancels any attack that was under way.
void StartOver(Animator& figure, DamageSource kind) {
    figure.Rebind();
    if (HasTrait(kind, Trait::TurnsInvisible)) figure.SetBool("Visible", true);
    figure.Play("Idle");
}

// Stars circle the head of whoever is stunned.
void ShowStars(DamageableObjectBase& enemy) {
    const Vec3 head = enemy.hitNumberPoint ? enemy.hitNumberPoint->Position() : enemy.Position();
    const Vec3 place = head + kStars;
    if (enemy.stunStars) {
        enemy.stunStars->SetPosition(place);
        return;
    }
    const Ref<SceneObject> stars = PrefabReference::GetPrefab(IsSketchRoom() ? "StunStars_SKETCH" : "StunStars");
    enemy.stunStars = Effects::Show(stars, place);
}

// Returns true while frost or a stun stops something that moves on an enemy. Some shields go on moving in the ice.
bool IsPartStopped(const DamageableObjectBase& enemy, const Animator& part) {
    const Ref<SceneObject> holder = part.Object().Parent();
    const bool movesInIce = holder && KeepsMovingInIce(*holder);
    return enemy.isStunned || (IsHeldByFrost(enemy) && !movesInIce);
}

// Returns true while frost or a stun has to keep a component switched off. Both are asked together, so that the end of
// one doesn't wake what the other still holds.
bool IsHeld(const DamageableObjectBase& enemy, const Ref<Component>& part) {
    if (!part) return false;
    const bool byFrost = IsHeldByFrost(enemy) && As<IDisableOnFreeze>(part.Get());
    const bool byStun = enemy.isStunned && As<IDisableOnStun>(part.Get());
    return byFrost || byStun;
}
}

bool IsHeldByFrost(const DamageableObjectBase& enemy) {
    return enemy.isFrozen && !enemy.isElite && !enemy.isBoss && !DamageInfo::IsMachine(enemy.damageInfo.source);
}

// A step of Start. An enemy from a stored run comes with its marks: `isFrozen`, `isBurning`, `isPoisoned`, `isStunned`.
// But nothing is seen of that yet, and nothing holds the enemy. So this sets each mark once more, with all it brings.
void DamageableObjectBase::PrepareStatusEffects() {
    burningParticlesInstance = PutOn(*this, burningParticles);
    poisonParticlesInstance = PutOn(*this, poisonParticles);
    AssumeSourceIfUnknown(burningDamageSource, DamageType::Burning, lastDamageInfo);
    AssumeSourceIfUnknown(poisonDamageSource, DamageType::Poison, lastDamageInfo);
    if (isFrozen) SetIsFrozen(true, freezeTimer, damageInfo.activeSuperPower);
    if (isBurning) SetIsBurning(true);
    if (isPoisoned) SetIsPoisoned(true);
    if (isStunned) HoldOrRelease(); // UpdateStun brings the stars
}

void DamageableObjectBase::ShowEffect(Effect effect) const {
    Effects::Show(effects_[effect], EffectPoint());
}

void DamageableObjectBase::Ignite(const DamageInfo& info) {
    Ignite(kFireDamage, kFireTime, info);
}

// Fire ends frost and poison.
void DamageableObjectBase::Ignite(int damage, float duration, const DamageInfo& info) {
    if (isImmuneToFire || isInvulnerable) return;
    burningDamageSource = info;
    burningDamageSource.type = DamageType::Burning;
    burningDuration = duration;
    burningTimer = duration;
    burningDamage = ScaledByWorld(damage);
    if (!isBurning) ShowEffect(FireStart);
    SetIsBurning(true);
    if (isFrozen) SetIsFrozen(false);
    Detoxify();
}

// Lights the fire, or puts it out.
void DamageableObjectBase::SetIsBurning(bool burns) {
    isBurning = burns;
    if (burningParticlesInstance) burningParticlesInstance->Object().SetActive(burns);
}

// Fire bites whenever `toBurnTimer` is over, until `burningTimer` is.
void DamageableObjectBase::UpdateFire() {
    if (CountDownToBite(toBurnTimer, burningTimer)) {
        const int damage = std::max(0, burningDamage + Random(-2, 2));
        Hit(damage, {}, burningDamageSource, Position(), lastDamageSourcePlatformerCharacter2D, kUsualPush);
    }
    const bool burnsOn = burningTimer > 0 && !isDead; // the bite may have killed it
    if (burnsOn) return;
    burningTimer = burningDuration;
    SetIsBurning(false);
    ShowEffect(FireEnd);
}

void DamageableObjectBase::Poison(const DamageInfo& info) {
    Poison(kPoisonDamage, kPoisonTime, info);
}

// Poison ends frost and fire.
void DamageableObjectBase::Poison(int damage, float duration, const DamageInfo& info) {
    if (isImmuneToPoison || isInvulnerable) return;
    poisonDamageSource = info;
    poisonDamageSource.type = DamageType::Poison;
    poisonDuration = duration;
    poisonTimer = duration;
    poisonDamage = ScaledByWorld(damage);
    if (!isPoisoned) ShowEffect(PoisonStart);
    SetIsPoisoned(true);
    if (isFrozen) SetIsFrozen(false);
    SetIsBurning(false);
}

void DamageableObjectBase::Detoxify() {
    if (!isPoisoned) return;
    poisonTimer = poisonDuration;
    SetIsPoisoned(false);
}

// Begins or ends the poison's effect.
void DamageableObjectBase::SetIsPoisoned(bool poisoned) {
    isPoisoned = poisoned;
    if (poisonParticlesInstance) poisonParticlesInstance->Object().SetActive(poisoned);
    TellOfPoison(*this);
}

// Poison bites whenever `timeBetweenPoisonDamage` is over, until `poisonTimer` is.
void DamageableObjectBase::UpdatePoison() {
    if (CountDownToBite(timeBetweenPoisonDamage, poisonTimer)) {
        const int damage = std::max(0, poisonDamage + Random(-1, 2));
        Hit(damage, {}, poisonDamageSource, EffectPoint(), lastDamageSourcePlatformerCharacter2D, kUsualPush);
    }
    const bool staysPoisoned = poisonTimer > 0 && !isDead; // the bite may have killed it
    if (staysPoisoned) return;
    Detoxify();
    ShowEffect(PoisonEnd);
}

void DamageableObjectBase::SetIsFrozen(bool value, float duration, Powers power) {
    if (value)
        Freeze(duration, power);
    else
        Thaw();
}

// Frost ends fire and poison. A second one doesn't shorten the first.
void DamageableObjectBase::Freeze(float duration, Powers power) {
    if (isImmuneToCold || isInvulnerable) return;
    if (!isFrozen) ShowEffect(FrozenStart);
    isFrozen = true;
    freezeTimer = std::max(duration, freezeTimer); // what is left of it
    freezeDuration = duration;                     // which a hero's items may lengthen
    NotePowerOfFrost(*this, power, duration);
    FollowFrost(); // asks whether it is frozen
    SetIsBurning(false);
    Detoxify();
    if (thisRigidbody) thisRigidbody->velocity = {};
    if (animator) animator->ResetTrigger("Hit"); // or it would flinch when it thaws
}

// Ends the frost. If fire or poison has cut it short, the next one lasts at least as long as was left of it.
void DamageableObjectBase::Thaw() {
    isFrozen = false;
    freezeDuration = 0;
    freezeTimer = std::max(0.f, freezeTimer); // it may be a little below
    damageInfo.activeSuperPower = Powers::None;
    FollowFrost();
    if (animator) animator->ResetTrigger("Hit"); // or it would flinch now
}

// All that changes when frost begins or ends. A boss only gets ice: frost doesn't stop him.
void DamageableObjectBase::FollowFrost() {
    if (!isBoss) {
        HoldOrRelease();
        TellOfFrost(*this);
    }
    ShowIce(Object(), isFrozen);
}

// Counts down the frost, and the time for which a kill still counts as one of the ice blast.
void DamageableObjectBase::UpdateFrost() {
    CountDownIceBlast(*this);
    if (!isFrozen) return;
    freezeTimer -= Time::Delta();
    if (freezeTimer > 0) return;
    Thaw();
    ShowEffect(FrozenEnd);
}

// A hero's items let his fire and frost last longer. With each hit that time begins anew, instead of adding up.
void DamageableObjectBase::RecalculateElementalTimers(const Ref<PlatformerCharacter2D>& player) {
    if (isInvulnerable) return;
    const float factor = 1 + ItemValue(player, Modifier::ElementalBonus) / 100;
    if (isFrozen) freezeTimer = std::max(freezeTimer, freezeDuration * factor);
    if (isBurning) burningTimer = std::max(burningTimer, burningDuration * factor);
}

// Begins a stun of so many seconds, or ends one when `value` is false.
void DamageableObjectBase::Stun(bool value, float stunTime) {
    if (value)
        BeginStun(stunTime);
    else
        EndStun();
}

// A stun would break off the animation of its death.
bool DamageableObjectBase::IsInDeathScene() const {
    return isDead && hasDeadAnimation;
}

// Whatever the enemy was doing is broken off. Like a hit, a stun gives all heroes the full time for their next kill.
void DamageableObjectBase::BeginStun(float seconds) {
    if (IsInDeathScene() || !CanBeStunned(*this)) return;
    const bool isNew = !isStunned;
    if (animator && isNew) {
        StartOver(*animator, damageInfo.source);
        StartHitAnimation(*animator);
    }
    isStunned = true;
    actualStunTimer = seconds;
    HoldOrRelease();
    if (thisRigidbody) thisRigidbody->velocity = {};
    ComboSystem::RefreshCombos();
}

// The enemy begins anew, unless frost holds it. All heroes get the full time for their next kill, as when it began.
void DamageableObjectBase::EndStun() {
    if (IsInDeathScene() || !isStunned) return;
    if (animator) StartOver(*animator, damageInfo.source);
    isStunned = false;
    actualStunTimer = 0;
    HoldOrRelease();
    if (thisRigidbody) thisRigidbody->velocity = {};
    HideStars();
    ComboSystem::RefreshCombos();
}

// For an enemy that has just been made, and only starts later in this frame.
Routine DamageableObjectBase::StunAfterFrame(bool value, float stunTime) {
    co_await EndOfFrame();
    Stun(value, stunTime);
}

// Called in each frame of a stun, until its time is over. Stars circle the enemy's head meanwhile.
void DamageableObjectBase::UpdateStun() {
    actualStunTimer -= Time::Delta();
    if (actualStunTimer <= 0) EndStun();
    const bool isByCheat = actualStunTimer > kLongestStun; // which holds enemies still to look at them, without stars
    if (isStunned && !isDead && !isByCheat)
        ShowStars(*this);
    else
        HideStars();
}

// Gives the stars back to their pool by switching them off; they may soon circle another head.
void DamageableObjectBase::HideStars() {
    if (stunStars) stunStars->SetActive(false);
    stunStars = nullptr;
}

// Stops what frost and stun have to hold, and lets go of all else. Called whenever one of them begins or ends.
void DamageableObjectBase::HoldOrRelease() {
    HoldComponents();
    ReleaseComponents();
    HoldAnimators();
}

// Switches off what frost or a stun has to hold. What the enemy has switched off himself is his to switch on.
void DamageableObjectBase::HoldComponents() {
    Scratch<Ref<Component>> parts;
    Object().CollectBelow(parts, !kInactiveToo);
    for (const Ref<Component>& part : parts) {
        if (!IsHeld(*this, part) || !part->IsEnabled()) continue;
        part->SetEnabled(false);
        heldParts_.push_back(part);
    }
}

// Switches on again what neither frost nor a stun holds any more, also where the object is switched off by now.
void DamageableObjectBase::ReleaseComponents() {
    std::vector<Ref<Component>> stillHeld;
    for (const Ref<Component>& part : heldParts_) {
        if (IsHeld(*this, part))
            stillHeld.push_back(part);
        else if (part)
            part->SetEnabled(true);
    }
    heldParts_ = stillHeld;
}

// Stops the animators that frost or a stun has to hold, and lets all others play. Bosses, elites and machines fight on
// in the ice, so IsHeldByFrost is false for them: without their movements their attacks had no warning.
void DamageableObjectBase::HoldAnimators() {
    Scratch<Ref<Animator>> parts;
    Object().CollectBelow(parts, !kInactiveToo);
    for (const Ref<Animator>& part : parts) {
        const bool isBodyOrHead = part == animator || part == headAnimator; // which follow below
        if (!isBodyOrHead) part->SetEnabled(!IsPartStopped(*this, *part));
    }
    const bool isInIce = IsHeldByFrost(*this);
    if (headAnimator) headAnimator->SetEnabled(!isInIce && !isStunned);
    // The body sways when it is stunned, and plays its death even in ice.
    if (animator) animator->SetEnabled(!isInIce || IsInDeathScene());
}
