// What a projectile does to whatever it meets.
#include "combat/ammo.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "combat/power_particle.h"
#include "common/combat_tools.h"
#include "common/markers.h"
#include "common/object_pool.h"
#include "common/prefab_reference.h"
#include "common/world_prefab_reference.h"
#include "core/game_options.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "presentation/sound_trigger.h"
#include "world/world.h"

namespace {
constexpr float kHeadOn = 0.95f;      // a bullet that hits a wall so straight doesn't bounce
constexpr float kStepBack = 0.1f;     // from the wall before it flies on
constexpr float kBossFreezes = 0.25f; // below this part of its health

// Gives 0 to 99, so a chance in percent that must be greater than the roll can't succeed at 0 and
// can't fail at 100.
int Roll() {
    return Random(0, 100);
}
}

// Sorts what was touched by its tag and hands it on. One contact may match several cases, so each
// handler must cope with a shot that an earlier one has already ended.
void Ammo::TriggerEntered(const Ref<Collider>& other) {
    if (isBeingDestroyed) return;
    // A shot can touch something before its first physics step, and the item effects must be in
    // place by then.
    if (!hasTakenOff_) TakeOff();
    // Measured anew because the value from Update is as old as the last frame, while damage and
    // the items that depend on distance use it below.
    flyingDistance = Vec2(Position() - startPosition).Length();
    if (IsHeros() && !sourcePlayer) sourcePlayer = SessionData::FindInstance()->player;
    const Ref<SceneObject> thing = other->Object();
    const std::string tag = thing->tag;
    TouchSurface(tag);
    if (tag == "Armor") {
        ShowSpark();
        DestroyMe();
    }
    if (thing->GetComponent<InteractWithAmmo>()) return;
    // An enemy projectile with health of its own is treated like an enemy. One without it can
    // still be destroyed below if it is marked as destroyable, which doesn't end the hero's shot.
    if (tag == "Enemy" || (tag == "EnemyAmmo" && thing->GetComponent<DamageableObjectEnemy>())) HitEnemy(other);
    if (tag == "Collision" && collisionCooldown <= 0) HitWall();
    if (tag == "PlayerTrigger") HitHero(other);
    if (const Ref<Ammo> shot = tag == "EnemyAmmo" ? thing->GetComponent<Ammo>() : nullptr;
        shot && shot->isDestroyable) {
        shot->ShowSpark();
        shot->DestroyMe();
    }
    if (thing && thing->layer == kNeutrals && IsHeros()) GameplayTools::NeutralReaction(thing, 2);
}

// Only prepares what the wall behind it shows.
void Ammo::TouchSurface(std::string_view tag) {
    const bool isGrass = tag == "Grass", isRock = tag == "Rock";
    if (tag == "DoorBlocker") surfaceEffect_ = nullptr;
    // Other tags leave the prepared effect alone, since the wall itself arrives later as
    // "Collision" and HitWall still needs it.
    if (!isGrass && !isRock) return;
    const ParticlePolicy policy = isGrass ? hitGrassPolicy : hitRockPolicy;
    const Ref<WorldPrefabReference> book = WorldPrefabReference::GetInstance();
    // A policy that is neither Custom nor World leaves no effect, and so does World without a
    // book. HitWall then shows just the spark and plays no surface sound.
    surfaceEffect_ = policy == ParticlePolicy::Custom ? (isGrass ? fxAmmoHitGrass : fxAmmoHitRock) : nullptr;
    if (policy == ParticlePolicy::World && book) {
        const Ref<World> world = World::FindInstance();
        const bool isSketch = world && world->isSketchbook;
        surfaceEffect_ = isGrass
                             ? (isSketch ? book->secretHitGroundParticleSystem : book->playerHitGroundParticleSystem)
                             : (isSketch ? book->secretHitWallParticleSystem : book->playerHitWallParticleSystem);
    }
    if (isRock) debrisToCome_ = numberOfWallDebris;
}

