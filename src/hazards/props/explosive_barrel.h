#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

class ActionPopUp;
class Body;
class CheckPlayerTrigger;
class DamageableObjectEnemy;
class ParticleSystem;
class PlatformerCharacter2D;

// Lets a hero aim and kick its object: a barrel, or with an upgrade an enemy in ice. Once kicked or half destroyed it
// is live, and blows up on an enemy or at the end of its fuse.
class ExplosiveBarrel : public Component, public IOnKill {
public:
    float pushForceModifier = 100;                     // the impulse of a hit
    bool canBurn = false;                              // it has a fuse
    float timeToBlow = 0;                              // seconds left of that
    Ref<DamageableObjectEnemy> barrelDamageableObject; // without one, the nearest above
    float healthPercentThreshold = 50;                 // it catches fire here
    Ref<ParticleSystem> particles;                     // its fire or trail
    Ref<CheckPlayerTrigger> checkPlayerTriggerInKickRegion;
    Ref<SceneObject> directionArrow, barrelContour;
    Ref<Body> rigidbody2D; // without one, that of the damage model
    bool blowOnWallCollision = false;
    FIELDS(pushForceModifier, canBurn, timeToBlow, barrelDamageableObject, healthPercentThreshold, particles,
           checkPlayerTriggerInKickRegion, directionArrow, barrelContour, rigidbody2D, blowOnWallCollision)
    NEEDS("templates: EnemyThrow_IceTrail")

    bool isBurning = false, isPlayerGoingToKick = false;
    Ref<ActionPopUp> actionPopUp; // only during a player's first five throws

    // Returns the velocity after a kick. One that is aimed at the ground leaves sideways.
    static Vec2 KickVelocity(Vec2 velocityDirection);
    bool CanBeThrown() const;
    void KickBarrel(Vec2 velocityDirection, const Ref<PlatformerCharacter2D>& kickerPlatformerCharacter2D);

    void Start() override;
    void Update() override;
    void Disabled() override;
    void Collided(const Collision& collision) override;
    void OnKill() override;

private:
    bool IsBarrel() const { return canBurn; } // else an enemy in ice, who has no fuse
    void FindWhatIsKicked();
    bool MustTeachKick() const;
    bool IsHeroNear() const;
    bool MayBeKickedAtAll() const;
    void BurnFuse();
    void OfferKick();
    void LetHeroKick(const Ref<PlatformerCharacter2D>& nearest);
    void OfferTouchButton(bool isOffered);
    bool IsSetOffBy(const Ref<Collider>& thing) const;
    bool TouchesEnemy() const;
    void BlowUp() const;

    void StartAiming(const Ref<PlatformerCharacter2D>& hero);
    void Aim();
    void ShowAim(Vec2 aim);

    void FlyOff(Vec2 velocity);
    void BecomeLive();
    void ShowTrail();
    void StopAiming();
    void ShowPrompt(bool isShown, const Ref<PlatformerCharacter2D>& hero) const;

    Ref<PlatformerCharacter2D> kicker_; // while one aims
    bool offersUseButton_ = false, hasExtendedFrost_ = false;
};
