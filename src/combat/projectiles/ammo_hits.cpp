// What a projectile does to whoever it meets.
#include "combat/combo_system.h"
#include "combat/damage/kinds.h"
#include "combat/damage/traits.h"
#include "combat/damageable_object_enemy.h"
#include "combat/elements.h"
#include "combat/firearm.h"
#include "combat/gameplay_tools.h"
#include "combat/not_damageable_object.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/explode_reaction_chain.h"
#include "combat/projectiles/explosion.h"
#include "combat/projectiles/power_particle.h"
#include "combat/projectiles/sinusoid_velocity_modifier.h"
#include "common/current.h"
#include "common/layers.h"
#include "common/odds.h"
#include "common/parts/markers.h"
#include "core/profile/game_data.h"
#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "engine/time.h"
#include "hazards/blockade_wall.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "world/variants/choose_color.h"

namespace {
constexpr float kBossFreezes = 0.25f;    // below this part of its health
constexpr float kSinksIn = 0.2f;         // of the way to the middle of whom it sticks to
constexpr int kMostSoulDamage = 1 << 20; // doubling has to end somewhere
}

void Ammo::TriggerEntered(const Ref<Collider>& other) {
    if (isBeingDestroyed) return;
    if (!hasTakenOff) TakeOff();
    flyingDistance = Vec2(Position() - startPosition).Length();
    if (IsHeros()) sourcePlayer = OrFirstHero(sourcePlayer);
    const Vec2 velocity = Velocity();
    Meet(other);
    for (const Ref<IOnAmmoContact>& addOn : addOns)
        if (addOn && other) addOn->OnAmmoContact(other, velocity);
}

// A grenade is not swept: left to itself, a fast one would jump over a thin enemy.
void Ammo::FeelAhead() {
    const Vec2 velocity = Velocity();
    const LayerMask layers = Layers::TouchedBy(Object().layer) & LayerMask{"Default", "Enemy", "Barrel"};
    const RayHit ahead = Physics::Ray(Position(), velocity, velocity.Length() * Time::FixedDelta(), layers);
    if (!ahead || ahead.distance == 0 || ahead.collider->Object().tag != "Enemy") return;
    if (colliders[0]->Ignores(*ahead.collider)) return;
    const Vec3 before = Position();
    SetPosition({ahead.point, before.z});
    TriggerEntered(ahead.collider);
    if (!isBeingDestroyed && !attachAmmoOnCollision) SetPosition(before);
}

void Ammo::Meet(const Ref<Collider>& other) {
    SceneObject& thing = other->Object();
    const std::string& tag = thing.tag;
    if (tag == "Grass") surfaceAhead = Surface::Grass;
    if (tag == "Rock") surfaceAhead = Surface::Rock;
    if (tag == "Collision" && thing.GetComponentInParent<BlockadeWall>())
        surfaceAhead = Surface::Bare; // not rock's dust
    if (tag == "Armor") {
        ShowSpark();
        DestroyMe();
        if (const Ref<NotDamageableObject> prop = thing.GetComponent<NotDamageableObject>()) prop->Hit(sourcePlayer);
    }
    if (thing.GetComponent<InteractWithAmmo>()) {
        ReportCoverHit(thing);
        return;
    }
    if (tag == "Enemy" || (tag == "EnemyAmmo" && thing.GetComponent<DamageableObjectEnemy>())) HitEnemy(other);
    if (tag == "Collision" && collisionCooldown <= 0) HitWall(*other);
    if (tag == "PlayerTrigger") HitHero(other);
    if (tag == "EnemyAmmo" && other) ShootDown(*other);
    if (thing.layer == kNeutralsLayer && IsOnHeroesLayer())
        GameplayTools::NeutralReaction(thing, GameplayTools::kByTouch);
}

void Ammo::ShootDown(const Collider& met) {
    const Ref<Ammo> shot = met.GetComponent<Ammo>();
    if (!shot || !shot->isDestroyable || shot->isBeingDestroyed) return;
    shot->ShowSpark();
    shot->DestroyMe();
}

