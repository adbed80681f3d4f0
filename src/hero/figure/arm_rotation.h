#pragma once
#include "engine/objects/component.h"

class AnimatedRotation;
class Crosshair;
class PlatformerCharacter2D;
class PlayerWeaponController;

// Points a hero's arm along the aim; its object is the shoulder. Online, a local hero's aim is written to its input
// record, and a remote hero's is read from it.
class ArmRotation : public Component {
public:
    Ref<PlatformerCharacter2D> character;
    Ref<Crosshair> crosshair;
    Ref<PlayerWeaponController> playerWeaponController;
    Ref<AnimatedRotation> animatedRotation;
    Ref<SceneObject> firePoint;
    Ref<SceneObject> upperBody;
    float previousUpperBodyRotation = 0; // degrees
    static inline bool disableAnimatedRotationWhenIdle = true;
    FIELDS(animatedRotation, firePoint)

    void GetCharacter();
    void GetFirePoint();

    void Created() override;
    void Start() override { GetFirePoint(); }
    void LateUpdate() override;

    // `facing` is -1 or 1.
    static Vec2 AimAt(Vec2 target, Vec2 shoulder, Vec2 muzzle, Vec2 middle, float facing);

private:
    bool CanAim() const;
    void FollowPlayer();
    void FollowFriend();
    Vec2 FindAim() const;
    bool IsThrowWaiting() const;
    void TurnHeroToward(Vec2 aim);
    void Point(Vec2 aim);
    void SetAngle(Vec2 aim);
    float AngleOnFigure(float angleInRoom) const;
    void ShowArm();
    void FitHandsToGun();
    bool IsArmRaised() const;
    void LowerArm();
};
