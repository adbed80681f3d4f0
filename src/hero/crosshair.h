#pragma once
#include "engine/objects/component.h"

#include <optional>

class Animator;
class ArmRotation;
class DamageableObjectEnemy;
class Image;
class Light2D;
class PlatformerCharacter2D;
class TouchRegion;
struct Level;
struct RayHit;

// One hero's crosshair. With a mouse it lies under the cursor. With a stick it follows the aim, which bends toward
// enemies and can fire automatically. The hero's arm, head and facing follow it, and so does the camera.
class Crosshair : public Component {
public:
    CLASS_ENUM(CrosshairType, Crosshair_01, Crosshair_02, Crosshair_03)

    Ref<SceneObject> partA, partB, partC, partD; // move apart to show the spread
    Ref<SceneObject> crosshairBase, reloadGraphic;
    Ref<Image> ammoBar;
    Ref<PlatformerCharacter2D> player; // the owner
    Ref<TouchRegion> rightTouchRegion;
    bool isRightTouchRegionPressed = false;
    Vec2 lastPadInput{1, 0}; // the current aim, which turns toward `padInput`
    Vec2 padInput;           // the wanted aim
    Vec2 rawAimInput;        // the stick's raw position
    Color crosshairColor;
    float recoilAlpha = 0.5f;
    Color ammoBarColor{1, 0.92f, 0.016f, 1};
    CrosshairType crosshairType = CrosshairType::Crosshair_01;
    Ref<Animator> warningAnimator; // warns of a nearly empty clip
    Ref<SceneObject> firePoint;
    bool autoFireFire = false;  // shoot in this frame
    float autoFireCooldown = 0; // seconds in which a worse aim is good enough to fire on
    Ref<ArmRotation> armRotation;
    Ref<DamageableObjectEnemy> previouslyTargetedEnemy; // the locked target
    Ref<DamageableObjectEnemy> previouslyFiredUponEnemy;
    Vec2 previouslyTargetedEnemyPosition;
    float previouslyTargetedEnemyTimer = 0; // seconds since the lock was last seen
    Vec2 prevLastPadInput;                  // the current aim as it was a frame ago
    float timePreviousEnemyDead = 999;      // seconds since the dead target's place was last seen
    float touchscreenKeepFiringTime = 0;
    Ref<SceneObject> coopGlow;
    std::vector<Ref<SceneObject>> comboShieldDots;
    FIELDS(crosshairBase, reloadGraphic, ammoBar, crosshairColor, recoilAlpha, ammoBarColor, crosshairType,
           warningAnimator, coopGlow, comboShieldDots)

    bool UsesPad() const;   // also true for touch, whose sticks aim as a pad's do
    bool UsesTouch() const; // which has no trigger: a thumb on the right stick shoots
    Vec2 LastPadInput() const { return lastPadInput; }
    void FindFirePoint();
    void UpdatePosition(Vec2 direction);
    static bool CanShootHitObject(const RayHit& objectHit, bool isBossLevel);
    static Vec3 GetWorldPositionOnPlane(Vec3 screenPosition, float z);
    void OnValidate2(); // shows the chosen type and colours
    void setSpread(float spread);
    // These show the clip and the reload to a player who aims with the mouse.
    void UpdateAmmoBar(int ammo, int ammoMax, bool isReloading);
    void updateReloading(float progress);
    void reloadingGraphic(bool active);
    void RightTouchRegionPressed() { isRightTouchRegionPressed = true; }
    void RightTouchRegionReleased() { isRightTouchRegionPressed = false; }
    OPERATIONS(RightTouchRegionPressed, RightTouchRegionReleased)

    void Created() override;
    void Start() override;
    void Update() override;
    void LateUpdate() override;

private:
    struct Candidate;
    struct Search; // for a target

    // The steps of a frame.
    void ShowCoopGlow();
    void UpdateInPlay();
    void UpdateAim();
    void FollowAim();
    void ApplyDeveloperModes();
    void ShowPartsForDevice();
    void ShowParts();
    void FollowPointer();
    void ShowComboShields();
    void AimAndFireByStick();
    void ReadStick();
    bool IsStickHeld() const;
    void MirrorAimWithHero();
    void UpdateLockTimes();
    void AimWithHelp();
    void FollowWantedAim(Vec2 wantedAim);
    void DecideToFire();
    bool FiresByThumb() const;
    bool HasAimSettled() const;
    void AllowFiringOn();
    bool MayKeepFiring() const;
    void TurnAim();
    bool MustJumpToWantedAim(Vec2 turned) const;
    void RestAim();
    void LevelAimWithRun();

    // The steps of AimWithHelp.
    enum class Outcome { Blocked, Harmless, Hurts }; // of a shot
    Vec2 PointedDirection() const;
    std::optional<Candidate> FindTarget(Vec2 pointed);
    Search BeginSearch(const Level& room, Vec2 wanted);
    Vec2 FindShoulder();
    static bool PointsAtSomebodyNear(const Search& search);
    void ConsiderEnemies(Search& search, const Level& room);
    void Consider(Search& search, Candidate target);
    void NoteCover(Candidate& target);
    bool HasJustLost(const Ref<DamageableObjectEnemy>& enemy) const;
    Candidate DescribeEnemy(const Ref<DamageableObjectEnemy>& enemy) const;
    Candidate DescribeLostTarget() const;
    bool IsMeant(const Search& search, const Candidate& target) const;
    Outcome OutcomeOfShot(const Search& search, const Candidate& target) const;
    bool MayBeAimedAt(const Candidate& target, Outcome outcome) const;
    Vec2 AimAt(const Candidate& target) const;
    void NoteTarget(const Candidate& target);
    void NoteWhereShotMeets(const Candidate& target);
    void LockOnTo(const Candidate& target);

    void FindParts();
    void ShowChosenType() const;
    void PlaceInCorners(float distance) const;
    void PlaceAtSides(float distance) const;
    void ShowColored(std::string_view partName, bool isShown, Color color) const;
    float LightAlpha() const;
    bool IsNearWantedAim(Vec2 aim) const;
    float AimTolerance() const;
    bool IsLockFresh() const;
    bool FollowsLock() const;
    bool IsForMouse() const;

    Ref<SceneObject> ammoDisplay_; // how full the clip is
    Ref<Light2D> light_;
    bool isReloading_ = false, isUnderPointer_ = false;
    bool isLockBreakable_ = false; // cached, because the target may be destroyed by then
    Vec2 stickOnLock_;             // how the stick stood when it last pointed at the locked target
};
