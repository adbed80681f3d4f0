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
constexpr float kFartherOff = 2.252f, kNarrower = 57.7f, kUnit = 0.781f;

constexpr float kDarkRoom = 0.31f, kRoom = 0.47f; // grey of the light where no lamp is
constexpr float kAimedAhead = 0.6f, kFallAhead = 0.75f, kBothAhead = 3;
constexpr float kMouseLook = 0.3f;  // of the speed at which the picture looks ahead
constexpr float kFollowRate = 0.5f; // times `Smoothing`: how fast the picture follows
constexpr float kMiddle = 0.5f;     // of the way from the first hero to the second
constexpr float kZoomSpeed = 2;
constexpr float kVignetteFov = 60;  // degrees: what the vignette is drawn for
constexpr float kWidestForTwo = 76; // degrees: any wider, and they could no longer make out what hits them
constexpr float kBesideTwo = 6;     // units between either hero and the picture's edge
constexpr float kTurnTime = 2.4f;   // seconds in which the picture goes from one hero to the other
constexpr float kGlide = 1.3f;   // half widths of the picture a second: faster sideways would be a jolt for one of two
constexpr float kToSurvivor = 4; // times as fast: who is left alone outside the picture must soon see himself
constexpr float kLeap = 3;       // units in a frame

void Show(const Ref<Camera>& camera, bool isShown) {
    if (camera) camera->Object().SetActive(isShown);
}

// All materials of pictures in the light read it from this one.
void ShowOnLitPictures(const Ref<RenderTexture>& light) {
    const PrefabReference& materials = *PrefabReference::GetInstance();
    for (const Asset<Material>& lit :
         {materials.SpritesDefaultWithLightingCopy, materials.SpritesDefaultWithLightingEnemiesCopy,
          materials.SpritesDefaultWithLightingPlayersCopy})
        if (lit) lit->SetTexture("_LightTexture", light);
}
}

// There is one camera for all scenes. Pictures in the light use copies of these materials, because this camera gives
// them the light around them (`RenewLightTexture`).
void CameraController::Created() {
    KeepAcrossScenes(Object());
    cameraComponent = GetComponent<Camera>();
    const Ref<PrefabReference> materials = PrefabReference::GetInstance();
    if (!materials) return;
    const auto copyOnce = [](Asset<Material>& copy, const Asset<Material>& original) {
        if (!copy && original) copy = Material::Copy(*original);
    };
    copyOnce(materials->SpritesDefaultWithLightingCopy, materials->SpritesDefaultWithLighting);
    copyOnce(materials->SpritesDefaultWithLightingEnemiesCopy, materials->SpritesDefaultWithLightingEnemies);
    copyOnce(materials->SpritesDefaultWithLightingPlayersCopy, materials->SpritesDefaultWithLightingPlayers);
}

// Follows the first hero in the first room.
void CameraController::Start() {
    player = SessionData::FindInstance()->player;
    playerWeaponController = player->playerWeaponController;
    Target = playerWeaponController->cameraPoint;
    // How far ahead the picture looks when he is played with the keys alone.
    distanceToCameraPoint = Vec2(Target->Position() - player->Position()).Length() * kUnit;
    if (cameraVinete) initialVineteLocalScale = cameraVinete->LocalScale();
    CalculateBounds();
}

void CameraController::Destroyed() {
    if (GameMaster::mainCamera == this) GameMaster::mainCamera = nullptr;
}

// Called when a room begins, and when the menu does, which has pictures of its own. Each comic book darkens the corners
// in its own colour.
void CameraController::LevelStart() {
    SetEnabled(World::IsInRoom());
    Object().SetActive(World::IsInRoom());
    if (!World::IsInRoom() || !cameraVinete) return;
    const int numberOfBook = World::FindInstance()->worldIndex + 1;
    cameraVinete->GetComponent<ChooseColor>()->SetColor(Join("W0", numberOfBook, "_CameraVineteColor"));
}

