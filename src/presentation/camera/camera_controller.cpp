#include "presentation/camera/camera_controller.h"

#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "engine/render/camera.h"
#include "engine/render/terrain_renderer.h"
#include "engine/time.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "presentation/camera/camera_frame.h"
#include "presentation/camera/camera_shake.h"
#include "presentation/devices/controller_manager.h"
#include "world/props/lit_terrain.h"
#include "world/variants/choose_color.h"
#include "world/world.h"

namespace {
// The camera stands farther off and has a narrower field of view than camera_frame's numbers say. It shows 30 units
// from top to bottom: a room of one cell with its whole frame, and above it the paper on which the HUD lies.
constexpr float kFartherOff = 2.252f, kNarrower = 57.7f;
constexpr float kPictureScale = 0.781f; // lengths that were found for camera_frame's picture are this much shorter here

constexpr float kDarkRoom = 0.31f, kRoom = 0.47f; // grey of the light where no lamp is
constexpr float kAimedAhead = 0.6f, kFallAhead = 0.75f, kBothAhead = 3;
constexpr float kMouseLook = 0.3f;  // of the speed at which the picture looks ahead
constexpr float kFollowRate = 0.5f; // times `Smoothing`: how fast the picture follows
constexpr float kMiddle = 0.5f;     // of the line between the heroes: the first is at 0, the second at 1
constexpr float kZoomSpeed = 2;
constexpr float kVignetteFov = 60;  // degrees: what the vignette is drawn for
constexpr float kWidestForTwo = 76; // degrees: any wider, and they could no longer make out what hits them
constexpr float kBesideTwo = 6;     // units between either hero and the picture's edge
constexpr float kTurnTime = 2.4f;   // seconds in which the picture goes from one hero to the other
constexpr float kGlide = 1.3f; // half widths of the picture a second: faster sideways would be a jolt for one of two
constexpr float kHasteToSurvivor = 4; // times as fast: who is left alone outside the picture must soon see himself
constexpr float kLeap = 3;            // units in a frame: no two heroes run so far
constexpr float kLightSmaller = 8, kLightSmallerInRhythmGame = 2; // times smaller than the screen

// Returns where the hero is on the line between the two.
float PlaceOnLine(const PlatformerCharacter2D& hero) {
    return hero.playerIndex == 0 ? 0.f : 1.f;
}

// Returns how far the picture looks up or down because the hero rises or falls. Most falls end before it gets there, so
// what is seen depends more on its speed: `kLookSpeed` in camera_frame.cpp.
Vec2 AheadOfFall(const PlatformerCharacter2D& hero) {
    return {0, kFallAhead * kPictureScale * hero.thisRigidbody->velocity.y};
}

Vec2 FromFirstHeroToSecond() {
    const auto& heroes = SessionData::FindInstance()->players; // both, whoever plays
    return heroes.at(1)->Position() - heroes.at(0)->Position();
}

// Each room has such borders. Returns null where there is no room.
Ref<BoxCollider> BordersOfRoom() {
    const Ref<SceneObject> borders = FindObject("CameraBorders");
    return CurrentRoom() && borders ? borders->GetComponent<BoxCollider>() : nullptr;
}

// Returns how large the picture of the light is, compared to the window.
float ScaleOfLightTexture() {
    return GameOptions::renderingScaling / (IsRhythmGame() ? kLightSmallerInRhythmGame : kLightSmaller);
}

void CopyOnce(Asset<Material>& copy, const Asset<Material>& original) {
    if (!copy && original) copy = Material::Copy(*original);
}

// Pictures in the light use copies of their materials, which `ShowOnLitPictures` changes while the game runs.
void CopyLitMaterials(PrefabReference& materials) {
    CopyOnce(materials.SpritesDefaultWithLightingCopy, materials.SpritesDefaultWithLighting);
    CopyOnce(materials.SpritesDefaultWithLightingEnemiesCopy, materials.SpritesDefaultWithLightingEnemies);
    CopyOnce(materials.SpritesDefaultWithLightingPlayersCopy, materials.SpritesDefaultWithLightingPlayers);
}

// The materials of all pictures in the light read from this texture how bright it is around them.
void ShowOnLitPictures(const Ref<RenderTexture>& light) {
    const PrefabReference& materials = *PrefabReference::GetInstance();
    for (const Asset<Material>& lit :
         {materials.SpritesDefaultWithLightingCopy, materials.SpritesDefaultWithLightingEnemiesCopy,
          materials.SpritesDefaultWithLightingPlayersCopy})
        if (lit) lit->SetTexture("_LightTexture", light);
}
}

