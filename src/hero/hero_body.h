#pragma once
#include "core/synced_object.h"
#include "engine/physics/physics.h"
#include "presentation/devices/vibrations_manager.h"

class Animator;
class Body;
class CameraShake;
class ComboSystem;
class Crosshair;
class GuiCamera;
class Inventory;
class ParticleSystem;
class Platformer2DUserControl;
class PlatformerCharacter2D;
class PlayerWeaponController;
class TimeManager;
struct AnimatorName;

// What all parts of a hero share: who plays it, what it consists of, and where to find the rest.
class HeroBody : public SyncedObject, public VibrationsManager::IPlayerProvider {
public:
    int playerIndex = 0; // 0 or 1
    bool isLocalPlayer = true;
    Ref<InputPlayer> controller;
    bool usesPad = true; // true for a pad or touch controls, which aim with a stick

    bool isDead = false, isInControl = true;
    float bulletTimeModifier = 1; // how much faster it moves than the world
    bool hasBeenInitialized = false;

    Ref<Body> thisRigidbody;
    Ref<BoxCollider> thisCollider, playerTrigger;
    Ref<SceneObject> playerCenter, playerTop, playerBottom;
    Ref<SceneObject> genderRootTransform;                                               // the visible figure
    Ref<Animator> anim, upperBodyAnimator, headAnimator, doubleWeaponRightHandAnimator; // the last may be missing

    Ref<Platformer2DUserControl> userControl;
    Ref<PlayerWeaponController> playerWeaponController;
    Ref<Inventory> inventory;
    Ref<ComboSystem> comboSystem;
    Ref<Crosshair> crosshair;
    Ref<TimeManager> timeManager;
    Ref<CameraShake> cameraShake;
    Ref<GuiCamera> guiCamera;
    Ref<VibrationsManager> vibrationsManager;
    FIELDS(playerIndex, inventory, crosshair, playerCenter)
    NEEDS("children: Player_CenterPoint Player_TopPoint Player_BottomPoint")

    Ref<InputPlayer> GetInputPlayer() const override { return controller; }
    bool UsesPad() const override { return usesPad; }

    // These are for the player of a local hero; with another one nothing happens.
    void Vibrate(float intensity, float duration = 0, float delay = 0) const;
    void Shake(float intensity, float decayTime) const;

protected:
    Ref<SceneObject> animParent; // the pivot for turning and scaling the figure
    Ref<SceneObject> figureFeet; // below it: where the figure stands
    Vec3 centerPointPosition;    // of playerCenter, while the hero doesn't crouch

    // A component on a named object below `top`; empty when either is missing.
    template <class T> static Ref<T> FindOn(const SceneObject& top, std::string_view name) {
        const Ref<SceneObject> part = top.FindChild(name);
        return part ? part->GetComponent<T>() : nullptr;
    }

    virtual PlatformerCharacter2D& Hero() = 0; // for calls that want all of it

    void SetOnFigure(AnimatorName flag, bool value);    // body, upper body and second hand
    void SetOnUpperBody(AnimatorName flag, bool value); // upper body and second hand
    Ref<SceneObject> ShowEffect(const Ref<ParticleSystem>& effect, Vec3 place, int& poolIdx) const;
};
