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

// Returns how often, in percent, a hit ignites or poisons. An item of 10 does it for sure if the hit takes all health.
float ElementChance(float item, float shareOfHealth, float bonus) {
    return item * 10 * shareOfHealth * (1 + bonus);
}

// A boss withstands all ice until he has less than a quarter of his health.
bool WithstandsIce(const DamageableObjectBase& target) {
    return target.isBoss && target.getHealthPercentage() >= kBossFreezes;
}

// Decides whether ice takes hold. It always does with less than `weakBelow` of the health left, which is 1 when full.
bool RollIce(const DamageableObjectBase& target, float percent, float weakBelow) {
    return target.getHealthPercentage() < weakBelow || Rolls(percent);
}
}

// The physics call this when the projectile meets something. Its other components hear of that afterwards.
void Ammo::TriggerEntered(const Ref<Collider>& other) {
    if (isBeingDestroyed) return;
    if (!hasTakenOff) TakeOff();
    flyingDistance = Vec2(Position() - startPosition).Length();
    if (IsHeros()) sourcePlayer = OrFirstHero(sourcePlayer); // whose items count if nobody has shot it
    const Vec2 velocityBefore = Velocity();
    Meet(other);
    for (const Ref<IOnAmmoContact>& addOn : addOns) {
        const bool areBothStillThere = addOn && other; // the hit may have removed them
        if (areBothStillThere) addOn->OnAmmoContact(other, velocityBefore);
    }
}

// Left to the physics, a fast grenade would jump over a thin enemy from one step to the next. So before each step it
// looks ahead, and hits an enemy on its way where he stands. If the physics then report him too, he isn't hurt again.
void Ammo::HitEnemyAhead() {
    const RayHit ahead = NextOnWay();
    const bool isEnemy = ahead && ahead.collider->Object().tag == "Enemy";
    const bool isInsideHim = ahead.distance == 0; // and so has hit him before
    if (!isEnemy || isInsideHim || colliders[0]->Ignores(*ahead.collider)) return;

    const Vec3 start = Position();
    SetPosition({ahead.point, start.z}); // where its blast, or what sticks to him, has to be
    TriggerEntered(ahead.collider);      // as the physics would
    const bool fliesOn = !isBeingDestroyed && !attachAmmoOnCollision;
    if (fliesOn) SetPosition(start); // the physics take the step from there
}

// Returns the first thing that the projectile will touch in the coming step of the physics.
RayHit Ammo::NextOnWay() const {
    const Vec2 velocity = Velocity();
    const float step = velocity.Length() * Time::FixedDelta();
    const LayerMask layers = Layers::TouchedBy(Object().layer) & LayerMask{"Default", "Enemy", "Barrel"};
    return Physics::Ray(Position(), velocity, step, layers);
}

// Hits what the projectile has met. Through a plant's cover it flies on, but the plant hears of it.
void Ammo::Meet(const Ref<Collider>& other) {
    SceneObject& thing = other->Object();
    NoteSurfaceIfMarker(thing);
    const bool isCover = bool(thing.GetComponent<InteractWithAmmo>());
    if (isCover) {
        ReportCoverHit(thing);
        return;
    }
    HitByTag(other);
    const bool isHarmlessCreature = thing.layer == kNeutralsLayer;
    if (isHarmlessCreature && IsOnHeroesLayer()) GameplayTools::NeutralReaction(thing, GameplayTools::kByTouch);
}

// The tag of a thing says what it is, and so what a hit does. What has none of these tags isn't hit.
void Ammo::HitByTag(const Ref<Collider>& other) {
    const std::string& tag = other->Object().tag;
    if (tag == "Armor")
        HitArmor(other->Object());
    else if (tag == "Enemy")
        HitEnemy(other);
    else if (tag == "EnemyAmmo")
        HitEnemyShot(other);
    else if (tag == "PlayerTrigger")
        HitHero(other);
    else if (tag == "Collision" && collisionCooldown <= 0)
        HitWall(*other);
}