// Finds out what the picture follows, and moves it there. It rests while the hero can't be steered, unless something
// else is shown, or it has to jump.
void CameraController::Update() {
    UpdateLights();
    FitVignette();
    UpdateDistortion();
    ChooseHero();
    ChooseWatchedPlace();
    playerWeaponController = player->playerWeaponController;
    Target = otherTarget ? otherTarget : playerWeaponController->cameraPoint;
    GetComponent<CameraShake>()->Settle(); // else the shakes of a long fight would carry the picture away
    const bool mustMove = player->isInControl || otherTarget || goToTargetPosition;
    if (mustMove) MovePicture();
}

// Takes the picture a step toward what it follows, or all the way in a jump, and then to how much it shows from there.
void CameraController::MovePicture() {
    UpdateIdleTime();
    const Vec2 place = otherTarget ? NextPlaceToOtherTarget() : NextPlaceWithHeroes();
    SetPosition({KeepInside(place), camera_frame::EyeDepth(cameraComponent->Aspect()) * kFartherOff});
    goToTargetPosition = false;
    UpdateDistance();
    ChooseFieldOfView();
    Zooming();
}

// The vignette was drawn for a screen of 16:9. This stretches it over all that is seen now.
void CameraController::FitVignette() const {
    if (!cameraVinete) return;
    const Vec3 size = initialVineteLocalScale * ViewComparedTo(kVignetteFov);
    cameraVinete->SetLocalScale({size.x * cameraComponent->Aspect() / (16 / 9.f), size.y, 0});
}

// Returns where the picture goes in this frame, on its way to what is shown in place of the heroes.
Vec2 CameraController::NextPlaceToOtherTarget() {
    // The borders would stop a picture on its way beyond them with a jerk.
    const Vec2 place = StepToward(KeepInside(Target->Position()));
    lerpBoost = 1; // the hurry after a hero was for one frame
    return place;
}

// Returns where the picture goes in this frame to stay with the hero, or with two.
Vec2 CameraController::NextPlaceWithHeroes() {
    MoveLookAhead();
    const Vec2 fromHeroToWatched = watchedPlace_ - Vec2(player->Position());
    Vec2 goal = Vec2(player->playerCenter->Position()) + fromHeroToWatched + followCrosshairOffset;
    // A jump lands on the goal: what the picture showed before, maybe another room, pulls at nothing.
    if (!goToTargetPosition) goal.y = camera_frame::PullUp(goal.y, Position().y, kUnit);
    const camera_frame::Hold hold =
        camera_frame::HoldHero(StepToward(goal), watchedPlace_, cameraComponent->Aspect(), kUnit * Widening());
    lerpBoost = hold.boost; // for the next frame
    return IsShared() ? KeepBothInPicture(hold.place) : hold.place;
}

// Returns where one step toward the goal leads. Some areas also pull the picture to a place of their own (`isStatic`).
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
    const bool isAtHero = betweenHeroes_ == float(player->playerIndex);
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
    if (isLit) RenewLightTexture();
    if (isLit != wasLit) LightTerrain();
}

void CameraController::LightTerrain() const {
    for (const Ref<TerrainRenderer>& terrain : FindAllIn<TerrainRenderer>(Scenes::Active())) UpdateLighting(*terrain);
}

// The picture of the light is much smaller than the screen. It is made anew when that has changed.
void CameraController::RenewLightTexture() {
    const Ref<GameData> data = GameData::FindInstance();
    const bool isRhythmGame = data && data->gameMode == GameData::GameMode::RhythmBased;
    const float timesSmaller = isRhythmGame ? 2 : 8;
    const float scale = GameOptions::renderingScaling / timesSmaller;
    const int width = Round(scale * float(Renderer::Width())), height = Round(scale * float(Renderer::Height()));
    Ref<RenderTexture>& light = lightRenderCamera->target;
    const bool stillFits = light && light->width == width && light->height == height;
    if (stillFits) return;
    if (light) light->Release();
    light = RenderTexture::Make(width, height);
    ShowOnLitPictures(light);
}

// A camera of its own draws hot air and blasts, which then distort what the main camera shows. The player may switch
// that off.
void CameraController::UpdateDistortion() {
    const size_t option = Index(GameOptions::GraphicQualityElementsNames::Distortion);
    const bool isDistorted = distortionObjectsCamera && GameOptions::FindInstance()->graphicQualities.at(option) == 1;
    Show(distortionObjectsCamera, isDistorted);
    SetShown(distortedObjectsCanvas, isDistorted);
}