// Deals damage once per target, applies elements, counts the kill and then decides whether the
// shot flies on. The order matters: elements and piercing depend on what the damage has done.
void Ammo::HitEnemy(const Ref<Collider>& other) {
    const Ref<DamageableObjectBase> target = other->GetComponentInParent<DamageableObjectBase>();
    const bool isForSale = target && (target->damageInfo.source == DamageSource::DestroyableGold ||
                                      target->damageInfo.source == DamageSource::DestroyableItem);
    if (isForSale && IsGrenade() && IsHeros()) return; // grenades roll through gold and crates
    // The result stays in the field, so a piercing shot that was critical once is critical for all
    // later targets, too.
    isCritical = IsCriticalHit(target.Get());
    // An enemy may have several colliders. The list keeps the second one from hurting it again or
    // halving the damage once more.
    const bool wasHit = target && std::ranges::count(hitEnemies, target);
    if (target && !wasHit && !target->isDead) {
        // The item's value is the chance in percent of one more round for the first firearm.
        // Without a hero Item gives 0, which can't win the roll, so `sourcePlayer` is set wherever
        // it is used here.
        if (Item(Modifier::SoulAmmo) > float(Roll()) && !sourcePlayer->playerWeaponController->firearms.empty())
            ++sourcePlayer->playerWeaponController->firearms[0]->actualClipSize;
        const int factor = other->Name() == "TankBackCollider" ? 2 : 1;
        // The fading is written back to `hitDamage`, but the doubling for a tank's back counts for
        // this hit alone.
        const int damage = FadeWithDistance() * factor;
        // A shot that deals no damage on contact still reports a hit of 0 to the target.
        if (dontDealDamageOnHit || damage >= 1) {
            DamageInfo info = damageInfo;
            info.isCritical = isCritical;
            target->Hit(dontDealDamageOnHit ? 0 : damage, body_ ? Vec3(body_->velocity) : Vec3(), info, Position(),
                        sourcePlayer, pushForceModifier);
        }
        if (sourcePlayer) {
            ApplyElements(*target);
            if (target->isDead && !target->isSpawn) CountKill(other);
        }
    }
    ShowSpark();
    // Must come before DestroyMe, where an empty list costs health as a miss. A target that was
    // already dead is added as well.
    hitEnemies.push_back(target);
    if (!Pierces(target.Get())) {
        DestroyMe();
        return;
    }
    const bool keepsForce = damageInfo.weaponType == WeaponType::Sawgun || damageInfo.weaponType == WeaponType::SoulGun;
    // Each new target halves what is left, rounded down: 9, then 4, then 2. The super item and the
    // two weapons in `keepsForce` are spared.
    if (sourcePlayer && Item(Modifier::SuperPiercingBullets) <= 0 && !wasHit && !keepsForce) hitDamage /= 2;
    if (damageInfo.weaponType == WeaponType::SoulGun) {
        hitDamage *= 2;
        body_->velocity *= 2;
        if (const Ref<PowerParticle> glow = GetComponent<PowerParticle>()) glow->EnableParticle();
    }
}

// Some items make a hit critical that wasn't rolled so: near or far ones, those on whoever burns, freezes or is
// poisoned.
bool Ammo::IsCriticalHit(const DamageableObjectBase* target) {
    if (isCritical || !sourcePlayer) return isCritical;
    const float distance = Item(Modifier::CriticalOverDistance), bonus = Item(Modifier::ElementalCriticalBonus);
    if (IsHeros() && distance > 0 && flyingDistance < distance) return true;
    if (IsHeros() && distance < 0 && flyingDistance > -distance) return true;
    const bool suffers = target && (target->isPoisoned || target->isBurning || target->isFrozen);
    return suffers && bonus > 0 && bonus >= float(Roll());
}

// Beyond one unit, the damage is limited to ten times itself, divided by distance and factor. With
// 32 damage and a factor of 2, it stays 32 at 4 units, where the limit is 40, and falls to 10 at
// 16 units. At least 1 remains. The result is kept, so a piercing shot fades further from what is
// left.
int Ammo::FadeWithDistance() {
    if (reduceDamageOverDistance && damageReductionFactor > 0 && flyingDistance > 1 &&
        DamageInfo::IsPlayerFirearm(damageInfo.weaponType)) {
        const int left = int(1 / flyingDistance * float(hitDamage) * 10 / damageReductionFactor);
        hitDamage = std::max(1, std::min(hitDamage, left));
    }
    return hitDamage;
}

