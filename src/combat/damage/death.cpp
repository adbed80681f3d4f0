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

// Each kill charges the killer's powers. Grenades come back by kills only with an item.
void ChargePowers(const Ref<PlatformerCharacter2D>& killer, const DamageInfo& hit) {
    const bool doGrenadesComeBack = ItemValue(killer, Modifier::GranadeRegen) > 0;
    for (const Ref<SuperPower>& power : killer->superPowers) {
        if (!power) continue;
        const bool isGrenades = bool(As<Granades>(power.Get()));
        if (!isGrenades || doGrenadesComeBack) power->AddCharge(hit);
    }
}

// After every so many kills there is a potion. All enemies share one spawner. Despite its name its OnDestroyCustom
// counts a kill, and drops the potion when it is due. Only enemies with ink count, but in the epilogue everybody does.
void CountForPotion(const DamageableObjectBase& dead, const Ref<PlatformerCharacter2D>& killer) {
    const Ref<SpawnConsumablesOnDestroy> spawner = PrefabReference::GetInstance()->spawnConsumablesOnDestroyInstance;
    const bool hasInk = bool(dead.GetComponent<SpawnCollectiblesOnDestroy>());
    const bool countsForPotion = !dead.isSpawn && !dead.isBoss && (hasInk || IsInEpilogue());
    if (!spawner || !countsForPotion) return;
    if (IsInEpilogue()) spawner->consumableTransform2 = dead.onDeathParticlePoint; // the place, which the call clears
    spawner->OnDestroyCustom(dead.Object(), killer);
}

// Says what it leaves behind: more blood if it was squashed, ink, and sometimes a potion. Blood and ink come only when
// the object is destroyed, and the ink must know by then whose items count for it.
void LeaveThings(DamageableObjectBase& dead, const Ref<PlatformerCharacter2D>& killer) {
    const bool isSquashed = dead.lastDamageInfo.type == DamageType::Stomp && !IsLoot(dead.damageInfo.source);
    const Ref<CreateDebrisOnDestroy> blood = dead.GetComponent<CreateDebrisOnDestroy>();
    const Ref<SpawnCollectiblesOnDestroy> ink = dead.GetComponent<SpawnCollectiblesOnDestroy>();
    if (isSquashed && blood) blood->bloodDebrisCount *= 2;
    if (ink) ink->killerPlatformerCharacter2D = killer;
    CountForPotion(dead, killer);
}

// Lets the room, its components and the statistics know that it is dead.
void TellOfDeath(const DamageableObjectBase& dead) {
    if (const Ref<PersistentObject> kept = dead.GetComponent<PersistentObject>()) kept->isDestroyed = true;
    for (const Ref<IOnKill>& listener : dead.GetComponentsInChildren<IOnKill>()) listener->OnKill();
    HeroStats::DecrementStat(StatsNames::ExecutionAfter); // which counts down kills
    const bool isInvisibleOfPage = dead.counted && dead.GetComponentInChildren<InvisibleObject>();
    if (isInvisibleOfPage) HeroStats::DecrementStat(StatsNames::OnPageInvisibleEnemiesAlive);
}

void PlayDeadAnimation(const DamageableObjectBase& enemy) {
    if (!enemy.hasDeadAnimation || !enemy.animator) return;
    enemy.animator->SetEnabled(true); // frost may have stopped it
    enemy.animator->SetTrigger("Dead");
}

void ShowDeathEffect(const DamageableObjectBase& enemy) {
    const Ref<CreateGibsOnDestroy> gibs = enemy.GetComponent<CreateGibsOnDestroy>();
    const bool isTooGory = GameOptions::noBloodMode && gibs && !gibs->availableInNoBloodMode;
    const Ref<ParticleSystem> effect = isTooGory ? enemy.fxNonGoreOnDeath : enemy.fxOnDeath;
    const Vec3 place = enemy.onDeathParticlePoint ? enemy.EffectPoint() : enemy.Position() + Vec3(0, 1);
    Effects::Show(effect, place, enemy.Object().WorldRotation());
}

// Some enemies have pieces of their own for being cut or squashed.
enum class Pieces { Plain, Cut, Squashed };

bool AreOfKind(const CreateGibsOnDestroy& gibs, Pieces kind) {
    if (kind == Pieces::Cut) return gibs.isMeleeGib;
    if (kind == Pieces::Squashed) return gibs.isStompGib;
    return !gibs.isMeleeGib && !gibs.isStompGib;
}

struct PiecesOfKill {
    Pieces kind;
    int percent; // how often they fly in place of the plain ones
};

// Returns into which pieces such a hit tears whom it kills, and how often it does.
PiecesOfKill PiecesFor(const DamageInfo& hit, const PlatformerCharacter2D& killer) {
    const Ref<DamageEnemyOnContact> blade = BladeOf(killer);
    const bool isCutByBlade = IsStrike(hit) && blade && blade->meleeGibsPossible;
    if (hit.weaponType == WeaponType::Sawgun) return {Pieces::Cut, kSawn};
    if (isCutByBlade) return {Pieces::Cut, kCut};
    if (hit.type == DamageType::Stomp) return {Pieces::Squashed, kSquashed};
    return {Pieces::Plain, 0};
}