// There is one camera for all scenes.
void CameraController::Created() {
    KeepAcrossScenes(Object());
    cameraComponent = GetComponent<Camera>();
    if (const Ref<PrefabReference> materials = PrefabReference::GetInstance()) CopyLitMaterials(*materials);
}

// Follows the first hero in the first room.
void CameraController::Start() {
    player = SessionData::FindInstance()->player;
    playerWeaponController = player->playerWeaponController;
    Target = playerWeaponController->cameraPoint;
    distanceToCameraPoint = Vec2(Target->Position() - player->Position()).Length();
    if (cameraVinete) initialVineteLocalScale = cameraVinete->LocalScale();
    CalculateBounds(); // those of the first room, into which the picture jumps
}

void CameraController::Destroyed() {
    if (GameMaster::mainCamera == this) GameMaster::mainCamera = nullptr;
}

// Called when a room begins, and when the menu does. The menu has pictures of its own, so there this camera is off.
void CameraController::LevelStart() {
    Object().SetActive(World::IsInRoom());
    if (World::IsInRoom() && cameraVinete) ColorVignette();
}

// Each comic book darkens the picture's corners in its own colour.
void CameraController::ColorVignette() const {
    const int numberOfBook = World::FindInstance()->worldIndex + 1;
    cameraVinete->GetComponent<ChooseColor>()->SetColor(Join("W0", numberOfBook, "_CameraVineteColor"));
}

// Finds out what the picture follows, and moves it there. While the hero can't be steered, it rests.
void CameraController::Update() {
    UpdateLook();
    ChooseTarget();
    MoveWatchedPlace();
    GetComponent<CameraShake>()->Settle(); // else the shakes of a long fight would carry the picture away
    const bool mustMove = player->isInControl || otherTarget || goToTargetPosition;
    if (!mustMove) return;
    MovePicture();
    ChangeHowMuchIsSeen();
}

// What lies over the picture, wherever that is.
void CameraController::UpdateLook() {
    UpdateLights();
    FitVignette();
    UpdateDistortion();
}

// The picture follows a hero, or what is shown in place of the heroes (`otherTarget`).
void CameraController::ChooseTarget() {
    player = ChooseHero();
    playerWeaponController = player->playerWeaponController;
    Target = otherTarget ? otherTarget : playerWeaponController->cameraPoint;
}

// Takes the picture a step toward what it follows, or all the way when a jump was asked for (`goToTargetPosition`).
void CameraController::MovePicture() {
    UpdateIdleTime();
    if (!otherTarget) MoveLookAhead();
    const camera_frame::Step step = otherTarget ? StepToOtherTarget() : StepWithHeroes();
    SetPosition({KeepInside(step.place), camera_frame::EyeDepth(cameraComponent->Aspect()) * kFartherOff});
    lerpBoost = step.nextBoost;
    goToTargetPosition = false;
}

// A boss is seen from farther away, and so are two heroes far apart. For that only the field of view changes.
void CameraController::ChangeHowMuchIsSeen() {
    UpdateDistance();
    targetFov = WantedFov();
    Zooming();
}

// The vignette was drawn for a screen of 16:9. This stretches it over all that is seen now.
void CameraController::FitVignette() const {
    if (!cameraVinete) return;
    const Vec3 size = initialVineteLocalScale * ViewComparedTo(kVignetteFov);
    cameraVinete->SetLocalScale({size.x * cameraComponent->Aspect() / (16 / 9.f), size.y, 0});
}

// Returns where the picture goes in this frame, on its way to what is shown in place of the heroes.
camera_frame::Step CameraController::StepToOtherTarget() const {
    return {StepToward(KeepInside(Target->Position()))}; // at a goal beyond the borders it would stop with a jerk
}

// Returns where the picture goes in this frame. Wherever the step toward its goal leads, the heroes are seen.
camera_frame::Step CameraController::StepWithHeroes() const {
    const Vec2 wanted = StepToward(GoalWithHeroes());
    const float scale = kPictureScale * Widening();
    camera_frame::Step step = camera_frame::HoldHero(wanted, watchedPlace_, cameraComponent->Aspect(), scale);
    if (!IsShared()) return step;
    step.place = PlaceToSeeBoth(step.place);
    if (!goToTargetPosition) step.place = GlideSideways(step.place);
    return step;
}