void Ammo::ApplyElements(DamageableObjectBase& target) const {
    const bool isHelper = IsAutoHelper(), isGrenade = IsGrenade();
    const float bonus = Item(Modifier::ElementalBonus) / 100;
    // The damage as a part of the target's full health, so strong hits and weak targets make an
    // effect likelier. The lower limit of 1 prevents a division by zero.
    const float share = float(hitDamage) / float(std::max(1, target.initialHealth)),
                health = target.getHealthPercentage();
    // With an item value of 5 and a hit that takes a fifth of the full health, the chance is 5 *
    // 10 * 0.2 = 10 percent. An elemental bonus of 50 raises it to 15.
    auto isRolled = [&](Modifier bullet, Modifier helper) {
        return !isGrenade && Item(isHelper ? helper : bullet) * 10 * share * (1 + bonus) > float(Roll());
    };
    // A grenade brings its own element and ignores potions. Other shots need a potion and a weapon
    // that can carry elements, and those of helpers get nothing here.
    auto isCertain = [&](Modifier potion, ElementalType element) {
        if (isGrenade) return damageInfo.elementalType == element;
        return !isHelper && Item(potion) > 0 && DamageInfo::IsElementalAvaiableOnWeaponType(damageInfo.weaponType);
    };
    const bool hasPotion =
        Item(Modifier::IgnitePotion) > 0 || Item(Modifier::FreezingPotion) > 0 || Item(Modifier::PoisonPotion) > 0;
    bool burns = false, freezes = false, isPoisonous = false;
    if (!hasPotion) { // which leaves nothing to chance
        burns = isRolled(Modifier::IgniteBullet, Modifier::IgniteAutoHelperBullets) ||
                (igniteTarget && !isHelper && !isGrenade);
        const float cold = Item(isHelper ? Modifier::FreezingAutoHelperBullets : Modifier::FreezingBullet);
        // A target weak enough freezes for certain: with a cold of 10 and a bonus of 20, below 30
        // percent of its health. Above that the roll decides. Bosses can't freeze by chance until
        // they are below a quarter.
        freezes = cold > 0 && !isGrenade && (!target.isBoss || health < kBossFreezes) &&
                  (health < cold / 100 + bonus || cold * share > float(Roll()));
        isPoisonous = isRolled(Modifier::PoisonBullet, Modifier::PoisionAutoHelperBullets);
    }
    if (burns || isCertain(Modifier::IgnitePotion, ElementalType::Fire)) target.Ignite(damageInfo);
    if (freezes || isCertain(Modifier::FreezingPotion, ElementalType::Ice)) target.SetIsFrozen(true);
    if (isPoisonous || isCertain(Modifier::PoisonPotion, ElementalType::Poison)) target.Poison(2, 6, damageInfo);
    if (target.isBurning || target.isFrozen) target.RecalculateElementalTimers(sourcePlayer);
}

// Every kill from the second on counts, so three kills with one shot raise the statistic by 2, and
// collectibles are asked for with 2 and then with 3.
void Ammo::CountKill(const Ref<Collider>& other) {
    if (++killedEnemies < 2) return;
    HeroStats::IncrementStat(StatsNames::MultiKills, 1);
    DamageInfo info = damageInfo;
    info.isCritical = isCritical;
    GameplayTools::MultiKillSpawnCollectibles(other->GetComponent<SpawnCollectiblesOnDestroy>(), killedEnemies, info,
                                              sourcePlayer);
}

// Sets `isPiercing` for the rest of the flight: an item value of 6 makes a shot pierce for good if
// it hits something nearer than 6 units. Sawgun and SoulGun otherwise pass only through targets
// that are dead, which is why HitEnemy asks after dealing the damage.
bool Ammo::Pierces(const DamageableObjectBase* target) {
    const WeaponType weapon = damageInfo.weaponType;
    if (DamageInfo::IsPlayerFirearm(weapon) && Item(Modifier::PiercingOverDistance) > flyingDistance) isPiercing = true;
    if (!IsAutoHelper() && !IsGrenade() && Item(Modifier::PiercingBullets) > 0) isPiercing = true;
    const bool cutsThrough = weapon == WeaponType::Sawgun || weapon == WeaponType::SoulGun;
    return isPiercing || (cutsThrough && target && target->isDead);
}

void Ammo::HitWall() {
    const Vec2 velocity = body_ ? body_->velocity : Vec2(), way = velocity.Unit();
    // The ray is needed for the wall's normal, which the trigger doesn't tell. It starts one unit
    // back and is at least 2 long, so that even a slow shot reaches the wall.
    const RayHit wall = Physics::Ray(Vec2(Position()) - way, way, std::max(2.f, velocity.Length()), kWalls);
    // Comes before Ricochet, which turns the velocity that Burst reads.
    if (createdProjectiles) Burst(wall.normal);
    if (debrisToCome_ > 0) {
        const Ref<WorldPrefabReference> book = WorldPrefabReference::GetInstance();
        const Ref<SceneObject> debris = debrisHitWallPolicy == ParticlePolicy::Custom ? debrisHitWall
                                        : debrisHitWallPolicy == ParticlePolicy::World && book
                                            ? book->playerHitWallDebrisPrefab
                                            : nullptr;
        if (debris) CreateDebris(debris, debrisToCome_, Object(), velocity);
    }
    if (makeTrap && Trap) {
        const Ref<SceneObject> trap =
            ObjectPool::Get()->GetFromPoolRepositioned(Trap, Position(), Object().WorldRotation());
        if (trap) GameplayTools::SetChildrenLayers(trap, Object().layer);
    }
    ShowSpark();
    ShowEffect(surfaceEffect_);
    // The pause is shared by all projectiles, so a volley into a wall doesn't play the same sound
    // many times over.
    if (IsHeros() && surfaceEffect_ && hitSoundPause < 0) {
        hitSoundPause = 0.1f;
        if (const Ref<PrefabReference> registry = PrefabReference::GetInstance())
            if (const Ref<SoundTrigger> sound =
                    debrisToCome_ > 0 ? registry->soundImpactStone : registry->soundImpactDirt)
                sound->Play(Object());
    }
    ++numCollisions;
    // A shot that can't bounce has its count raised to the limit and so ends below: with a limit
    // of 3, a head-on first hit goes from 1 to 3.
    if (!Ricochet(wall.normal)) numCollisions = std::max(numCollisions, maxNumCollisions);
    // Comes after the bounce, so it helps against whatever the shot hits next.
    if (Item(Modifier::SuperRichochet) > 0) isCritical = true;
    if (numCollisions >= maxNumCollisions) DestroyMe();
}

