#pragma once
#include "engine/objects/component.h"
#include "presentation/camera/camera_frame.h"

class BoxCollider;
class Camera;
class PlatformerCharacter2D;
class PlayerWeaponController;

// Moves the main camera. It follows one hero or the middle between two, looks ahead along the aim, and stays inside the
// room's borders. It also moves the light camera. There is one for the whole game; it is idle outside rooms.
class CameraController : public Component {
public:
    Ref<SceneObject> Target;  // what is followed in this frame
    Vec2 Margin, Smoothing;   // units it may be off before the camera follows, and how fast it then does
    Ref<BoxCollider> Bounds;  // of an area with borders of its own
    Vec3 _min, _max;          // the borders now
    bool isFollowing = false; // on from the first room
    bool isZooming = false;   // the field of view is on its way to targetFov
    float newFov = 0, targetFov = 0;
    Ref<Camera> cameraComponent;
    Ref<PlatformerCharacter2D> player; // the hero that is followed
    float distanceToCameraPoint = 0;   // from the hero, in units
    bool isStatic = false;             // held at staticPosition
    Vec3 staticPosition;
    Ref<SceneObject> cameraVinete; // darkens the corners
    Vec3 initialVineteLocalScale;
    Ref<PlayerWeaponController> playerWeaponController;
    bool goToTargetPosition = false; // jumps to the target in the next frame
    float timeNotMoving = 0;         // seconds in which neither hero nor mouse moved
    Ref<SceneObject> distortedObjectsCanvas;
    Ref<Camera> distortionObjectsCamera;          // without it nothing is distorted
    static constexpr int baseCameraDistance = 15; // in rooms; fights are seen from farther away
    float targetCameraDistance = baseCameraDistance, currentCameraDistance = baseCameraDistance,
          initialCameraDistance = baseCameraDistance;
    float cameraDistanceLerpTimer = 0, cameraDistanceTargetLerpTime = 1; // seconds; negative while it waits
    Ref<SceneObject> otherTarget;                                        // shown in place of the heroes
    Ref<Camera> lightRenderCamera;
    float lerpBoost = 1;
    Vec2 previousMousePosition;
    float xOffset = 0;
    Vec2 followCrosshairOffset;
    FIELDS(Margin, Smoothing, Bounds, isStatic, staticPosition, cameraVinete, distortedObjectsCanvas,
           distortionObjectsCamera, otherTarget, lightRenderCamera, xOffset)

    // Changes how much is seen: a distance of 15 shows one room cell. The change starts after `delay` and takes
    // `lerpTime` seconds.
    void SetCameraDistance(float newCameraDistance, float delay, float lerpTime);
    float GetTargetCameraDistance() const { return targetCameraDistance; }
    void LevelStart();
    void CalculateBounds();   // from the room's "CameraBorders"
    void recalculateBounds(); // from Bounds
    static Vec3 GetWorldPositionOnPlane(Vec3 screenPosition, float z);
    void Zooming();
    void LightTerrain() const; // applies the lighting setting to a new room's terrain
    void GoToTargetPosition() { goToTargetPosition = true; }

    void Created() override;
    void Start() override;
    void Update() override;
    void Destroyed() override;

private:
    // The steps of a frame.
    void UpdateLook();
    void UpdateLights();
    void FitLightTextureToScreen();
    void FitVignette() const;
    void UpdateDistortion();
    void ChooseTarget();
    Ref<PlatformerCharacter2D> ChooseHero() const;
    Ref<PlatformerCharacter2D> ChooseOfTwo() const;
    void MoveWatchedPlace();
    void MovePicture();
    void UpdateIdleTime();
    camera_frame::Step StepToOtherTarget() const;
    camera_frame::Step StepWithHeroes() const;
    void ChangeHowMuchIsSeen();
    void UpdateDistance();

    static bool AreTwoPlayingHere(); // on this device, both alive
    bool IsShared() const;
    float WeightOfFriend() const;
    bool IsMiddleWatched() const;
    Ref<PlatformerCharacter2D> WhoRunsAway(Vec2 middleBefore) const;
    void MoveOnLineBetweenHeroes();
    Vec2 PlaceBetweenHeroes(float onLine) const;
    float Haste() const; // how many times faster than usual the picture goes from one hero to the other

    void MoveLookAhead();
    float SecondsOfLookAhead() const;
    static Vec2 LookAheadOfTwo();
    Vec2 LookAheadOfOne() const;
    bool IsPlayedWithKeysAlone() const;
    Vec2 GoalWithHeroes() const;
    Vec2 StepToward(Vec2 goal) const;
    Vec2 Follow(Vec2 place, Vec2 goal) const;
    float FollowRate() const;
    Vec2 PullToStaticPosition(Vec2 place) const;
    Vec2 PlaceToSeeBoth(Vec2 wanted) const;
    Vec2 GlideSideways(Vec2 place) const;
    Vec2 KeepInside(Vec2 place) const;
    void FollowInside(const BoxCollider& borders);
    void ColorVignette() const;

    float Widening() const;
    float WantedFov() const;               // degrees
    float FovOfDistance() const;           // degrees, at the present distance
    float FovForTwo() const;               // degrees: then both heroes are in the picture
    float ViewComparedTo(float fov) const; // how many times more is seen now

    Vec2 watchedPlace_;       // what the picture follows: a hero's place, or one between two
    float watchedOnLine_ = 0; // where that is on the line from the first hero, at 0, to the second, at 1
};