bool CameraController::AreTwoPlayingHere() {
    const SessionData& session = *SessionData::FindInstance();
    return session.isLocalCoOp() && session.alivePlayers.size() == 2;
}

// Follows the hero who is left, or the one who is played on this device. Of two who are, `FollowWhoRunsAway` chooses.
void CameraController::ChooseHero() {
    const SessionData& session = *SessionData::FindInstance();
    const auto& alive = session.alivePlayers;
    if (alive.size() == 1) {
        player = alive[0];
    } else if (!AreTwoPlayingHere()) {
        const bool isSecondPlayedHere = alive.size() == 2 && alive[1]->isLocalPlayer;
        player = isSecondPlayedHere ? alive[1] : session.player;
    }
}

// Chooses the place that the picture follows: where the hero is, or the middle between two who play on this device.
// When these get too far apart for one picture, it goes with the one who runs away.
void CameraController::ChooseWatchedPlace() {
    const auto& heroes = SessionData::FindInstance()->players;
    const Vec2 fromFirstToSecond = heroes.at(1)->Position() - heroes.at(0)->Position();
    const float shareOfFriend = AreTwoPlayingHere() ? ShareOfFriend(fromFirstToSecond) : 0;
    const Vec2 placeBefore = watchedPlace_;
    const bool isMiddleWatched = shareOfFriend == 1 && betweenHeroes_ == kMiddle;
    if (isMiddleWatched) FollowWhoRunsAway(placeBefore);
    MoveBetweenHeroes(shareOfFriend);
    MeasureWatchedPlace(fromFirstToSecond);
    JumpAfterHeroes(placeBefore);
}

// The watched place has moved since the last frame. Where two play, nobody runs farther than `kLeap` in a frame: then
// they were put somewhere else, and the picture jumps after them instead of gliding there.
void CameraController::JumpAfterHeroes(Vec2 placeBefore) {
    const bool werePutElsewhere = AreTwoPlayingHere() && (watchedPlace_ - placeBefore).Length() > kLeap;
    if (werePutElsewhere && !otherTarget) goToTargetPosition = true;
}

// Finds the place that `betweenHeroes_` stands for: 0 is at the first hero, 1 at the second.
void CameraController::MeasureWatchedPlace(Vec2 fromFirstToSecond) {
    const float fromHero = betweenHeroes_ - float(player->playerIndex); // 0 when only he is followed
    watchedPlace_ = Vec2(player->Position()) + fromFirstToSecond * fromHero;
    toNearerHero_ = fromFirstToSecond * std::min(betweenHeroes_, 1 - betweenHeroes_);
}

// Returns how much the friend counts for where the picture is: fully as long as both fit into its widest view, and less
// the farther away he is beyond that.
float CameraController::ShareOfFriend(Vec2 apart) const {
    const float halfHeight = std::tan(kWidestForTwo / 2 * kDegrees) * -Position().z;
    const Vec2 widestView{halfHeight * cameraComponent->Aspect(), halfHeight};
    return camera_frame::FriendsShare(apart, widestView);
}

// The middle between two heroes has moved since the last frame: toward the one who runs away. He is followed when they
// get too far apart.
void CameraController::FollowWhoRunsAway(Vec2 middleBefore) {
    const auto& heroes = SessionData::FindInstance()->players;
    const Vec2 fromFirstToSecond = heroes[1]->Position() - heroes[0]->Position();
    const Vec2 middle = Vec2(heroes[0]->Position()) + fromFirstToSecond / 2;
    const float towardSecond = (middle - middleBefore).Dot(fromFirstToSecond);
    if (towardSecond < 0) player = heroes[0];
    if (towardSecond > 0) player = heroes[1];
}

// Moves the watched place a step along the line from the first hero, at 0, to the second, at 1. It goes to the hero who
// is followed, or to the middle if his friend counts fully. Online each device just shows its own hero.
void CameraController::MoveBetweenHeroes(float shareOfFriend) {
    const float atHero = float(player->playerIndex);
    const float goal = Lerp(atHero, kMiddle, shareOfFriend);
    const bool isAtOnce = goToTargetPosition || IsPlayedOnline();
    betweenHeroes_ = isAtOnce ? goal : Toward(betweenHeroes_, goal, Haste() * Time::Delta() / kTurnTime);
}