// Some shots of enemies are enemies themselves, and have health.
void Ammo::HitEnemyShot(const Ref<Collider>& other) {
    if (other->GetComponent<DamageableObjectEnemy>()) HitEnemy(other);
    if (other) ShootDown(*other); // if it is still there
}

// Markers lie in front of walls, and say what the wall is covered with that the projectile is about to hit.
void Ammo::NoteSurfaceIfMarker(const SceneObject& marker) {
    if (marker.tag == "Grass") surfaceAhead = Surface::Grass;
    if (marker.tag == "Rock") surfaceAhead = Surface::Rock;
    const bool isBlockade = marker.tag == "Collision" && marker.GetComponentInParent<BlockadeWall>();
    if (isBlockade) surfaceAhead = Surface::Bare; // not rock's dust
}

// Armour stops every shot, and rings.
void Ammo::HitArmor(const SceneObject& armor) {
    ShowSpark();
    DestroyMe();
    if (const Ref<NotDamageableObject> prop = armor.GetComponent<NotDamageableObject>()) prop->Hit(sourcePlayer);
}

// Ends a projectile that has been shot at, if it can be shot down.
void Ammo::ShootDown(const Collider& met) {
    const Ref<Ammo> shot = met.GetComponent<Ammo>();
    if (!shot || !shot->isDestroyable || shot->isBeingDestroyed) return;
    shot->ShowSpark();
    shot->DestroyMe();
}

// Hurts an enemy, and then ends, sticks to him or flies on to the next one. A shot that pierces may touch him several
// times, but hurts him only the first time. `target` is empty for a part that belongs to nobody.
void Ammo::HitEnemy(const Ref<Collider>& other) {
    const Ref<DamageableObjectBase> target = other->GetComponentInParent<DamageableObjectBase>();
    if (target && RollsThrough(*target)) return;
    if (!isCritical) isCritical = BecomesCritical(target.Get()); // and stays so for whom it hits next
    const bool isFirstTouch = !target || !std::ranges::count(hitEnemies, target);
    if (isFirstTouch) HurtNewEnemy(target, *other);
    ShowSpark();

    EndStickOrFlyOn(target);
    if (isBeingDestroyed) return;
    if (isFirstTouch) ChangeDamageForNext();
    if (target) GetBloody(*target);
}

// A hero's grenade passes gold and crates.
bool Ammo::RollsThrough(const DamageableObjectBase& target) const {
    return IsLoot(target.damageInfo.source) && IsGrenade() && IsHeros();
}

void Ammo::EndStickOrFlyOn(const Ref<DamageableObjectBase>& target) {
    TakePiercingFromItems();
    if (isBeingDestroyed) return; // by the blast of whom it has killed
    const bool sticks = attachAmmoOnCollision && chain && target;
    const bool fliesOn = isPiercing || CutsThrough(target.Get());
    if (sticks)
        StickTo(target);
    else if (!fliesOn)
        DestroyMe();
}

// Hurts an enemy whom the projectile has not touched before, and lists him.
void Ammo::HurtNewEnemy(const Ref<DamageableObjectBase>& target, const Collider& part) {
    const bool isBlastToFollow = explosion && DamageInfo::IsPlayerExplosiveWeapon(damageInfo.weaponType);
    if (isBlastToFollow) TellBlastOf(target, IsWeakSpot(part.Object()));
    if (target && !target->isDead) HurtLiving(*target, part);
    hitEnemies.push_back(target); // also an empty one, or the shot would count as a miss
}

// Items make other hits critical, too: by their distance, or with some luck if the enemy burns or suffers otherwise.
bool Ammo::BecomesCritical(const DamageableObjectBase* target) const {
    if (!sourcePlayer) return false;
    if (IsHeros() && IsCriticalAtThisDistance()) return true;
    const float percent = Item(Modifier::ElementalCriticalBonus);
    const bool suffers = target && (target->isPoisoned || target->isBurning || target->isFrozen);
    if (!suffers || percent <= 0) return false;
    return Rolls(std::floor(percent) + 1); // a roll of just that much wins too
}

