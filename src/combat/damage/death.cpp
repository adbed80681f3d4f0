#include "combat/combo_system.h"
#include "combat/damage/effects.h"
#include "combat/damageable_object_base.h"
#include "core/game_options.h"
#include "enemies/invisible_object.h"
#include "hero/platformer_character_2d.h"
#include "presentation/create_debris_on_destroy.h"
#include "presentation/sound_trigger.h"
#include "world/persistent_object.h"

using namespace DamageEffects;

void DamageableObjectBase::Kill(Vec3 velocity, const Ref<PlatformerCharacter2D>& hero) {
    if (isDead) return;
    isDead = true;
    destructionVelocity = velocity;
    const DamageSource kind = damageInfo.source;
    if (kind == DamageSource::W04FinalBoss && !isSpawn) return; // its fight goes on

    const Ref<PlatformerCharacter2D> killer = OrFirstHero(hero);
    if (!comboSystem) comboSystem = killer->comboSystem;
    if (!isSpawn) Reward(killer);
    if (soundDeath) soundDeath->Play(Object());
    const bool isSquashed = lastDamageInfo.type == DamageType::Stomp && kind != DamageSource::DestroyableItem &&
                            kind != DamageSource::DestroyableGold;
    if (const auto debris = GetComponent<CreateDebrisOnDestroy>(); debris && isSquashed) debris->bloodDebrisCount *= 2;
    Drop(killer);

    if (hasDeadAnimation && animator) {
        animator->SetEnabled(true); // frost may have stopped it
        animator->SetTrigger("Dead");
    }
    if (!destroyOnDeadAnimationEnd) DestroyMe();
    if (const Ref<PersistentObject> kept = GetComponent<PersistentObject>()) kept->isDestroyed = true;
    for (const Ref<IOnKill>& listener : GetComponentsInChildren<IOnKill>()) listener->OnKill();

    HeroStats::DecrementStat(StatsNames::ExecutionAfter);
    if (GetComponentInChildren<InvisibleObject>()) HeroStats::DecrementStat(StatsNames::OnPageInvisibleEnemiesAlive);
    killer->jumpCountNow = 0;
}

void DamageableObjectBase::Reward(const Ref<PlatformerCharacter2D>&) {
    if (comboSystem) comboSystem->AddHit(lastDamageInfo); // WIRE
}

void DamageableObjectBase::Drop(const Ref<PlatformerCharacter2D>&) {} // WIRE

void DamageableObjectBase::DestroyMe() {
    if (waitForAllChildsToDie || std::exchange(wasDestroyed_, true)) return;
    Stun(false, 0);
    ShowDeath();
    FallApart();
    Destroy(objectDestroyedOnDestruction ? objectDestroyedOnDestruction : Ref<SceneObject>(Object()), destructionDelay);
    ReleaseBar();
}

void DamageableObjectBase::ShowDeath() const {
    Show(TemplateOf(GameOptions::noBloodMode ? fxNonGoreOnDeath : fxOnDeath), // WIRE
         onDeathParticlePoint ? EffectPoint() : Position() + Vec3(0, 1), Object().WorldRotation());
}

void DamageableObjectBase::FallApart() {
    for (const Ref<IOnDestroy>& listener : RegisteredIOnDestroyCustoms)
        if (listener) listener->OnDestroyCustom(); // WIRE
}
