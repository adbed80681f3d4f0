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
constexpr float kMouseLook = 0.3f; // of the speed at which the picture looks ahead
constexpr float kZoomSpeed = 2;
constexpr float kVignetteFov = 60;  // degrees: what the vignette is drawn for
constexpr float kWidestForTwo = 76; // degrees: any wider, and they could no longer make out what hits them
constexpr float kBesideTwo = 6;     // units between either hero and the picture's edge
constexpr float kTurnTime = 2.4f;   // seconds in which the picture goes from one hero to the other
constexpr float kGlide = 1.3f;   // half widths of the picture a second: faster sideways would be a jolt for one of two
constexpr float kToSurvivor = 4; // times as fast: who is left alone outside the picture must soon see himself
constexpr float kLeap = 3;       // units in a frame: nobody runs so fast, so the heroes were put somewhere else

void Show(const Ref<Camera>& camera, bool isShown) {
    if (camera) camera->Object().SetActive(isShown);
}
}

void CameraController::Created() {
    KeepAcrossScenes(Object());
    cameraComponent = GetComponent<Camera>();
    const Ref<PrefabReference> materials = PrefabReference::GetInstance();
    if (!materials) return;
    auto light = [](Asset<Material>& made, const Asset<Material>& original) {
        if (!made && original) made = Material::Copy(*original);
    };
    light(materials->SpritesDefaultWithLightingCopy, materials->SpritesDefaultWithLighting);
    light(materials->SpritesDefaultWithLightingEnemiesCopy, materials->SpritesDefaultWithLightingEnemies);
    light(materials->SpritesDefaultWithLightingPlayersCopy, materials->SpritesDefaultWithLightingPlayers);
}

void CameraController::Start() {
    player = SessionData::FindInstance()->player;
    playerWeaponController = player->playerWeaponController;
    Target = playerWeaponController->cameraPoint;
    distanceToCameraPoint = Vec2(Target->Position() - player->Position()).Length() * kUnit;
    GameMaster::SetCursorVisible(false, false);
    if (cameraVinete) initialVineteLocalScale = cameraVinete->LocalScale();
    CalculateBounds();
}

void CameraController::Destroyed() {
    if (GameMaster::mainCamera == this) GameMaster::mainCamera = nullptr;
}

// A menu has pictures of its own.
void CameraController::LevelStart() {
    SetEnabled(World::IsInRoom());
    Object().SetActive(World::IsInRoom());
    if (!World::IsInRoom() || !cameraVinete) return;
    const int book = World::FindInstance()->worldIndex + 1;
    cameraVinete->GetComponent<ChooseColor>()->SetColor(Join("W0", book, "_CameraVineteColor"));
}

void CameraController::Update() {
    const float aspect = cameraComponent->Aspect();
    UpdateLights();
    if (cameraVinete) { // it is drawn for a wide screen
        const Vec3 size = initialVineteLocalScale * Zoom(kVignetteFov);
        cameraVinete->SetLocalScale({size.x * aspect / (16 / 9.f), size.y, 0});
    }
    UpdateDistortion();
    ChooseHero();
    GetComponent<CameraShake>()->Settle(); // else the shakes of a long fight would carry the picture away
    if (!player->isInControl && !otherTarget && !goToTargetPosition) return;

    UpdateIdleTime();
    Vec2 at = Position(), goal = FindFollowPoint();
    // A jump lands on the goal: what the picture showed before, maybe another room, pulls at nothing.
    if (!otherTarget && !goToTargetPosition) goal.y = camera_frame::PullUp(goal.y, at.y, kUnit);
    const bool isShared = IsForTwo() || gaze_ != float(player->playerIndex);
    const float wider = isShared ? std::max(1.f, Zoom(FovOfDistance(aspect))) : 1;
    const auto keepInside = [&](Vec2 place) {
        return camera_frame::KeepInside(place, _min, _max, cameraComponent->halfHeight * wider, aspect, xOffset);
    };
    if (otherTarget) goal = keepInside(goal); // the borders would stop a picture on its way beyond them with a jerk
    if (isFollowing) at = Follow(at, goal);
    if (isStatic) at = HoldStill(at);
    lerpBoost = 1;
    if (!otherTarget) {
        const camera_frame::Hold hold = camera_frame::HoldHero(at, held_, aspect, kUnit * wider);
        at = hold.at;
        lerpBoost = hold.boost;
        if (isShared) at = ShareCalmly(at);
    }
    SetPosition({keepInside(at), camera_frame::EyeDepth(aspect) * kFartherOff});
    UpdateDistance(aspect);
    previousMousePosition = Input::Pointer();
    goToTargetPosition = false;
    Zooming();
}