// Sends the pieces out in a fan around the wall's normal, or back the way the shot came. A
// `basicAngle` of 90 spreads them 45 degrees to each side.
void Ammo::Burst(Vec2 normal) const {
    const Vec2 way = body_->velocity.Unit();
    const bool isFromWall = normalToWall && normal.Length() > 0;
    const float middle = (isFromWall ? normal : -way).Angle(), half = float(basicAngle / 2);
    // Random leaves out its upper end, so 1 is added to make the maximum possible.
    const int count = Random(minAmmountOfAdditionalProjectiles, maxAmmountOfAdditionalProjectiles + 1);
    for (const Ref<Body>& piece : GameplayTools::CreateProjectiles(
             createdProjectiles, Vec2(Position()) - way * 1.5f, count, middle - half, middle + half,
             minSpeedOfAdditionalProjectiles, maxSpeedOfAdditionalProjectiles,
             isFromWall ? 0 : angleRandomizationOfAdditionalProjectiles))
        if (ricochetSound) ricochetSound->Play(piece->Object());
}

// Whether it flies on.
bool Ammo::Ricochet(Vec2 normal) {
    if (numCollisions >= maxNumCollisions) return false;
    const bool isEnemys = isRicocheting && damageInfo.source != DamageSource::Player;
    // These shots don't turn, but they aren't stopped either: they fly on until their count
    // reaches the limit.
    if (!isEnemys && (Item(Modifier::RichochetBullets) <= 0 || IsGrenade())) return true;
    PlayImpact(ricochetSound);
    const Vec2 velocity = body_->velocity, way = velocity.Unit();
    if (std::abs(way.Dot(normal)) >= kHeadOn) return false;
    SetPosition(Position() - Vec3(way * kStepBack));
    // Mirrors the part of the velocity that points into the wall and keeps the speed: (10, -4) on
    // a floor with normal (0, 1) becomes (10, 4). The rotation is then taken from the new
    // velocity.
    body_->velocity = velocity - normal * (2 * velocity.Dot(normal));
    Object().SetWorldRotation(Rotation(body_->velocity.Angle()));
    return true;
}

// A hero who is avoiding damage sees no effects, but the shot ends all the same and DamagePlayer
// is still called. The velocity is read before DestroyMe and passed on with the damage.
void Ammo::HitHero(const Ref<Collider>& other) {
    const Ref<PlatformerCharacter2D> hero = other->GetComponentInParent<PlatformerCharacter2D>();
    if (!hero) return;
    const Vec2 velocity = body_ ? body_->velocity : Vec2();
    if (hero->skillDamageTimeAvoidance <= 0) {
        if (!GameOptions::noBloodMode && hero->comboShieldCounter < 1) ShowEffect(fxAmmoHitEnemy);
        ShowSpark();
    }
    DestroyMe();
    if (!dontDealDamageOnHit) hero->DamagePlayer(hitDamage, velocity, damageInfo);
}

// Grenades and other solid ones bounce off walls and floors until they have done so often enough.
void Ammo::Collided(const Collision& collision) {
    if (isBeingDestroyed) return;
    const std::string& tag = collision.other->Object().tag;
    if (tag == "Player") {
        HitHero(collision.other);
        return;
    }
    if (collisionCooldown > 0) return;
    ShowSpark();
    // With a limit of 3, it bounces twice and ends at the third contact. The velocity isn't
    // touched here, unlike in Ricochet, because a solid contact is turned by the physics.
    if (++numCollisions >= maxNumCollisions)
        DestroyMe();
    else
        PlayImpact(ricochetSound);
}
