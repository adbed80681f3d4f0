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

// Only enemies with ink bring potions, but in the epilogue everybody does.
bool CountsForPotion(const DamageableObjectBase& dead) {
    const bool hasInk = bool(dead.GetComponent<SpawnCollectiblesOnDestroy>());
    return !dead.isSpawn && !dead.isBoss && (hasInk || IsInEpilogue());
}

// After every so many kills there is a potion. All enemies share the spawner that counts them.
void CountForPotion(const DamageableObjectBase& dead, const Ref<PlatformerCharacter2D>& killer) {
    const Ref<SpawnConsumablesOnDestroy> spawner = PrefabReference::GetInstance()->spawnConsumablesOnDestroyInstance;
    if (!spawner || !CountsForPotion(dead)) return;
    // A potion appears where the ink does, which somebody in the epilogue may not have. So it is told the place.
    if (IsInEpilogue()) spawner->consumableTransform2 = dead.onDeathParticlePoint;
    spawner->OnDestroyCustom(dead.Object(), killer); // counts the kill, and drops the potion if it is due
}

// These come out when the object is destroyed. A stomp brings more blood, and the killer's items count for the ink.
void PrepareBloodAndInk(const DamageableObjectBase& dead, const Ref<PlatformerCharacter2D>& killer) {
    const bool isSquashed = dead.lastDamageInfo.type == DamageType::Stomp && !IsLoot(dead.damageInfo.source);
    const Ref<CreateDebrisOnDestroy> blood = dead.GetComponent<CreateDebrisOnDestroy>();
    const Ref<SpawnCollectiblesOnDestroy> ink = dead.GetComponent<SpawnCollectiblesOnDestroy>();
    if (isSquashed && blood) blood->bloodDebrisCount *= 2;
    if (ink) ink->killerPlatformerCharacter2D = killer;
}

// Lets its room and its components know that it is dead.
void TellOfDeath(const DamageableObjectBase& dead) {
    if (const Ref<PersistentObject> kept = dead.GetComponent<PersistentObject>()) kept->isDestroyed = true;
    for (const Ref<IOnKill>& listener : dead.GetComponentsInChildren<IOnKill>()) listener->OnKill();
}

// Some statistics count down: the kills until the next execution, and the invisible enemies who are left on the page.
void CountDownByDeath(const DamageableObjectBase& dead) {
    HeroStats::DecrementStat(StatsNames::ExecutionAfter);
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

// Returns into which pieces the last hit may tear the dead one. The killer is the hero in whose combo the kill is.
PiecesOfKill PiecesFor(const DamageableObjectBase& dead) {
    const DamageInfo& hit = dead.lastDamageInfo;
    const Ref<PlatformerCharacter2D> killer = OrFirstHero(dead.comboSystem ? dead.comboSystem->player : nullptr);
    const Ref<DamageEnemyOnContact> blade = BladeOf(*killer);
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

// All that comes of a death. What the killer gains is settled before DestroyMe, which asks whose kill it was.
void Die(DamageableObjectBase& dead, const Ref<PlatformerCharacter2D>& killer) {
    CreditKill(dead, killer);
    if (dead.soundDeath) dead.soundDeath->Play(dead.Object());
    PrepareBloodAndInk(dead, killer);
    CountForPotion(dead, killer);
    PlayDeadAnimation(dead);
    const bool waitsForAnimation = dead.destroyOnDeadAnimationEnd;
    if (!waitsForAnimation) dead.DestroyMe(); // it goes at the end of the frame, so its components still hear the rest
    TellOfDeath(dead);
    CountDownByDeath(dead);
    killer->jumpCountNow = 0; // a kill lets him jump again in the air
}
}

// Called when its health is used up. Marks it as dead, and lets it die.
void DamageableObjectBase::Kill(Vec3 velocity, const Ref<PlatformerCharacter2D>& hero) {
    if (isDead) return;
    isDead = true;
    destructionVelocity = velocity;
    const bool fightsOn = HasTrait(damageInfo.source, Trait::FinalBoss) && !isSpawn; // only the last boss does
    if (!fightsOn) Die(*this, OrFirstHero(hero));
}

// Removes the object when it is killed or its last animation is over, and also what is taken away alive.
void DamageableObjectBase::DestroyMe() {
    if (wasDestroyed_) return;
    if (waitForAllChildsToDie) return; // a boss, who calls this again when all his parts are dead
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

// Lets the components drop or show what they have. Of those that throw its pieces only one does, which suits the kill.
void DamageableObjectBase::TellComponentsOfEnd() {
    const PiecesOfKill special = PiecesFor(*this);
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
