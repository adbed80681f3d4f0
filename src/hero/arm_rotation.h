#pragma once
#include "engine/objects/component.h"

class AnimatedRotation;
class Crosshair;
class PlatformerCharacter2D;
class PlayerWeaponController;

// Points a hero's arm where the hero aims; its object is the shoulder. For a friend's device the aim goes into the
// hero's input record, or comes from there.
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

    // Where the mouse makes it point. `facing` is -1 or 1. Near the hero's middle the aim goes from there, not from the
    // shoulder, and never backward.
    static Vec2 AimAt(Vec2 target, Vec2 shoulder, Vec2 muzzle, Vec2 middle, float facing);

private:
    Vec2 FindAim() const;
    void Point(Vec2 aim);
    void Relax();
};
