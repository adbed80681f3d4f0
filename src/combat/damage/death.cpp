#include "combat/combo_system.h"
#include "combat/damage/kinds.h"
#include "combat/damage/traits.h"
#include "combat/damage_enemy_on_contact.h"
#include "combat/damageable_object_base.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "common/odds.h"
#include "common/parts/effects.h"
#include "common/prefab_reference.h"
#include "core/settings/game_options.h"
#include "enemies/parts/invisible_object.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hazards/spawn_consumables_on_destroy.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "presentation/gore/create_debris_on_destroy.h"
#include "presentation/gore/create_gibs_on_destroy.h"
#include "presentation/sound/sound_trigger.h"
#include "world/persistent_object.h"
#include "world/world.h"

namespace {
constexpr int kSawn = 80, kCut = 50, kSquashed = 50; // percent: how often it falls apart in the way that it was killed

void ShowDying(const DamageableObjectBase& it) {
    if (!it.hasDeadAnimation || !it.animator) return;
    it.animator->SetEnabled(true); // frost may have stopped it
    it.animator->SetTrigger("Dead");
}

// Returns the pieces that are made for that kind of death, and how often they are taken.
std::pair<bool CreateGibsOnDestroy::*, int> SpecialGibs(const DamageInfo& hit, const Ref<DamageEnemyOnContact>& blade) {
    if (hit.weaponType == WeaponType::Sawgun) return {&CreateGibsOnDestroy::isMeleeGib, kSawn};
    if (IsStrike(hit) && blade && blade->meleeGibsPossible) return {&CreateGibsOnDestroy::isMeleeGib, kCut};
    return {&CreateGibsOnDestroy::isStompGib, hit.type == DamageType::Stomp ? kSquashed : 0};
}
}

void DamageableObjectBase::Kill(Vec3 velocity, const Ref<PlatformerCharacter2D>& hero) {
    if (isDead) return;
    isDead = true;
    destructionVelocity = velocity;
    const DamageSource kind = damageInfo.source;
    if (HasTrait(kind, Trait::FinalBoss) && !isSpawn) return; // its fight goes on

    const Ref<PlatformerCharacter2D> killer = OrFirstHero(hero);
    // The first one who hit it has the kill, unless he has fallen or left since.
    if (!comboSystem || !IsInPlay(comboSystem->player)) comboSystem = killer->comboSystem;
    if (!isSpawn) Reward(killer);
    if (soundDeath) soundDeath->Play(Object());
    const bool isSquashed = lastDamageInfo.type == DamageType::Stomp && !IsLoot(kind);
    if (const auto debris = GetComponent<CreateDebrisOnDestroy>(); debris && isSquashed) debris->bloodDebrisCount *= 2;
    Drop(killer);

    ShowDying(*this);
    if (!destroyOnDeadAnimationEnd) DestroyMe();
    if (const Ref<PersistentObject> kept = GetComponent<PersistentObject>()) kept->isDestroyed = true;
    for (const Ref<IOnKill>& listener : GetComponentsInChildren<IOnKill>()) listener->OnKill();

    HeroStats::DecrementStat(StatsNames::ExecutionAfter);
    if (counted && GetComponentInChildren<InvisibleObject>())
        HeroStats::DecrementStat(StatsNames::OnPageInvisibleEnemiesAlive);
    killer->jumpCountNow = 0;
}

// Grenades come back by kills only with an item.
void DamageableObjectBase::Reward(const Ref<PlatformerCharacter2D>& killer) {
    if (comboSystem && !comboSystem->comboDisabled) comboSystem->AddHit(lastDamageInfo, counted);
    for (const Ref<SuperPower>& power : killer->superPowers)
        if (power && (!As<Granades>(power.Get()) || ItemValue(killer, Modifier::GranadeRegen) > 0))
            power->AddCharge(lastDamageInfo);
}

// Drops potions now; the ink comes when the object is destroyed.
void DamageableObjectBase::Drop(const Ref<PlatformerCharacter2D>& killer) {
    const Ref<SpawnCollectiblesOnDestroy> ink = GetComponent<SpawnCollectiblesOnDestroy>();
    if (ink) ink->killerPlatformerCharacter2D = killer;
    const Ref<SpawnConsumablesOnDestroy> potions = PrefabReference::GetInstance()->spawnConsumablesOnDestroyInstance;
    const bool isEpilogue = IsInEpilogue(); // where everybody may leave one
    if (!potions || isSpawn || isBoss || (!ink && !isEpilogue)) return;
    if (isEpilogue) potions->consumableTransform2 = onDeathParticlePoint;
    potions->OnDestroyCustom(Object(), killer);
}

void DamageableObjectBase::DestroyMe() {
    if (waitForAllChildsToDie || std::exchange(wasDestroyed_, true)) return;
    Stun(false, 0);
    ShowDeath();
    if (!isDead) ShowDying(*this); // it is taken away without a kill
    FallApart();
    Destroy(objectDestroyedOnDestruction ? objectDestroyedOnDestruction : Ref<SceneObject>(Object()), destructionDelay);
    ReleaseBar();
}

void DamageableObjectBase::ShowDeath() const {
    const Ref<CreateGibsOnDestroy> gibs = GetComponent<CreateGibsOnDestroy>();
    const bool isTooGory = GameOptions::noBloodMode && gibs && !gibs->availableInNoBloodMode;
    Effects::Show(isTooGory ? fxNonGoreOnDeath : fxOnDeath,
                  onDeathParticlePoint ? EffectPoint() : Position() + Vec3(0, 1), Object().WorldRotation());
}

// Tells all listeners of the end, but only one of those that make it fall apart.
void DamageableObjectBase::FallApart() {
    const Ref<PlatformerCharacter2D> hero = OrFirstHero(comboSystem ? comboSystem->player : nullptr);
    const auto [isSpecial, chance] = SpecialGibs(lastDamageInfo, BladeOf(*hero));
    Ref<CreateGibsOnDestroy> chosen = GetComponent<CreateGibsOnDestroy>();
    std::vector<Ref<CreateGibsOnDestroy>> special;
    for (const Ref<IOnDestroy>& listener : RegisteredIOnDestroyCustoms) {
        CreateGibsOnDestroy* gibs = dynamic_cast<CreateGibsOnDestroy*>(listener.Get());
        if (!gibs) {
            if (listener) listener->OnDestroyCustom();
        } else if (gibs->*isSpecial) {
            special.push_back(*gibs);
        } else if (!gibs->isMeleeGib && !gibs->isStompGib) {
            chosen = *gibs;
        }
    }
    if (chance > 0 && !special.empty() && Rolls(chance)) chosen = RandomOf(special);
    if (chosen) chosen->OnDestroyCustom();
}