// One item is for hits nearer than so many units. Another one, whose number is below 0, is for those further away.
bool Ammo::IsCriticalAtThisDistance() const {
    const float limit = Item(Modifier::CriticalOverDistance);
    if (limit > 0) return flyingDistance < limit;
    if (limit < 0) return flyingDistance > -limit;
    return false;
}

// The blast that follows hurts whom a rocket has hit as if he stood in its middle.
void Ammo::TellBlastOf(const Ref<DamageableObjectBase>& target, bool isWeakSpot) const {
    explosion->directlyHitEnemy = target ? target->GetComponent<DamageableObjectEnemy>() : nullptr;
    explosion->doubleDamage = isWeakSpot;
    explosion->isCritical = isCritical;
}

// All that comes of a hit on an enemy who is still alive.
void Ammo::HurtLiving(DamageableObjectBase& target, const Collider& part) {
    ReturnBulletWithLuck();
    Wound(target, part);
    if (!sourcePlayer) return; // an enemy's shot has no items and earns nothing
    ApplyElements(target);
    if (target.isDead && !target.isSpawn) RewardKill(part);
}

// With an item the shooter sometimes gets his bullet back.
void Ammo::ReturnBulletWithLuck() const {
    const bool isLucky = Rolls(Item(Modifier::SoulAmmo)); // never without a shooter, whose item it is
    const Ref<Firearm> gun = isLucky ? GunInHand(*sourcePlayer) : nullptr;
    if (gun) ++gun->actualClipSize;
}

// Takes health from a part of an enemy. What the projectile has lost on its way here, it also loses for the next one.
void Ammo::Wound(DamageableObjectBase& target, const Collider& part) {
    int damage = 0;
    if (!dontDealDamageOnHit) {
        const int factor = IsWeakSpot(part.Object()) ? 2 : 1;
        damage = DamageAfterFlight(hitDamage * factor);
        hitDamage = damage / factor;
        if (damage < 1) return;
    }
    DamageInfo info = damageInfo;
    info.isCritical = isCritical;
    target.Hit(damage, Velocity(), info, Position(), sourcePlayer, pushForceModifier); // without damage it only pushes
}

// Returns what is left of `fullDamage` after the way that the projectile has flown. The shots of some guns lose damage
// with the distance: they have all of it for 10 units, half of it at 20, and a third at 30. The higher the gun's
// `damageReductionFactor`, the earlier that is: with 2 at half these distances.
int Ammo::DamageAfterFlight(int fullDamage) const {
    constexpr float kUnitsWithFullDamage = 10;
    const bool losesDamage =
        reduceDamageOverDistance && damageReductionFactor > 0 && DamageInfo::IsPlayerFirearm(damageInfo.weaponType);
    if (!losesDamage || flyingDistance <= 1) return fullDamage;
    const int left = int(1 / flyingDistance * float(fullDamage) * kUnitsWithFullDamage / damageReductionFactor);
    return std::max(1, std::min(fullDamage, left));
}

// Sets whom it has hit on fire, freezes or poisons him, if at all. Each element ends the one before.
void Ammo::ApplyElements(DamageableObjectBase& target) const {
    Elements elements;
    if (IsGrenade())
        elements = ElementsOfGrenade(target);
    else if (HasElementPotion(*sourcePlayer->inventory))
        elements = ElementsOfPotion();
    else
        elements = RollElements(target);

    if (elements.fire) target.Ignite(damageInfo);
    if (elements.ice) target.SetIsFrozen(true);
    if (elements.poison) target.Poison(damageInfo);
    if (elements.fire || elements.ice) target.RecalculateElementalTimers(sourcePlayer); // his items make them last
}

