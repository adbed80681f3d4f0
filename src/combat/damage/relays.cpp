// Small components beside the damage model that only content names.
#include "combat/damageable_object_enemy.h"
#include "enemies/enemy_time.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "hero/platformer_character_2d.h"

// A spray of fire or acid, which touches by a ParticleTouch. However dense it is, it hurts only now and then.
class DealDamageOnParticleCollision : public Component {
public:
    int attackDamage = 10;
    float timeBetweenDamage = 0.6f; // seconds, fewer the more dangerous the run is
    DamageInfo damageInfo;
    bool hitPlayer = false; // by the last touch
    FIELDS(attackDamage, timeBetweenDamage, damageInfo, hitPlayer)

    void Update() override { actualTimeBetweenDamage -= EnemyDelta(); }

    // Hurts a hero, and pushes him away as fast as the spray flies.
    void ParticlesTouched(const Ref<Collider>& other) override {
        const bool mayHurtAgain = actualTimeBetweenDamage < 0;
        hitPlayer = mayHurtAgain && other->Object().tag == "Player";
        if (!hitPlayer) return;
        actualTimeBetweenDamage = timeBetweenDamage;
        const Ref<PlatformerCharacter2D> hero = other->GetComponentInParent<PlatformerCharacter2D>();
        const Ref<ParticleSystem> spray = GetComponent<ParticleSystem>();
        const Vec2 away = Vec2(hero->playerCenter->Position() - Position()).Unit();
        const float speed = spray ? spray->speedLimit : 0;
        hero->DamagePlayer(attackDamage, away * speed, damageInfo);
    }

private:
    float actualTimeBetweenDamage = 0;
};
COMPONENT(DealDamageOnParticleCollision)

// Nothing from here down flashes when its enemy is hit: a shield, a shadow, a flame.
class NoHitAllSpritesInHierarchy : public Component {
public:
    Ref<DamageableObjectEnemy> damagableObject; // the nearest above, unless another is named
    FIELDS(damagableObject)

    void Created() override {
        if (!damagableObject) damagableObject = GetComponentInParent<DamageableObjectEnemy>(kInactiveToo);
        std::vector<Ref<SpriteRenderer>>& unflashing = damagableObject->spriteRendererNoHitList;
        std::ranges::copy(GetComponentsInChildren<SpriteRenderer>(), std::back_inserter(unflashing));
    }
};
COMPONENT(NoHitAllSpritesInHierarchy)

// Says what kind of enemy stands here, for whoever builds rooms.
class DamageableObjectProxy : public Component {
public:
    DamageSource damageSource = DamageSource::NotSet;
    int threalLevel = 0;
    bool isInvisibleEnemy = false;
    FIELDS(damageSource, threalLevel, isInvisibleEnemy)
};
COMPONENT(DamageableObjectProxy)