// Returns what belongs in the middle of the picture: the watched place, raised to a hero's middle, and a little ahead.
Vec2 CameraController::GoalWithHeroes() const {
    const Vec2 fromHeroToWatched = watchedPlace_ - Vec2(player->Position());
    Vec2 goal = Vec2(player->playerCenter->Position()) + fromHeroToWatched + followCrosshairOffset;
    // A jump lands on the goal: what the picture showed before, maybe another room, pulls at nothing.
    if (!goToTargetPosition) goal.y = camera_frame::PullUp(goal.y, Position().y, kPictureScale);
    return goal;
}

// An area may pull the picture to a place of its own (`CameraInArea`), alone or together with the goal.
Vec2 CameraController::StepToward(Vec2 goal) const {
    Vec2 place = Position();
    if (isFollowing) place = Follow(place, goal);
    if (isStatic) place = PullToStaticPosition(place);
    return place;
}

Vec2 CameraController::KeepInside(Vec2 place) const {
    return camera_frame::KeepInside(place, _min, _max, cameraComponent->halfHeight * Widening(),
                                    cameraComponent->Aspect(), xOffset);
}

// Returns true for two heroes, and for one as long as the picture is on its way to him.
bool CameraController::IsShared() const {
    const bool isAtHero = watchedOnLine_ == PlaceOnLine(*player);
    return AreTwoPlayingHere() || !isAtHero;
}

// Returns how many times more than usual is seen, so that two heroes fit in.
float CameraController::Widening() const {
    return IsShared() ? std::max(1.f, ViewComparedTo(FovOfDistance())) : 1;
}

// Lit pictures read the light around them from a small picture, which a camera of its own draws.
void CameraController::UpdateLights() {
    if (!lightRenderCamera) return;
    const std::shared_ptr<Level> room = CurrentRoom();
    const float grey = room && room->isDarkLevel ? kDarkRoom : kRoom;
    lightRenderCamera->background = {grey, grey, grey, 1};

    const bool wasLit = lightRenderCamera->Object().IsActiveSelf();
    const bool isLit = GameOptions::dynamicLightsQualityValue == 1;
    lightRenderCamera->Object().SetActive(isLit);
    if (isLit) FitLightTextureToScreen();
    if (isLit != wasLit) LightTerrain();
}

void CameraController::LightTerrain() const {
    for (const Ref<TerrainRenderer>& terrain : FindAllIn<TerrainRenderer>(Scenes::Active())) UpdateLighting(*terrain);
}

// The picture of the light is much smaller than the screen. It is made anew when the size of that has changed.
void CameraController::FitLightTextureToScreen() {
    const float scale = ScaleOfLightTexture();
    const int width = Round(scale * float(Renderer::Width())), height = Round(scale * float(Renderer::Height()));
    Ref<RenderTexture>& light = lightRenderCamera->target;
    const bool stillFits = light && light->width == width && light->height == height;
    if (stillFits) return;
    if (light) light->Release();
    light = RenderTexture::Make(width, height);
    ShowOnLitPictures(light);
}

// Hot air and blasts are drawn by a camera of their own, and a canvas lays them over the picture.
void CameraController::UpdateDistortion() {
    const size_t element = Index(GameOptions::GraphicQualityElementsNames::Distortion);
    const bool isShown = distortionObjectsCamera && GameOptions::FindInstance()->graphicQualities.at(element) == 1;
    if (distortionObjectsCamera) distortionObjectsCamera->Object().SetActive(isShown);
    SetShown(distortedObjectsCanvas, isShown);
}

bool CameraController::AreTwoPlayingHere() {
    const SessionData& session = *SessionData::FindInstance();
    return session.isLocalCoOp() && session.alivePlayers.size() == 2;
}

// Returns whom the picture follows. Of two who play online it is the one who is played on this device.
Ref<PlatformerCharacter2D> CameraController::ChooseHero() const {
    const SessionData& session = *SessionData::FindInstance();
    const auto& alive = session.alivePlayers;
    if (alive.size() == 1) return alive[0];
    if (AreTwoPlayingHere()) return ChooseOfTwo();
    const bool isSecondPlayedHere = alive.size() == 2 && alive[1]->isLocalPlayer;
    return isSecondPlayedHere ? alive[1] : session.player;
}

