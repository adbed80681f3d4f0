#pragma once
#include "engine/objects/component.h"

class Animator;
class ArmRotation;
class DamageableObjectEnemy;
class Image;
class Light2D;
class PlatformerCharacter2D;
class TouchRegion;
struct RayHit;

// Where one hero aims. With a mouse it lies under the cursor; with a stick it is placed along the aim, which then bends
// toward enemies and fires by itself. The hero's arm, head and facing follow it, and so does the camera.
class Crosshair : public Component {
public:
    CLASS_ENUM(CrosshairType, Crosshair_01, Crosshair_02, Crosshair_03)

    Ref<SceneObject> partA, partB, partC, partD; // show how far shots go astray
    Ref<SceneObject> crosshairBase, reloadGraphic;
    Ref<Image> ammoBar;
    Ref<PlatformerCharacter2D> player; // whose it is
    Ref<TouchRegion> rightTouchRegion;
    bool isRightTouchRegionPressed = false;
    Vec2 lastPadInput{1, 0}; // the aim of a stick, which follows
    Vec2 padInput;           // the one that is wanted
    Vec2 rawAimInput;        // the stick as it stands
    Color crosshairColor;
    float recoilAlpha = 0.5f;
    Color ammoBarColor{1, 0.92f, 0.016f, 1};
    CrosshairType crosshairType = CrosshairType::Crosshair_01;
    Ref<Animator> warningAnimator; // little is left in the clip
    Ref<SceneObject> firePoint;
    bool autoFireFire = false;  // shoot in this frame
    float autoFireCooldown = 0; // seconds in which a request is easily repeated
    Ref<ArmRotation> armRotation;
    Ref<DamageableObjectEnemy> previouslyTargetedEnemy; // the lock
    Ref<DamageableObjectEnemy> previouslyFiredUponEnemy;
    Vec2 previouslyTargetedEnemyPosition;
    float previouslyTargetedEnemyTimer = 0; // seconds since the lock was last seen
    Vec2 prevLastPadInput;
    float timePreviousEnemyDead = 999; // seconds since its place was last seen
    float touchscreenKeepFiringTime = 0;
    Ref<SceneObject> coopGlow;
    std::vector<Ref<SceneObject>> comboShieldDots;
    FIELDS(crosshairBase, reloadGraphic, ammoBar, crosshairColor, recoilAlpha, ammoBarColor, crosshairType,
           warningAnimator, coopGlow, comboShieldDots)

    bool UsesPad() const;
    Vec2 LastPadInput() const { return lastPadInput; }
    void FindFirePoint();
    void UpdatePosition(Vec2 direction);
    static bool CanShootHitObject(const RayHit& objectHit, bool isBossLevel);
    static Vec3 GetWorldPositionOnPlane(Vec3 screenPosition, float z);
    void OnValidate2(); // shows the type and colours that were set
    void setSpread(float spread);
    // About the gun in hand, for who aims with the mouse.
    void UpdateAmmoBar(int ammo, int ammoMax, bool isReloading);
    void updateReloading(float progress);
    void reloadingGraphic(bool active);
    void RightTouchRegionPressed() { isRightTouchRegionPressed = true; }
    void RightTouchRegionReleased() { isRightTouchRegionPressed = false; }
    OPERATIONS(RightTouchRegionPressed, RightTouchRegionReleased)

    void Created() override;
    void Start() override;
    void Update() override;

private:
    struct Search; // for an enemy

    // The steps of a frame.
    void ShowCoopGlow();
    void ShowParts();
    void ReadStick();
    void UpdateAim();
    void BendToEnemies(bool isStickIdle);
    void AimAhead();
    void Consider(Search& search, const Ref<DamageableObjectEnemy>& enemy);
    void RequestFire(bool isIdleAssist);
    void TurnAim(bool isStickActive, bool isIdleAssist);
    void TurnWithRun();

    void FindParts();
    bool IsLockFresh() const;
    bool IsForMouse() const;

    std::vector<Ref<SceneObject>> mouseParts_; // shown only for who aims with the mouse
    Ref<Light2D> light_;
    bool isReloading_ = false;
    bool isLockBreakable_ = false; // it may be gone when that is asked
};