// Lit pictures read the light around them from a small picture, which a camera of its own draws.
void CameraController::UpdateLights() {
    if (!lightRenderCamera) return;
    const Ref<World> world = World::FindInstance();
    const bool isDark = world && world->currentLevel && world->currentLevel->isDarkLevel;
    const float grey = isDark ? kDarkRoom : kRoom;
    lightRenderCamera->background = {grey, grey, grey, 1};
    const bool isLit = GameOptions::dynamicLightsQualityValue == 1, wasLit = lightRenderCamera->Object().IsActiveSelf();
    lightRenderCamera->Object().SetActive(isLit);
    if (isLit) RenewLightTexture();
    if (isLit != wasLit) LightTerrain();
}

void CameraController::LightTerrain() const {
    for (const Ref<TerrainRenderer>& terrain : FindAllIn<TerrainRenderer>(Scenes::Active())) UpdateLighting(*terrain);
}

void CameraController::RenewLightTexture() {
    const Ref<GameData> data = GameData::FindInstance();
    const bool isRhythm = data && data->gameMode == GameData::GameMode::RhythmBased;
    const float scale = GameOptions::renderingScaling / (isRhythm ? 2 : 8);
    const int width = Round(scale * float(Renderer::Width())), height = Round(scale * float(Renderer::Height()));
    Ref<RenderTexture>& light = lightRenderCamera->target;
    if (light && light->width == width && light->height == height) return;
    if (light) light->Release();
    light = RenderTexture::Make(width, height);
    const Ref<PrefabReference> materials = PrefabReference::GetInstance();
    for (const Asset<Material>& lit :
         {materials->SpritesDefaultWithLightingCopy, materials->SpritesDefaultWithLightingEnemiesCopy,
          materials->SpritesDefaultWithLightingPlayersCopy})
        if (lit) lit->SetTexture("_LightTexture", light);
}

// A camera of its own draws hot air and blasts, which then distort what the main camera shows.
void CameraController::UpdateDistortion() {
    const size_t quality = Index(GameOptions::GraphicQualityElementsNames::Distortion);
    const bool isDistorted = distortionObjectsCamera && GameOptions::FindInstance()->graphicQualities.at(quality) == 1;
    Show(distortionObjectsCamera, isDistorted);
    SetShown(distortedObjectsCanvas, isDistorted);
}

bool CameraController::IsForTwo() {
    const SessionData& session = *SessionData::FindInstance();
    return session.isLocalCoOp() && session.alivePlayers.size() == 2;
}

void CameraController::ChooseHero() {
    const SessionData& session = *SessionData::FindInstance();
    const auto& alive = session.alivePlayers;
    if (alive.size() == 1)
        player = alive[0];
    else if (!IsForTwo())
        player = alive.size() == 2 && alive[1]->isLocalPlayer ? alive[1] : session.player;
    LookBetweenHeroes();
    playerWeaponController = player->playerWeaponController;
    Target = otherTarget ? otherTarget : playerWeaponController->cameraPoint;
}