// Returns the one who runs away from the other. Once the picture has left the middle for one of them, it stays with
// him.
Ref<PlatformerCharacter2D> CameraController::ChooseOfTwo() const {
    const Ref<PlatformerCharacter2D>& followedUntilNow = player;
    return IsMiddleWatched() ? WhoRunsAway(/*middleBefore=*/watchedPlace_) : followedUntilNow;
}

bool CameraController::IsMiddleWatched() const {
    return WeightOfFriend() == 1 && watchedOnLine_ == kMiddle;
}

// The middle between two heroes moves toward the one who runs away. If it rests, that is still the same one.
Ref<PlatformerCharacter2D> CameraController::WhoRunsAway(Vec2 middleBefore) const {
    const auto& heroes = SessionData::FindInstance()->players;
    const Vec2 middle = Vec2(heroes[0]->Position()) + FromFirstHeroToSecond() / 2;
    const float towardSecond = (middle - middleBefore).Dot(FromFirstHeroToSecond()); // below 0 toward the first
    if (towardSecond < 0) return heroes[0];
    if (towardSecond > 0) return heroes[1];
    return player; // who has run away last
}

// The picture follows a hero, or a place between two. When the two are put elsewhere, it jumps after them.
void CameraController::MoveWatchedPlace() {
    const Vec2 placeBefore = watchedPlace_;
    MoveOnLineBetweenHeroes();
    watchedPlace_ = PlaceBetweenHeroes(/*onLine=*/watchedOnLine_);
    const bool werePutElsewhere = AreTwoPlayingHere() && (watchedPlace_ - placeBefore).Length() > kLeap;
    if (werePutElsewhere && !otherTarget) GoToTargetPosition(); // `MovePicture` does it in this frame
}

// Returns a place on the line from the first hero, at 0, to the second, at 1.
Vec2 CameraController::PlaceBetweenHeroes(float onLine) const {
    const float fromFollowedHero = onLine - PlaceOnLine(*player);
    return Vec2(player->Position()) + FromFirstHeroToSecond() * fromFollowedHero;
}

// `watchedOnLine_` moves toward the followed hero (0 or 1), or toward the middle as far as his friend counts.
void CameraController::MoveOnLineBetweenHeroes() {
    const float weightOfFriend = AreTwoPlayingHere() ? WeightOfFriend() : 0;
    const float goal = Lerp(PlaceOnLine(*player), kMiddle, weightOfFriend);
    const bool isAtOnce = goToTargetPosition || IsPlayedOnline();
    watchedOnLine_ = isAtOnce ? goal : Toward(watchedOnLine_, goal, Haste() * Time::Delta() / kTurnTime);
}

// Returns how much the friend counts for the picture: 1 as long as both fit in, and less the farther away he is.
float CameraController::WeightOfFriend() const {
    const float halfHeight = std::tan(kWidestForTwo / 2 * kDegrees) * -Position().z;
    const Vec2 halfOfWidestView{halfHeight * cameraComponent->Aspect(), halfHeight};
    return camera_frame::WeightOfFriendAt(FromFirstHeroToSecond(), halfOfWidestView);
}

// Returns from where both heroes are seen, or only the nearer one while the picture is on its way to him.
Vec2 CameraController::PlaceToSeeBoth(Vec2 wanted) const {
    const float partToNearerHero = std::min(watchedOnLine_, 1 - watchedOnLine_); // of the line between them
    const Vec2 toNearerHero = FromFirstHeroToSecond() * partToNearerHero;
    return camera_frame::HoldBoth(wanted, watchedPlace_, toNearerHero, cameraComponent->HalfView());
}

// However fast one of two heroes is, the picture only glides sideways: a jolt would disturb the other.
Vec2 CameraController::GlideSideways(Vec2 place) const {
    const float longestStep = cameraComponent->HalfView().x * kGlide * Haste() * Time::Delta();
    return {Toward(Position().x, place.x, longestStep), place.y};
}

// Returns how many times faster than usual the picture moves. It hurries to a hero who is left alone out of sight.
float CameraController::Haste() const {
    const Vec2 away = player->Position() - Position(), halfView = cameraComponent->HalfView();
    const bool isSeen = std::abs(away.x) < halfView.x && std::abs(away.y) < halfView.y;
    const bool isLeftAloneUnseen = !AreTwoPlayingHere() && !isSeen;
    return isLeftAloneUnseen ? kHasteToSurvivor : 1;
}