// Returns the place near the wanted one from which both heroes are seen. The picture only glides there sideways,
// however fast one of them is.
Vec2 CameraController::KeepBothInPicture(Vec2 wanted) const {
    const Vec2 halfView = cameraComponent->HalfView();
    Vec2 place = camera_frame::HoldBoth(wanted, watchedPlace_, toNearerHero_, halfView);
    if (goToTargetPosition) return place;
    const float longestStep = halfView.x * kGlide * Haste() * Time::Delta();
    place.x = Toward(Position().x, place.x, longestStep);
    return place;
}

// Returns how many times faster than usual the picture goes from one hero to the other. It hurries to one who is left
// alone out of sight.
float CameraController::Haste() const {
    const Vec2 away = player->Position() - Position(), halfView = cameraComponent->HalfView();
    const bool isSeen = std::abs(away.x) < halfView.x && std::abs(away.y) < halfView.y;
    return AreTwoPlayingHere() || isSeen ? 1 : kToSurvivor;
}

// Counts how long neither the hero nor the mouse has moved. Whoever plays with a pad or beside a friend is never idle.
void CameraController::UpdateIdleTime() {
    const bool hasMouseMoved = Input::Pointer() != previousMousePosition;
    const bool hasHeroMoved = player->Position() != player->previousPosition;
    const bool isNeverIdle = player->usesPad || otherTarget || SessionData::FindInstance()->isLocalCoOp();
    const bool isSomethingMoving = hasMouseMoved || hasHeroMoved || isNeverIdle;
    timeNotMoving = isSomethingMoving ? 0 : timeNotMoving + Time::Delta();
    previousMousePosition = Input::Pointer();
}

// Returns true while the player steers by the keys alone.
bool CameraController::IsMouseResting() const {
    const Ref<ControllerManager> devices = GameMaster::gm->controllerManager;
    return !player->usesPad && devices && devices->IsMouseLeft() && !playerWeaponController->wasInCombatRecently();
}

// The picture shows a little more of what is ahead of the heroes. This moves it there by a step.
void CameraController::MoveLookAhead() {
    // The look ahead rests with the picture, or that would leap as soon as the player moves again.
    const float speedWhenIdle = 1 - camera_frame::IdleBlend(timeNotMoving);
    // The cursor moves along with the picture, so that must be slow enough for the hand.
    const bool isLedByMouse = !AreTwoPlayingHere() && !player->usesPad && !IsMouseResting();
    const float speedForHand = isLedByMouse ? kMouseLook : 1;

    const float seconds = Time::UnscaledDelta() * speedWhenIdle * speedForHand;
    const Vec2 wanted = AreTwoPlayingHere() ? LookAheadOfTwo() : LookAheadOfOne();
    followCrosshairOffset = camera_frame::LookAhead(followCrosshairOffset, wanted, seconds, player->isDashing, kUnit);
}

// Returns how far ahead of two heroes the picture looks: the way in which both aim.
Vec2 CameraController::LookAheadOfTwo() {
    Vec2 ahead;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
        ahead += (hero->crosshair->Position() - hero->playerCenter->Position()).Unit() * kBothAhead * kUnit;
    return ahead;
}

// Returns how far ahead of the hero the picture looks. With the mouse that is where he aims. With a pad it is less far
// that way, and with the keys alone where he faces; then the picture also looks where he is falling.
Vec2 CameraController::LookAheadOfOne() const {
    const Vec2 aimed = Vec2(Target->Position() - player->playerCenter->Position()) * kUnit;
    const bool hasKeysAlone = IsMouseResting();
    const bool aimsWithMouse = !player->usesPad && !hasKeysAlone;
    if (aimsWithMouse) return aimed;
    const Vec2 forward(player->facingRight ? distanceToCameraPoint : -distanceToCameraPoint, 0);
    Vec2 ahead = hasKeysAlone ? forward : aimed * kAimedAhead;
    ahead.y += kFallAhead * kUnit * player->thisRigidbody->velocity.y;
    return ahead;
}