// The picture is held to the middle between two who play on this device. When they get too far apart for that, it goes
// with the one who went away.
void CameraController::LookBetweenHeroes() {
    const auto& heroes = SessionData::FindInstance()->players;
    const PlatformerCharacter2D &first = *heroes.at(0), &second = *heroes.at(1);
    const float halfHeight = std::tan(kWidestForTwo / 2 * kDegrees) * -Position().z;
    const Vec2 widest{halfHeight * cameraComponent->Aspect(), halfHeight};
    const Vec2 apart = second.Position() - first.Position();
    const float share = IsForTwo() ? camera_frame::FriendsShare(apart, widest) : 0;
    const float drift = (Vec2(first.Position()) + apart / 2 - held_).Dot(apart); // the middle goes along with who runs
    if (share == 1 && gaze_ == 0.5f && drift != 0) player = heroes[drift > 0];
    const float own = float(player->playerIndex), goal = Lerp(own, 0.5f, share);
    gaze_ = goToTargetPosition || IsPlayedOnline() ? goal : Toward(gaze_, goal, Haste() * Time::Delta() / kTurnTime);
    aside_ = apart * std::min(gaze_, 1 - gaze_);
    const Vec2 before = std::exchange(held_, Vec2(player->Position()) + apart * (gaze_ - own));
    if (IsForTwo() && !otherTarget && (held_ - before).Length() > kLeap) goToTargetPosition = true;
}

// Keeps both in the picture, which only glides sideways, however fast one of them is.
Vec2 CameraController::ShareCalmly(Vec2 at) const {
    const Vec2 halfView = cameraComponent->HalfView();
    at = camera_frame::HoldBoth(at, held_, aside_, halfView);
    if (!goToTargetPosition) at.x = Toward(Position().x, at.x, halfView.x * kGlide * Haste() * Time::Delta());
    return at;
}

float CameraController::Haste() const {
    const Vec2 away = player->Position() - Position(), halfView = cameraComponent->HalfView();
    const bool isSeen = std::abs(away.x) < halfView.x && std::abs(away.y) < halfView.y;
    return IsForTwo() || isSeen ? 1 : kToSurvivor;
}

void CameraController::UpdateIdleTime() {
    const bool isSomethingMoving = Input::Pointer() != previousMousePosition ||
                                   player->Position() != player->previousPosition || player->usesPad || otherTarget ||
                                   SessionData::FindInstance()->isLocalCoOp();
    timeNotMoving = isSomethingMoving ? 0 : timeNotMoving + Time::Delta();
    const Ref<ControllerManager> devices = GameMaster::gm->controllerManager;
    isMouseResting_ =
        !player->usesPad && devices && devices->IsMouseLeft() && !playerWeaponController->wasInCombatRecently();
}

Vec2 CameraController::FindFollowPoint() {
    if (otherTarget) return Target->Position();
    const Vec2 center = player->playerCenter->Position(), ahead = (Vec2(Target->Position()) - center) * kUnit;
    Vec2 goal = ahead;
    // The look ahead rests with the picture, or that would leap as soon as the player moves again.
    float time = Time::UnscaledDelta() * (1 - camera_frame::IdleBlend(timeNotMoving));
    if (IsForTwo()) {
        goal = {};
        for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
            goal += (hero->crosshair->Position() - hero->playerCenter->Position()).Unit() * kBothAhead * kUnit;
    } else if (!player->usesPad && !isMouseResting_) {
        time *= kMouseLook; // the cursor moves along with the picture, so that must be slow enough for the hand
    } else {
        goal = isMouseResting_ ? Vec2(player->facingRight ? distanceToCameraPoint : -distanceToCameraPoint, 0)
                               : ahead * kAimedAhead;
        goal.y += kFallAhead * kUnit * player->thisRigidbody->velocity.y;
    }
    followCrosshairOffset = camera_frame::LookAhead(followCrosshairOffset, goal, time, player->isDashing, kUnit);
    return center + (held_ - Vec2(player->Position())) + followCrosshairOffset;
}