void Ammo::HitEnemy(const Ref<Collider>& other) {
    const Ref<DamageableObjectBase> target = other->GetComponentInParent<DamageableObjectBase>();
    if (target && IsLoot(target->damageInfo.source) && IsGrenade() && IsHeros())
        return; // grenades roll through gold and crates
    isCritical = IsCriticalHit(target.Get());
    const bool isNew = !target || !std::ranges::count(hitEnemies, target);
    const bool isDouble = IsWeakSpot(other->Object());
    if (isNew && explosion && DamageInfo::IsPlayerExplosiveWeapon(damageInfo.weaponType)) {
        explosion->directlyHitEnemy = target ? target->GetComponent<DamageableObjectEnemy>() : nullptr;
        explosion->doubleDamage = isDouble;
        explosion->isCritical = isCritical;
    }
    if (isNew && target && !target->isDead) Wound(*target, *other, isDouble);
    ShowSpark();
    if (isNew) hitEnemies.push_back(target);
    const bool sticks = attachAmmoOnCollision && chain && target;
    if (!Pierces(target.Get()) && !sticks) DestroyMe();
    if (isBeingDestroyed) return; // or by the blast of whom it killed
    if (sticks) StickTo(target);
    if (isNew) GoThrough();
    if (target) GetBloody(*target);
}

void Ammo::Wound(DamageableObjectBase& target, const Collider& part, bool isDouble) {
    if (Rolls(Item(Modifier::SoulAmmo)))
        if (const Ref<Firearm> gun = GunInHand(*sourcePlayer)) ++gun->actualClipSize;
    if (isDouble) hitDamage *= 2;
    const int damage = dontDealDamageOnHit ? 0 : FadeWithDistance();
    if (isDouble) hitDamage /= 2;
    if (dontDealDamageOnHit || damage >= 1) {
        DamageInfo info = damageInfo;
        info.isCritical = isCritical;
        target.Hit(damage, Velocity(), info, Position(), sourcePlayer, pushForceModifier);
    }
    if (!sourcePlayer) return;
    ApplyElements(target);
    if (target.isDead && !target.isSpawn) CountKill(part);
}

// Some items make a hit critical that wasn't rolled so: near or far ones, those on whoever burns, freezes or is
// poisoned.
bool Ammo::IsCriticalHit(const DamageableObjectBase* target) {
    if (isCritical || !sourcePlayer) return isCritical;
    const float distance = Item(Modifier::CriticalOverDistance), bonus = Item(Modifier::ElementalCriticalBonus);
    if (IsHeros() && distance > 0 && flyingDistance < distance) return true;
    if (IsHeros() && distance < 0 && flyingDistance > -distance) return true;
    const bool suffers = target && (target->isPoisoned || target->isBurning || target->isFrozen);
    return suffers && bonus > 0 && Rolls(std::floor(bonus) + 1); // a roll of just that much wins too
}

int Ammo::FadeWithDistance() {
    if (reduceDamageOverDistance && damageReductionFactor > 0 && flyingDistance > 1 &&
        DamageInfo::IsPlayerFirearm(damageInfo.weaponType)) {
        const int left = int(1 / flyingDistance * float(hitDamage) * 10 / damageReductionFactor);
        hitDamage = std::max(1, std::min(hitDamage, left));
    }
    return hitDamage;
}

void Ammo::ApplyElements(DamageableObjectBase& target) const {
    const bool byHelper = IsHelper(damageInfo.weaponType), isGrenade = IsGrenade();
    const float bonus = Item(Modifier::ElementalBonus) / 100;
    const float share = float(hitDamage) / float(std::max(1, target.initialHealth)),
                health = target.getHealthPercentage();
    auto isRolled = [&](Modifier bullet, Modifier helper) {
        return !isGrenade && Rolls(Item(byHelper ? helper : bullet) * 10 * share * (1 + bonus));
    };
    auto isCertain = [&](Modifier potion, ElementalType element) {
        if (isGrenade) return damageInfo.elementalType == element;
        return !byHelper && Item(potion) > 0 && DamageInfo::IsElementalAvaiableOnWeaponType(damageInfo.weaponType);
    };
    bool burns = igniteTarget && !byHelper && !isGrenade, freezes = false, isPoisonous = false;
    if (!HasElementPotion(*sourcePlayer->inventory)) { // which leaves nothing to chance
        burns = burns || isRolled(Modifier::IgniteBullet, Modifier::IgniteAutoHelperBullets);
        const float cold = Item(byHelper ? Modifier::FreezingAutoHelperBullets : Modifier::FreezingBullet);
        freezes = cold > 0 && !isGrenade && (!target.isBoss || health < kBossFreezes) &&
                  (health < cold / 100 + bonus || Rolls(cold * share));
        isPoisonous = isRolled(Modifier::PoisonBullet, Modifier::PoisionAutoHelperBullets);
    }
    burns = burns || isCertain(Modifier::IgnitePotion, ElementalType::Fire);
    const bool isSplinter = isGrenade && !explosion;
    const bool withstandsIce = isSplinter && target.isBoss && health >= kBossFreezes;
    freezes = freezes || (isCertain(Modifier::FreezingPotion, ElementalType::Ice) && !withstandsIce);
    if (burns) target.Ignite(damageInfo);
    if (freezes) target.SetIsFrozen(true);
    if (isPoisonous || isCertain(Modifier::PoisonPotion, ElementalType::Poison)) target.Poison(damageInfo);
    if (burns || freezes) target.RecalculateElementalTimers(sourcePlayer);
}

