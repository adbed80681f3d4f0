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
constexpr int kStrikesPerFlash = 5;      // with a flash for each, its enemy would be white more often than not
}

void LightningLine::Created() {
    for (const Ref<SpriteRenderer>& sprite : colorableSprites) ownColors_.push_back(sprite->color);
    for (const Ref<ParticleSystem>& sparks : particles) ownColors_.push_back(sparks->startColor);
}

void LightningLine::Enabled() {
    auto own = ownColors_.begin();
    for (const Ref<SpriteRenderer>& sprite : colorableSprites) sprite->color = *own++;
    for (const Ref<ParticleSystem>& sparks : particles) sparks->startColor = *own++;
    if (graphics) graphics->SetActive(true);
}

void LightningLine::ReturnToPool() {
    Object().SetActive(false);
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!pool) return;
    if (const auto& home = pool->defaultPoolGroup[pool->GetObjectsListIdx(Object())])
        Object().SetParent(home->container, false);
}

void DamageLineToNearbyEnemy::Created() {
    LightningLine::Created();
    firstWait = damageTime;
}

void DamageLineToNearbyEnemy::Enabled() {
    LightningLine::Enabled();
    damageTime = firstWait;
    alreadyDamaged = false;
    strikes = 0;
}

bool DamageLineToNearbyEnemy::Reaches(Vec2 from, const DamageableObjectEnemy& target, float range) {
    return !target.isDead && target.Object().IsActive() && target.thisCollider &&
           (target.thisCollider->Center() - from).Length() <= range;
}

void DamageLineToNearbyEnemy::RotateAndScaleToEnemy() {
    if (!enemy->thisCollider) return;
    GameplayTools::RotateAndScaleToTarget(Object(), enemy->thisCollider->Center(), range,
                                          CommonTools::EnemyAndBarrelLayerMask(), enemy->Object());
}

void DamageLineToNearbyEnemy::Update() {
    if (!enemy || !Reaches(Position(), *enemy, range)) {
        if (const auto emitter = GetComponentInParent<DamageNearbyEnemies>())
            std::erase(emitter->damageLineToNearbyEnemies, this);
        return ReturnToPool();
    }
    RotateAndScaleToEnemy();
    damageTime -= Time::Delta();
    if (damageTime < 0 && !alreadyDamaged) Strike();
}

void DamageLineToNearbyEnemy::Strike() {
    damageTime += kBetweenStrikes;
    alreadyDamaged = damageOnce;
    const Vec2 middle = enemy->thisCollider->Center();
    if (const auto emitter = GetComponentInParent<DamageNearbyEnemies>()) emitter->PassOn(*enemy);
    damageInfo.type = DamageType::Electric;
    DamageInfo hit = damageInfo;
    struckEnemy.assign(1, enemy);
    GameplayTools::DamageEnemies(sourcePlayer, hit, Object(), GunInHand(*sourcePlayer), struckEnemy, {}, damage);
    if (strikes++ % kStrikesPerFlash != 0 && enemy) enemy->FlashChangeShaderAndColorSprite({}, {}, 0);
    if (damageOnce) Effects::Show(additionalStartParticles, middle);
}

// Without an element lightning is as blue as ice, and its sparks keep their own colour.
void DamageLineToNearbyEnemy::ColorSprites(Ref<PlatformerCharacter2D> hero, const Ref<Firearm>& gun,
                                           const std::vector<Ref<SpriteRenderer>>& colorableSprites,
                                           const std::vector<Ref<ParticleSystem>>& particles) {
    if (gun && gun->gunLightColorPolicy == Firearm::GunLightColorPolicy::CustomWithoutElementals) return;
    hero = OrFirstHero(hero);
    ElementColor element = ShownElement(*hero->inventory, kElementPotions);
    if (element == kNoElement) element = ShownElement(*hero->inventory, kElementBullets);
    const Color color = hero->playerWeaponController->ammoModifierColors.at(element == kNoElement ? kIce : element);
    for (const Ref<SpriteRenderer>& sprite : colorableSprites) sprite->color = color;
    if (element == kNoElement) return;
    for (const Ref<ParticleSystem>& sparks : particles) sparks->startColor = color;
}

void LineToWall::RotateAndScaleToPoint() {
    GameplayTools::RotateAndScaleToTarget(Object(), targetPoint, range, {"CollisionOneWay"});
}

void LineToWall::Update() {
    if (Vec2(targetPoint - Position()).Length() <= range) return RotateAndScaleToPoint();
    if (const auto emitter = GetComponentInParent<DamageNearbyEnemies>()) std::erase(emitter->linesToWalls, this);
    ReturnToPool();
}
COMPONENT(LightningLine)
COMPONENT(DamageLineToNearbyEnemy)
COMPONENT(LineToWall)
