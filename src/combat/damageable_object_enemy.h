#pragma once
#include "combat/damageable_object_base.h"

class DamageNearbyEnemies;
class FlyingObject;
class Light2D;

// The damage model of enemies and bosses. It adds knockback and the rewards for a kill.
class DamageableObjectEnemy : public DamageableObjectBase, public IOnChangeIsFrozen {
public:
    CLASS_ENUM(Tier, Tier1, Tier2, Tier3, DevTier1, DevTier2, DevTier3, Disabled)
    static constexpr int kKeepLayers = -2, kOwnLayer = -1;

    // Combat.
    Ref<Collider> thisCollider;
    float massKnockbackModifier = 1;                    // divides a walker's knockback and multiplies a flyer's
    bool canPlayerBounce = true, canPlayerStomp = true; // a stomp bounces the hero up; a stomp kills this enemy
    bool shieldedSkeleton = false;                      // a shield weakens the next hit
    bool killedWithSuperPower = false;

    // Appearance.
    std::string enemyName;                    // on a boss's banner
    bool hasAnimatorBounceStompState = false; // the animator has a state for being bounced on
    Ref<Animator> shieldAnimator;
    Color bloodColor;
    Ref<SceneObject> OnomaGenerator, OnomaTransform;  // the template of its death's sound word, and its place
    Ref<SceneObject> alternativeEliteEnemyBackground; // a template that replaces the default elite background
    Ref<SceneObject> eliteEnemyBackground, ninjaContractMarker;
    Ref<Light2D> gunGlow;          // the light of a melee hit
    int overrideLayer = kOwnLayer; // of its figure

    // Read by the code that fills rooms with enemies.
    Tier tier = Tier::Tier1;
    int threatLevel = 1; // how much of the room's threat budget it uses
    int randomizationBonusChance = 0;
    bool disableW03Teleport = false, isMovingTank = false, isPlatfromEnemy = false;
    std::vector<Vec3> movingEnemyPathPositions;

    FIELDS(OnomaGenerator, OnomaTransform, massKnockbackModifier, canPlayerBounce, canPlayerStomp,
           hasAnimatorBounceStompState, shieldAnimator, tier, enemyName, thisCollider, randomizationBonusChance,
           killedWithSuperPower, bloodColor, overrideLayer, threatLevel, disableW03Teleport,
           alternativeEliteEnemyBackground, movingEnemyPathPositions, isMovingTank, isPlatfromEnemy)

    // Ignores hits before the enemy's first frame, and hits of less than 1 damage.
    void Hit(int damage, Vec3 velocity, DamageInfo attackerDamageInfo, Vec3 lasthitposition,
             const Ref<PlatformerCharacter2D>& damageSourcePlatformerCharacter2D, float pushForceModifier) override;
    void Kill(Vec3 velocity, const Ref<PlatformerCharacter2D>& killerPlatformerCharacter2D) override;
    void OnChangeIsFrozen(bool frozen) override;

    void MakeEliteEnemy();
    // Makes `lightning` start from this enemy. In a chain each enemy already hit makes a further jump less likely.
    void SetDamageNearbyEnemies(DamageNearbyEnemies& lightning, const Ref<PlatformerCharacter2D>& player,
                                DamageInfo hit);
    Vec3 BodyCenter() const; // of its collider

    void Start() override; // also registers the enemy with its room
    void Update() override;

private:
    void CountAsMet() override;
    void PrepareBossBar() const;
    void WriteNameOnBar() const;
    void RecordHowItMoves();
    void ReplaceSpritesDefault();

    // The steps of a hit, in damage/knockback.cpp.
    void MeasureBody();
    void PushFlyer(FlyingObject& flyer, int damage, Vec2 velocity, const DamageInfo& info);
    Routine EnableFlyingObject(Ref<FlyingObject> flyingObject);
    void PushWalker(Vec2 velocity, float force);
    float PushBeforeWall(Vec2 ahead, float fullPush) const;
    bool HasGroundAfterPush(Vec2 ahead, float distance) const;

    float onHitWallCheckDistance = 0, onHitGroundCheckDistance = 0; // from its origin to its side and its top
    int lightingValueSet = 0;
};