// A grenade always gives the element that it carries. But its splinters freeze a boss only when he is weak.
Ammo::Elements Ammo::ElementsOfGrenade(const DamageableObjectBase& target) const {
    const ElementalType carried = damageInfo.elementalType;
    const bool isSplinter = !explosion;
    const bool isTooWeakForBoss = isSplinter && WithstandsIce(target);
    return {.fire = carried == ElementalType::Fire,
            .ice = carried == ElementalType::Ice && !isTooWeakForBoss,
            .poison = carried == ElementalType::Poison};
}

// A potion leaves nothing to chance: each shot of its hero gives its element, but none of his turret or drone does.
Ammo::Elements Ammo::ElementsOfPotion() const {
    if (IsHelper(damageInfo.weaponType)) return {};
    const bool takesPotions = DamageInfo::IsElementalAvaiableOnWeaponType(damageInfo.weaponType);
    return {.fire = igniteTarget || (takesPotions && Item(Modifier::IgnitePotion) > 0),
            .ice = takesPotions && Item(Modifier::FreezingPotion) > 0,
            .poison = takesPotions && Item(Modifier::PoisonPotion) > 0};
}

// Items give each element with some luck, and sooner with a hit that takes much of the enemy's health.
Ammo::Elements Ammo::RollElements(const DamageableObjectBase& target) const {
    const bool isHelpers = IsHelper(damageInfo.weaponType);
    const float fireItem = Item(isHelpers ? Modifier::IgniteAutoHelperBullets : Modifier::IgniteBullet);
    const float iceItem = Item(isHelpers ? Modifier::FreezingAutoHelperBullets : Modifier::FreezingBullet);
    const float poisonItem = Item(isHelpers ? Modifier::PoisionAutoHelperBullets : Modifier::PoisonBullet);
    const float bonus = Item(Modifier::ElementalBonus) / 100;
    const float shareOfHealth = float(hitDamage) / float(std::max(1, target.initialHealth));
    const bool alwaysBurns = igniteTarget && !isHelpers;
    const bool canFreeze = iceItem > 0 && !WithstandsIce(target);

    Elements elements;
    elements.fire = alwaysBurns || Rolls(ElementChance(fireItem, shareOfHealth, bonus));
    elements.ice = canFreeze && RollIce(target, iceItem * shareOfHealth, /*weakBelow=*/iceItem / 100 + bonus);
    elements.poison = Rolls(ElementChance(poisonItem, shareOfHealth, bonus));
    return elements;
}

// Called when the projectile has killed an enemy. If it isn't its first one, the shooter gets something more.
void Ammo::RewardKill(const Collider& killed) {
    const auto drops = killed.GetComponentInParent<SpawnCollectiblesOnDestroy>(kInactiveToo);
    GameplayTools::CountKillOfAttack(killedEnemies, drops, damageInfo, sourcePlayer); // adds one to `killedEnemies`
    GameData::FindInstance()->MeetAchievement(GameData::AchievementName::MultiKillMaster, killedEnemies);
}

// One item lets all shots pierce. Another one does so for those of guns, on as many units of their way as it says.
void Ammo::TakePiercingFromItems() {
    if (!MayItemsPierce()) return;
    const bool isFromGun = DamageInfo::IsPlayerFirearm(damageInfo.weaponType);
    const float unitsOfPiercing = Item(Modifier::PiercingOverDistance);
    const bool piercesSoFar = isFromGun && flyingDistance < unitsOfPiercing;
    if (HasPiercingItem() || piercesSoFar) isPiercing = true;
}

// A saw blade and a soul fly on through whom they kill.
bool Ammo::CutsThrough(const DamageableObjectBase* target) const {
    const WeaponType weapon = damageInfo.weaponType;
    const bool canCut = weapon == WeaponType::Sawgun || weapon == WeaponType::SoulGun;
    return canCut && target && target->isDead;
}