// Goes toward the goal where it is off by more than the margin: the faster the farther, and not at all when the player
// has been idle for a while.
Vec2 CameraController::Follow(Vec2 place, Vec2 goal) const {
    constexpr float kUntilThere = 1; // seconds: a step as long as this one is a jump to the goal
    const float seconds = goToTargetPosition ? kUntilThere : Time::Delta() * lerpBoost;
    const float rate = (1 - camera_frame::IdleBlend(timeNotMoving)) * seconds * kFollowRate;
    const Vec2 wanted = goal + Vec2(xOffset, 0);
    if (std::abs(place.x - wanted.x) > Margin.x) place.x = Lerp(place.x, wanted.x, rate * Smoothing.x);
    if (std::abs(place.y - wanted.y) > Margin.y) place.y = Lerp(place.y, wanted.y, rate * Smoothing.y);
    return place;
}

// Returns where a step from there toward the area's own place leads.
Vec2 CameraController::PullToStaticPosition(Vec2 place) const {
    if (std::abs(place.x - staticPosition.x) > 0.01f)
        place.x = Lerp(place.x, staticPosition.x, Smoothing.x * Time::Delta());
    if (std::abs(place.y - staticPosition.y) > 0.001f)
        place.y = Lerp(place.y, staticPosition.y, Smoothing.y * Time::Delta());
    return place;
}

// Goes on with the change that `SetCameraDistance` began. It waits as long as its timer is below 0.
void CameraController::UpdateDistance() {
    const bool isChanging = currentCameraDistance != targetCameraDistance;
    cameraDistanceLerpTimer += Time::Delta();
    currentCameraDistance = camera_frame::EaseDistance(initialCameraDistance, targetCameraDistance,
                                                       cameraDistanceLerpTimer, cameraDistanceTargetLerpTime);
    if (isChanging) MeasureBorders(); // they depend on it, also after the last step
}

// Two heroes on this device see more when they are far apart.
void CameraController::ChooseFieldOfView() {
    targetFov = FovOfDistance();
    if (AreTwoPlayingHere() && !otherTarget) targetFov = std::max(targetFov, std::min(FovForTwo(), kWidestForTwo));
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

// Goes a step toward the field of view that `ChooseFieldOfView` wants. The light must be seen just like what it falls
// on.
void CameraController::Zooming() {
    float& fov = cameraComponent->fieldOfView;
    isZooming = std::abs(fov - targetFov) >= 0.005f;
    if (!isZooming) return;
    fov = Lerp(fov, targetFov, kZoomSpeed * Time::Delta());
    if (lightRenderCamera) lightRenderCamera->fieldOfView = fov;
}

// Called when another room begins: the picture jumps inside its borders.
void CameraController::CalculateBounds() {
    const bool hasBorders = MeasureBorders();
    if (hasBorders) goToTargetPosition = true;
}

// Measures how far the picture may go in the current room, as it is seen from this distance. Returns false where
// nothing says so.
bool CameraController::MeasureBorders() {
    const Ref<World> world = World::FindInstance();
    const Ref<SceneObject> borders = FindObject("CameraBorders");
    if (!world || !world->currentLevel || !borders) return false;
    const auto [lowest, highest] = camera_frame::BordersOf(borders->GetComponent<BoxCollider>()->Bounds(),
                                                           currentCameraDistance, world->currentLevel->getBorders());
    _min = lowest;
    _max = highest;
    isFollowing = true;
    return true;
}

void CameraController::recalculateBounds() {
    _min = Bounds->Bounds().Min();
    _max = Bounds->Bounds().Max();
}

// Begins a change from the distance that was asked for last. `UpdateDistance` carries it out.
void CameraController::SetCameraDistance(float newCameraDistance, float delay, float lerpTime) {
    initialCameraDistance = targetCameraDistance;
    targetCameraDistance = newCameraDistance;
    cameraDistanceTargetLerpTime = lerpTime;
    const bool isJump = lerpTime < 0.01f;
    cameraDistanceLerpTimer = isJump ? lerpTime : -delay; // a jump is over at once; else the timer waits until 0
}

Vec3 CameraController::GetWorldPositionOnPlane(Vec3 screenPosition, float z) {
    return GameMaster::mainCamera->cameraComponent->ScreenToWorld(screenPosition, z);
}
COMPONENT(CameraController)