void Ammo::CountKill(const Collider& other) {
    GameplayTools::CountKillOfAttack(
        killedEnemies, other.GetComponentInParent<SpawnCollectiblesOnDestroy>(kInactiveToo), damageInfo, sourcePlayer);
    GameData::FindInstance()->MeetAchievement(GameData::AchievementName::MultiKillMaster, killedEnemies);
}

bool Ammo::Pierces(const DamageableObjectBase* target) {
    const WeaponType weapon = damageInfo.weaponType;
    const bool isNear = DamageInfo::IsPlayerFirearm(weapon) && Item(Modifier::PiercingOverDistance) > flyingDistance;
    if (HasPiercingItem() || (isNear && MayItemsPierce())) isPiercing = true;
    const bool cutsThrough = weapon == WeaponType::Sawgun || weapon == WeaponType::SoulGun;
    return isPiercing || (cutsThrough && target && target->isDead);
}

// Each enemy costs a bullet half its force. A blade keeps it, and a soul feeds on them.
void Ammo::GoThrough() {
    if (damageInfo.weaponType == WeaponType::SoulGun) {
        hitDamage = std::min(hitDamage * 2, kMostSoulDamage);
        ownBody->velocity *= 2;
        if (wave) wave->Steer(wave->initialVelocity * 2);
        if (const Ref<PowerParticle> glow = GetComponent<PowerParticle>()) glow->EnableParticle();
    } else if (damageInfo.weaponType != WeaponType::Sawgun && sourcePlayer &&
               Item(Modifier::SuperPiercingBullets) <= 0) {
        hitDamage /= 2;
    }
}

void Ammo::GetBloody(const DamageableObjectBase& target) const {
    const bool isBlade = damageInfo.weaponType == WeaponType::Sawgun || damageInfo.weaponType == WeaponType::Crossbow;
    if (!isBlade || !sawBloodAdd || GameOptions::noBloodMode) return;
    if (IsLifeless(target.damageInfo.source)) return;
    sawBloodAdd->SetActive(true);
    if (const Ref<DamageableObjectEnemy> enemy = target.GetComponent<DamageableObjectEnemy>())
        sawBloodAdd->VisitBelow<ChooseColor>([&](ChooseColor& stain) { stain.SetColor(enemy->bloodColor); });
}

void Ammo::StickTo(const Ref<DamageableObjectBase>& target) {
    ComboSystem::RefreshCombos();
    Stop();
    for (const Ref<Collider>& collider : colliders) collider->SetEnabled(false);
    if (const auto enemy = target->GetComponent<DamageableObjectEnemy>(); enemy && enemy->thisCollider)
        SetPosition(Lerp(Vec2(Position()), enemy->thisCollider->Center(), kSinksIn));
    chain->StickTo(target);
}

void Ammo::HitHero(const Ref<Collider>& other) {
    const Ref<PlatformerCharacter2D> hero = other->GetComponentInParent<PlatformerCharacter2D>();
    if (!hero) return;
    const Vec2 velocity = Velocity();
    if (hero->damageTimeAvoidance <= 0) {
        const bool isProtected = hero->isInvulnerable || hero->comboShieldCounter >= 1;
        if (!GameOptions::noBloodMode && !isProtected) ShowEffect(fxAmmoHitEnemy);
        ShowSpark();
    }
    hero->hasBeenDirectlyHitWithExplosive = bool(explosion);
    if (IsHeros() || !isPiercing) DestroyMe();
    hero->hasBeenDirectlyHitWithExplosive = false; // also when the blast was not for heroes
    if (dontDealDamageOnHit) return;
    if (BuildVersion::runsInEditor && damageInfo.source == DamageSource::NotSet)
        LogError("Damage info not set on ammo: ", Object().name);
    hero->DamagePlayer(hitDamage, velocity, damageInfo);
}