// Each enemy costs a hero's bullet half its damage, but a saw blade loses none, and a soul feeds on them.
void Ammo::ChangeDamageForNext() {
    const WeaponType weapon = damageInfo.weaponType;
    const bool keepsDamage = weapon == WeaponType::Sawgun || Item(Modifier::SuperPiercingBullets) > 0;
    if (weapon == WeaponType::SoulGun)
        FeedOnSoul();
    else if (sourcePlayer && !keepsDamage)
        hitDamage /= 2;
}

// The soul gun's shot grows stronger and faster with each enemy it goes through.
void Ammo::FeedOnSoul() {
    hitDamage = std::min(hitDamage * 2, kMostSoulDamage);
    ownBody->velocity *= 2;
    if (wave) wave->Steer(wave->initialVelocity * 2);
    if (const Ref<PowerParticle> glow = GetComponent<PowerParticle>()) glow->EnableParticle();
}

// Blades and bolts take on the colour of the blood that they have shed.
void Ammo::GetBloody(const DamageableObjectBase& target) const {
    const bool isBlade = damageInfo.weaponType == WeaponType::Sawgun || damageInfo.weaponType == WeaponType::Crossbow;
    const bool hasBlood = !IsLifeless(target.damageInfo.source) && !GameOptions::noBloodMode;
    if (!isBlade || !sawBloodAdd || !hasBlood) return;
    sawBloodAdd->SetActive(true);
    if (const Ref<DamageableObjectEnemy> enemy = target.GetComponent<DamageableObjectEnemy>())
        sawBloodAdd->VisitBelow<ChooseColor>([&](ChooseColor& stain) { stain.SetColor(enemy->bloodColor); });
}

// A sticky charge stays in whom it has hit, and explodes later.
void Ammo::StickTo(const Ref<DamageableObjectBase>& target) {
    ComboSystem::RefreshCombos();
    Stop();
    for (const Ref<Collider>& collider : colliders) collider->SetEnabled(false);
    const Ref<DamageableObjectEnemy> enemy = target->GetComponent<DamageableObjectEnemy>();
    if (enemy && enemy->thisCollider) SetPosition(Lerp(Vec2(Position()), enemy->thisCollider->Center(), kSinksIn));
    chain->StickTo(target);
}

// A projectile has met a hero. It hurts him and ends there, unless it is an enemy's and pierces.
void Ammo::HitHero(const Ref<Collider>& other) {
    const Ref<PlatformerCharacter2D> hero = other->GetComponentInParent<PlatformerCharacter2D>();
    if (!hero) return;
    const Vec2 velocity = Velocity(); // which it loses when it ends
    ShowHitOn(*hero);
    const bool goesThrough = isPiercing && !IsHeros();
    if (!goesThrough) EndAtHero(*hero); // if it carries a blast, that hurts him before the hit itself does
    if (dontDealDamageOnHit) return;
    if (BuildVersion::runsInEditor && damageInfo.source == DamageSource::NotSet)
        LogError("Damage info not set on ammo: ", Object().name);
    hero->DamagePlayer(hitDamage, velocity, damageInfo);
}

// Nothing is seen of a hit right after another one, and no blood of a hero who is protected.
void Ammo::ShowHitOn(const PlatformerCharacter2D& hero) const {
    const bool isFelt = hero.damageTimeAvoidance <= 0;
    if (!isFelt) return;
    const bool isProtected = hero.isInvulnerable || hero.comboShieldCounter >= 1;
    if (!isProtected && !GameOptions::noBloodMode) ShowColoredEffect(fxAmmoHitEnemy);
    ShowSpark();
}

// Ends the flight at a hero. If it carries a blast, that hurts him in full, because the projectile itself has hit him.
void Ammo::EndAtHero(PlatformerCharacter2D& hero) {
    hero.hasBeenDirectlyHitWithExplosive = bool(explosion);
    DestroyMe();                                  // sets the blast off at once, which asks him for that mark
    hero.hasBeenDirectlyHitWithExplosive = false; // other blasts hurt him by his distance
}