// With some luck the pieces fit the way in which it was killed. Else they are plain ones, or `usual` if it has none.
Ref<CreateGibsOnDestroy> ChoosePieces(const std::vector<Ref<CreateGibsOnDestroy>>& all, const PiecesOfKill& special,
                                      const Ref<CreateGibsOnDestroy>& usual) {
    Ref<CreateGibsOnDestroy> plain = usual;
    std::vector<Ref<CreateGibsOnDestroy>> fitting;
    for (const Ref<CreateGibsOnDestroy>& pieces : all) {
        if (!pieces) continue;
        if (AreOfKind(*pieces, Pieces::Plain))
            plain = pieces;
        else if (AreOfKind(*pieces, special.kind))
            fitting.push_back(pieces);
    }
    const bool doTheyFit = !fitting.empty() && Rolls(special.percent);
    return doTheyFit ? RandomOf(fitting) : plain;
}

// Decides in whose combo the kill is: in that of the hero who hit it first, or the killer's if the first one has fallen
// or left since. That combo grows, and the killer's powers are charged, but not by summoned enemies.
void CreditKill(DamageableObjectBase& dead, const Ref<PlatformerCharacter2D>& killer) {
    const bool isFirstHeroHere = dead.comboSystem && IsInPlay(dead.comboSystem->player);
    if (!isFirstHeroHere) dead.comboSystem = killer->comboSystem;
    if (dead.isSpawn) return;
    if (dead.comboSystem && !dead.comboSystem->comboDisabled)
        dead.comboSystem->AddHit(dead.lastDamageInfo, dead.counted);
    ChargePowers(killer, dead.lastDamageInfo);
}
}

// Called when its health is used up. The killer gains by it, it drops what it has, and is removed at once or after the
// animation of its death. Only the last boss is marked as dead and fights on.
void DamageableObjectBase::Kill(Vec3 velocity, const Ref<PlatformerCharacter2D>& hero) {
    if (isDead) return;
    isDead = true;
    destructionVelocity = velocity;
    const bool isLastBoss = HasTrait(damageInfo.source, Trait::FinalBoss) && !isSpawn;
    if (isLastBoss) return;

    const Ref<PlatformerCharacter2D> killer = OrFirstHero(hero);
    CreditKill(*this, killer); // DestroyMe asks whose combo got it
    if (soundDeath) soundDeath->Play(Object());
    LeaveThings(*this, killer); // DestroyMe drops the ink, and must know for whom
    PlayDeadAnimation(*this);
    const bool waitsForAnimation = destroyOnDeadAnimationEnd;
    if (!waitsForAnimation) DestroyMe(); // it goes only later, so its components still hear the rest
    TellOfDeath(*this);
    killer->jumpCountNow = 0; // a kill lets him jump again in the air
}

// Removes the object, with all that is seen and dropped at its end. Called when it is killed, or when the animation of
// its death is over, and also for what is taken away alive. It acts only once. A boss whose parts have to die first
// sets `waitForAllChildsToDie`, and calls this again when they are dead.
void DamageableObjectBase::DestroyMe() {
    if (waitForAllChildsToDie || wasDestroyed_) return;
    wasDestroyed_ = true;
    EndStun();
    ShowDeathEffect(*this);
    const bool isTakenAwayAlive = !isDead;
    if (isTakenAwayAlive) PlayDeadAnimation(*this); // whom Kill has killed plays it already
    TellComponentsOfEnd();
    const Ref<SceneObject> whole = objectDestroyedOnDestruction ? objectDestroyedOnDestruction : Ref(Object());
    Destroy(whole, destructionDelay);
    ReleaseBar();
}

// Tells all components of the end, so that they drop or show what they have. Some enemies have several that throw
// pieces of them. Of these only one is told, which suits the way in which the enemy was killed.
void DamageableObjectBase::TellComponentsOfEnd() {
    const Ref<PlatformerCharacter2D> killer = OrFirstHero(comboSystem ? comboSystem->player : nullptr);
    const PiecesOfKill special = PiecesFor(lastDamageInfo, *killer);
    const Ref<CreateGibsOnDestroy> usual = GetComponent<CreateGibsOnDestroy>();
    std::vector<Ref<CreateGibsOnDestroy>> allPieces;
    for (const Ref<IOnDestroy>& listener : RegisteredIOnDestroyCustoms) {
        if (!listener) continue;
        if (CreateGibsOnDestroy* pieces = dynamic_cast<CreateGibsOnDestroy*>(listener.Get()))
            allPieces.push_back(*pieces); // has to wait until one is chosen
        else
            listener->OnDestroyCustom();
    }
    const Ref<CreateGibsOnDestroy> chosen = ChoosePieces(allPieces, special, usual);
    if (chosen) chosen->OnDestroyCustom();
}
