#pragma once
#include "combat/damageable_object_base.h"

class DamageNearbyEnemies;
class FlyingObject;
class Light2D;

// The damage model of enemies and bosses: they are pushed by hits, and killing them is worth something.
class DamageableObjectEnemy : public DamageableObjectBase, public IOnChangeIsFrozen {
public:
    CLASS_ENUM(Tier, Tier1, Tier2, Tier3, DevTier1, DevTier2, DevTier3, Disabled)
    static constexpr int kKeepLayers = -2, kOwnLayer = -1;

    // In a fight.
    Ref<Collider> thisCollider;
    float massKnockbackModifier = 1;                    // a walker is pushed less by so much, a flyer more
    bool canPlayerBounce = true, canPlayerStomp = true; // a stomp throws the hero up again; it kills
    bool shieldedSkeleton = false;                      // a shield weakens the next hit
    bool killedWithSuperPower = false;

    // Its looks.
    std::string enemyName;                    // on a boss's banner
    bool hasAnimatorBounceStompState = false; // it has an animation of its own for being bounced on
    Ref<Animator> shieldAnimator;
    Color bloodColor;
    Ref<SceneObject> OnomaGenerator, OnomaTransform;  // a template of sound words for its death, and where they appear
    Ref<SceneObject> alternativeEliteEnemyBackground; // a template, in place of the one that all elites have
    Ref<SceneObject> eliteEnemyBackground, ninjaContractMarker;
    Ref<Light2D> gunGlow;          // of a blade that strikes it
    int overrideLayer = kOwnLayer; // of its figure

    // For those who fill rooms.
    Tier tier = Tier::Tier1;
    int threatLevel = 1; // of its room's budget
    int randomizationBonusChance = 0;
    bool disableW03Teleport = false, isMovingTank = false, isPlatfromEnemy = false;
    std::vector<Vec3> movingEnemyPathPositions;

    FIELDS(OnomaGenerator, OnomaTransform, massKnockbackModifier, canPlayerBounce, canPlayerStomp,
           hasAnimatorBounceStompState, shieldAnimator, tier, enemyName, thisCollider, randomizationBonusChance,
           killedWithSuperPower, bloodColor, overrideLayer, threatLevel, disableW03Teleport,
           alternativeEliteEnemyBackground, movingEnemyPathPositions, isMovingTank, isPlatfromEnemy)

    // Before its first frame it takes no hit, and never one of less than 1.
    void Hit(int damage, Vec3 velocity, DamageInfo attackerDamageInfo, Vec3 lasthitposition,
             const Ref<PlatformerCharacter2D>& damageSourcePlatformerCharacter2D, float pushForceModifier) override;
    void Kill(Vec3 velocity, const Ref<PlatformerCharacter2D>& killerPlatformerCharacter2D) override;
    void OnChangeIsFrozen(bool frozen) override;

    void MakeEliteEnemy();
    // Lightning goes on from this enemy; the longer its chain is, the less likely.
    void SetDamageNearbyEnemies(DamageNearbyEnemies& explosion, const Ref<PlatformerCharacter2D>& player,
                                DamageInfo info);
    Vec3 BodyCenter() const; // of its collider

    void Start() override; // it is known to the room then
    void Update() override;

private:
    void IntroduceBoss() const;
    void NoteItsWay();
    void ReplaceSpritesDefault();

    // The steps of a hit, in damage/knockback.cpp.
    void MeasureBody();
    void PushFlyer(FlyingObject& flyer, int damage, Vec2 velocity, const DamageInfo& info);
    Routine EnableFlyingObject(Ref<FlyingObject> flyingObject);
    void PushWalker(Vec2 velocity, float force);

    float onHitWallCheckDistance = 0, onHitGroundCheckDistance = 0; // from its origin to its side and its top
    int lightingValueSet = 0;
};