// Counts the seconds in which neither the hero nor the mouse has moved. The picture then comes to rest.
void CameraController::UpdateIdleTime() {
    const bool hasMouseMoved = Input::Pointer() != previousMousePosition;
    const bool hasHeroMoved = player->Position() != player->previousPosition;
    const bool cannotBeIdle = player->usesPad || otherTarget || SessionData::FindInstance()->isLocalCoOp();
    const bool isIdle = !hasMouseMoved && !hasHeroMoved && !cannotBeIdle;
    timeNotMoving = isIdle ? timeNotMoving + Time::Delta() : 0;
    previousMousePosition = Input::Pointer();
}

// Returns true for a player who has no pad, and whose mouse has rested since his last fight.
bool CameraController::IsPlayedWithKeysAlone() const {
    const Ref<ControllerManager> devices = GameMaster::gm->controllerManager;
    return !player->usesPad && devices && devices->IsMouseLeft() && !playerWeaponController->wasInCombatRecently();
}

// Takes `followCrosshairOffset`, by which the picture looks ahead of the heroes, a step toward what is wanted now.
void CameraController::MoveLookAhead() {
    const Vec2 wanted = AreTwoPlayingHere() ? LookAheadOfTwo() : LookAheadOfOne();
    followCrosshairOffset =
        camera_frame::LookAhead(followCrosshairOffset, wanted, SecondsOfLookAhead(), player->isDashing, kPictureScale);
}

// Returns how many seconds this frame counts for looking ahead: fewer where that has to be slow.
float CameraController::SecondsOfLookAhead() const {
    // It rests with the picture, or that would leap as soon as the player moves again.
    const float speedUntilIdle = 1 - camera_frame::IdleBlend(timeNotMoving);
    // The cursor moves along with the picture, so that must be slow enough for the hand.
    const bool isLedByMouse = !AreTwoPlayingHere() && !player->usesPad && !IsPlayedWithKeysAlone();
    const float speedForHand = isLedByMouse ? kMouseLook : 1;
    return Time::UnscaledDelta() * speedUntilIdle * speedForHand;
}

// Returns how far ahead of two heroes the picture looks: the way in which both aim.
Vec2 CameraController::LookAheadOfTwo() {
    Vec2 ahead;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
        ahead += (hero->crosshair->Position() - hero->playerCenter->Position()).Unit() * kBothAhead * kPictureScale;
    return ahead;
}

// With the mouse the picture looks where the hero aims, with a pad less far, and with the keys alone where he faces.
// Only without the mouse does it also look where he falls.
Vec2 CameraController::LookAheadOfOne() const {
    const Vec2 toAim = playerWeaponController->cameraPoint->Position() - player->playerCenter->Position();
    const Vec2 aimed = toAim * kPictureScale;
    const float forward = player->facingRight ? distanceToCameraPoint : -distanceToCameraPoint;
    if (IsPlayedWithKeysAlone()) return Vec2(forward * kPictureScale, 0) + AheadOfFall(*player);
    if (player->usesPad) return aimed * kAimedAhead + AheadOfFall(*player);
    return aimed;
}

// Returns where a step toward the goal leads: the farther that is, the longer the step. Within the margin it is none.
Vec2 CameraController::Follow(Vec2 place, Vec2 goal) const {
    const Vec2 wanted = goal + Vec2(xOffset, 0);
    const Vec2 partOfWay = Smoothing * FollowRate(); // from 1 on the step ends there
    if (std::abs(place.x - wanted.x) > Margin.x) place.x = Lerp(place.x, wanted.x, partOfWay.x);
    if (std::abs(place.y - wanted.y) > Margin.y) place.y = Lerp(place.y, wanted.y, partOfWay.y);
    return place;
}

// Returns how far the picture follows in this frame. With a player who is idle it comes to rest.
float CameraController::FollowRate() const {
    constexpr float kSecondsOfJump = 1; // the step of so long a time leads all the way
    const float seconds = goToTargetPosition ? kSecondsOfJump : Time::Delta() * lerpBoost;
    return (1 - camera_frame::IdleBlend(timeNotMoving)) * seconds * kFollowRate;
}