Vec2 CameraController::Follow(Vec2 at, Vec2 goal) const {
    const float time = goToTargetPosition ? 1 : Time::Delta() * lerpBoost;
    const float rate = (1 - camera_frame::IdleBlend(timeNotMoving)) * time * 0.5f;
    if (std::abs(at.x - goal.x + xOffset) > Margin.x + xOffset) at.x = Lerp(at.x, goal.x + xOffset, rate * Smoothing.x);
    if (std::abs(at.y - goal.y) > Margin.y) at.y = Lerp(at.y, goal.y, rate * Smoothing.y);
    return at;
}

Vec2 CameraController::HoldStill(Vec2 at) const {
    if (std::abs(at.x - staticPosition.x) > 0.01f) at.x = Lerp(at.x, staticPosition.x, Smoothing.x * Time::Delta());
    if (std::abs(at.y - staticPosition.y) > 0.001f) at.y = Lerp(at.y, staticPosition.y, Smoothing.y * Time::Delta());
    return at;
}

void CameraController::UpdateDistance(float aspect) {
    const bool isChanging = currentCameraDistance != targetCameraDistance;
    cameraDistanceLerpTimer += Time::Delta();
    currentCameraDistance = camera_frame::EaseDistance(initialCameraDistance, targetCameraDistance,
                                                       cameraDistanceLerpTimer, cameraDistanceTargetLerpTime);
    if (isChanging) CalculateBounds(); // also for the last step: a jump has no other
    targetFov = FovOfDistance(aspect);
    if (IsForTwo() && !otherTarget) targetFov = std::max(targetFov, std::min(FovForTwo(aspect), kWidestForTwo));
}

float CameraController::FovOfDistance(float aspect) const {
    return camera_frame::FieldOfView(currentCameraDistance, aspect) - kNarrower;
}

float CameraController::FovForTwo(float aspect) const {
    const auto& heroes = SessionData::FindInstance()->alivePlayers;
    const Vec2 apart = heroes[0]->Position() - heroes[1]->Position();
    const float halfHeight =
        std::max((std::abs(apart.x) / 2 + kBesideTwo) / aspect, std::abs(apart.y) / 2 + kBesideTwo);
    return 2 * std::atan(halfHeight / -Position().z) / kDegrees;
}

float CameraController::Zoom(float fov) const {
    return std::tan(cameraComponent->fieldOfView / 2 * kDegrees) / std::tan(fov / 2 * kDegrees);
}

void CameraController::Zooming() {
    float& fov = cameraComponent->fieldOfView;
    isZooming = std::abs(fov - targetFov) >= 0.005f;
    if (!isZooming) return;
    fov = Lerp(fov, targetFov, kZoomSpeed * Time::Delta());
    if (lightRenderCamera) lightRenderCamera->fieldOfView = fov;
}

void CameraController::CalculateBounds() {
    const Ref<World> world = World::FindInstance();
    const Ref<SceneObject> borders = FindObject("CameraBorders");
    if (!world || !world->currentLevel || !borders) return;
    const auto [lowest, highest] =
        camera_frame::BordersOf(borders->GetComponent<BoxCollider>()->Bounds(), currentCameraDistance,
                                world->currentLevel->getBorders(), baseCameraDistance);
    _min = lowest;
    _max = highest;
    isFollowing = goToTargetPosition = true;
}

void CameraController::recalculateBounds() {
    _min = Bounds->Bounds().Min();
    _max = Bounds->Bounds().Max();
}

void CameraController::SetCameraDistance(float newCameraDistance, float delay, float lerpTime) {
    initialCameraDistance = targetCameraDistance;
    targetCameraDistance = newCameraDistance;
    cameraDistanceLerpTimer = lerpTime < 0.01f ? lerpTime : -delay;
    cameraDistanceTargetLerpTime = lerpTime;
}

Vec3 CameraController::GetWorldPositionOnPlane(Vec3 screenPosition, float z) {
    return GameMaster::mainCamera->cameraComponent->ScreenToWorld(screenPosition, z);
}
COMPONENT(CameraController)
