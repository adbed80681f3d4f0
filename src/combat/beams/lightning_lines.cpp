#include "combat/beams/lightning_lines.h"

#include "combat/beams/damage_nearby_enemies.h"
#include "combat/damageable_object_enemy.h"
#include "combat/elements.h"
#include "combat/firearm.h"
#include "combat/gameplay_tools.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "core/run/session_data.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"

namespace {
constexpr float kBetweenStrikes = 0.08f; // seconds
constexpr int kStrikesPerFlash = 5;
}

// Remembers the colours of its template, because each hero who uses it gives it others.
void LightningLine::Created() {
    for (const Ref<SpriteRenderer>& sprite : colorableSprites) spriteColors_.push_back(sprite->color);
    for (const Ref<ParticleSystem>& sparks : particles) particleColors_.push_back(sparks->startColor);
}

// It is taken from the pool, and looks like its template again.
void LightningLine::Enabled() {
    for (size_t i = 0; i < colorableSprites.size(); ++i) colorableSprites[i]->color = spriteColors_.at(i);
    for (size_t i = 0; i < particles.size(); ++i) particles[i]->startColor = particleColors_.at(i);
    if (graphics) graphics->SetActive(true);
}

// Ends the bolt, and puts it back among those of its template. Until now it was a child of its lightning.
void LightningLine::ReturnToPool() {
    Object().SetActive(false);
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!pool) return;
    const int numberOfTemplate = pool->GetObjectsListIdx(Object());
    if (const auto& home = pool->defaultPoolGroup[numberOfTemplate])
        Object().SetParent(home->container, /*keepWorldPlacement=*/false);
}

void DamageLineToNearbyEnemy::Created() {
    LightningLine::Created();
    firstWait = damageTime;
}

// It is taken from the pool for another enemy, whom it hasn't struck yet.
void DamageLineToNearbyEnemy::Enabled() {
    LightningLine::Enabled();
    damageTime = firstWait;
    alreadyDamaged = false;
    strikes = 0;
}

// An enemy who is dead or asleep is out of reach, too.
bool DamageLineToNearbyEnemy::Reaches(Vec2 from, const DamageableObjectEnemy& target, float range) {
    if (target.isDead || !target.Object().IsActive() || !target.thisCollider) return false;
    const float distance = (target.thisCollider->Center() - from).Length();
    return distance <= range;
}

void DamageLineToNearbyEnemy::RotateAndScaleToEnemy() {
    if (!enemy->thisCollider) return;
    GameplayTools::RotateAndScaleToTarget(Object(), enemy->thisCollider->Center(), range,
                                          CommonTools::EnemyAndBarrelLayerMask(), enemy->Object());
}

// The bolt follows its enemy, and ends when he is dead or out of reach.
void DamageLineToNearbyEnemy::Update() {
    const bool hasLostEnemy = !enemy || !Reaches(Position(), *enemy, range);
    if (hasLostEnemy) {
        if (const auto lightning = GetComponentInParent<DamageNearbyEnemies>())
            std::erase(lightning->damageLineToNearbyEnemies, this);
        ReturnToPool();
        return;
    }
    RotateAndScaleToEnemy();
    damageTime -= Time::Delta();
    if (damageTime < 0 && !alreadyDamaged) Strike();
}

// Hurts the enemy, and lets a chain of lightning go on from him. Some bolts do that only once, with a burst of sparks.
void DamageLineToNearbyEnemy::Strike() {
    damageTime += kBetweenStrikes; // until the next one
    if (damageOnce) alreadyDamaged = true;
    const Vec2 middleOfEnemy = enemy->thisCollider->Center();
    // First, because he may be gone after the hit.
    if (const auto lightning = GetComponentInParent<DamageNearbyEnemies>()) lightning->PassOn(*enemy);
    HurtEnemy();
    if (damageOnce) Effects::Show(additionalStartParticles, middleOfEnemy);
}

// Hurts the enemy, and ends the flash of most hits at once: with one for each, he would be white more often than not.
void DamageLineToNearbyEnemy::HurtEnemy() {
    DamageInfo hit = damageInfo;
    hit.type = DamageType::Electric;
    struckEnemy.assign(1, enemy); // a member only to use its memory again
    GameplayTools::DamageEnemies(sourcePlayer, hit, Object(), GunInHand(*sourcePlayer), struckEnemy, {}, damage);
    const bool mayFlash = strikes % kStrikesPerFlash == 0;
    ++strikes;
    if (!mayFlash && enemy) enemy->EndFlash();
}

// Lightning takes the colour of the hero's element, from a potion rather than from his bullets. Without an element it
// is as blue as ice, and its sparks keep their own colour.
void DamageLineToNearbyEnemy::ColorSprites(Ref<PlatformerCharacter2D> sourcePlayer, const Ref<Firearm>& gun,
                                           const std::vector<Ref<SpriteRenderer>>& colorableSprites,
                                           const std::vector<Ref<ParticleSystem>>& particles) {
    const bool keepsOwnColor = gun && gun->gunLightColorPolicy == Firearm::GunLightColorPolicy::CustomWithoutElementals;
    if (keepsOwnColor) return;
    const Ref<PlatformerCharacter2D> hero = OrFirstHero(sourcePlayer);
    ElementColor element = ShownElement(*hero->inventory, kElementPotions);
    if (element == kNoElement) element = ShownElement(*hero->inventory, kElementBullets);
    const bool hasElement = element != kNoElement;
    const Color color = hero->playerWeaponController->ammoModifierColors.at(hasElement ? element : kIce);
    for (const Ref<SpriteRenderer>& sprite : colorableSprites) sprite->color = color;
    if (!hasElement) return;
    for (const Ref<ParticleSystem>& sparks : particles) sparks->startColor = color;
}

void LineToWall::RotateAndScaleToPoint() {
    GameplayTools::RotateAndScaleToTarget(Object(), targetPoint, range, {"CollisionOneWay"});
}

// Ends when what it belongs to has moved on.
void LineToWall::Update() {
    const bool isWithinReach = Vec2(targetPoint - Position()).Length() <= range;
    if (isWithinReach) {
        RotateAndScaleToPoint();
        return;
    }
    if (const auto lightning = GetComponentInParent<DamageNearbyEnemies>()) std::erase(lightning->linesToWalls, this);
    ReturnToPool();
}
COMPONENT(LightningLine)
COMPONENT(DamageLineToNearbyEnemy)
COMPONENT(LineToWall)