// Returns where a step from there toward the area's own place leads.
Vec2 CameraController::PullToStaticPosition(Vec2 place) const {
    if (std::abs(place.x - staticPosition.x) > 0.01f)
        place.x = Lerp(place.x, staticPosition.x, Smoothing.x * Time::Delta());
    if (std::abs(place.y - staticPosition.y) > 0.001f)
        place.y = Lerp(place.y, staticPosition.y, Smoothing.y * Time::Delta());
    return place;
}

// Goes on with the change that `SetCameraDistance` has begun. While that has to wait, its timer is below 0.
void CameraController::UpdateDistance() {
    const bool isChanging = currentCameraDistance != targetCameraDistance;
    cameraDistanceLerpTimer += Time::Delta();
    currentCameraDistance = camera_frame::EaseDistance(initialCameraDistance, targetCameraDistance,
                                                       cameraDistanceLerpTimer, cameraDistanceTargetLerpTime);
    const Ref<BoxCollider> borders = isChanging ? BordersOfRoom() : nullptr;
    if (borders) FollowInside(*borders); // which depends on the distance, also after the last step
}

// Returns the field of view for the present distance. Two heroes on this device see more when they are far apart.
float CameraController::WantedFov() const {
    const float usual = FovOfDistance();
    if (!AreTwoPlayingHere() || otherTarget) return usual;
    return std::max(usual, std::min(FovForTwo(), kWidestForTwo));
}

float CameraController::FovOfDistance() const {
    return camera_frame::FieldOfView(currentCameraDistance, cameraComponent->Aspect()) - kNarrower;
}

// Returns the field of view that shows both heroes, with some room around them.
float CameraController::FovForTwo() const {
    const auto& heroes = SessionData::FindInstance()->alivePlayers;
    const Vec2 apart = heroes[0]->Position() - heroes[1]->Position();
    const float halfWidth = std::abs(apart.x) / 2 + kBesideTwo;
    const float halfHeight = std::max(halfWidth / cameraComponent->Aspect(), std::abs(apart.y) / 2 + kBesideTwo);
    return 2 * std::atan(halfHeight / -Position().z) / kDegrees;
}

// Returns how many times more is seen now than with that field of view.
float CameraController::ViewComparedTo(float fov) const {
    return std::tan(cameraComponent->fieldOfView / 2 * kDegrees) / std::tan(fov / 2 * kDegrees);
}

// Goes a step toward the wanted field of view (`targetFov`). The light must be seen just like what it falls on.
void CameraController::Zooming() {
    float& fov = cameraComponent->fieldOfView;
    isZooming = std::abs(fov - targetFov) >= 0.005f;
    if (!isZooming) return;
    fov = Lerp(fov, targetFov, kZoomSpeed * Time::Delta());
    if (lightRenderCamera) lightRenderCamera->fieldOfView = fov;
}

// Called when another room begins. Takes over its borders, and lets the picture jump inside.
void CameraController::CalculateBounds() {
    const Ref<BoxCollider> borders = BordersOfRoom();
    if (!borders) return;
    FollowInside(*borders);
    GoToTargetPosition();
}

// From now on the picture follows the heroes as far as the room's borders allow, even if an area has held it until now.
void CameraController::FollowInside(const BoxCollider& borders) {
    const auto [lowest, highest] =
        camera_frame::BordersOf(borders.Bounds(), currentCameraDistance, CurrentRoom()->getBorders());
    _min = lowest;
    _max = highest;
    isFollowing = true;
}

void CameraController::recalculateBounds() {
    _min = Bounds->Bounds().Min();
    _max = Bounds->Bounds().Max();
}

// `UpdateDistance` carries the change out, starting from the distance that was asked for last, reached or not.
void CameraController::SetCameraDistance(float newCameraDistance, float delay, float lerpTime) {
    initialCameraDistance = targetCameraDistance;
    targetCameraDistance = newCameraDistance;
    cameraDistanceTargetLerpTime = lerpTime;
    const bool isAtOnce = lerpTime < 0.01f;
    cameraDistanceLerpTimer = isAtOnce ? lerpTime : -delay; // the change runs from 0 to `lerpTime`
}

Vec3 CameraController::GetWorldPositionOnPlane(Vec3 screenPosition, float z) {
    return GameMaster::mainCamera->cameraComponent->ScreenToWorld(screenPosition, z);
}
COMPONENT(CameraController)
