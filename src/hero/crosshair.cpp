#include "hero/crosshair.h"

#include "combat/damage/kinds.h"
#include "combat/damage/traits.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/ammo.h"
#include "common/colors.h"
#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "common/position_history.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "devtools/developer_tools.h"
#include "enemies/parts/invisible_object.h"
#include "engine/animation/animator.h"
#include "engine/input/input.h"
#include "engine/input/touch_controls.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/render/light2d.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "engine/ui/image.h"
#include "hero/aim_assist.h"
#include "hero/figure/arm_rotation.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/devices/android_input.h"
#include "world/world.h"

using aim_assist::Mode;

namespace {
constexpr Vec3 kOutOfSight{-1000, -1000};
constexpr float kAhead = 5;                          // units from the gun to where the crosshair of a stick lies
constexpr float kBreakableCone = 35;                 // degrees: crates and gold are aimed at only on purpose
constexpr float kTooNear = 4;                        // units: an enemy this near is shot at straight ahead
constexpr float kBossMemory = 0.5f;                  // seconds over which a boss's speed is measured
constexpr float kFromShoulder = 10, kFromMiddle = 7; // units: nearer enemies are aimed at from there

constexpr float kFireAgainTime = 0.15f, kKeepFiringTime = 1.2f; // seconds
// How far the aim may still be from the wanted one when the gun fires, as a part of a circle's radius.
constexpr float kFirstShotTolerance = 0.04f, kNextShotTolerance = 0.4f, kAnyAim = 10;
constexpr float kTurnSpeed = 2.5f * kPi, kIdleTurnSpeed = 0.85f * kPi, kRunTurnSpeed = 0.3f * kPi; // radians a second
constexpr float kTurnGrowth = 10, kRunTurnGrowth = 3; // by how much the aim's length may change meanwhile

constexpr float kGlowAlpha = 0.2f, kLightInTrailers = 0.14f;
constexpr float kLowAmmo = 0.3f; // of a clip
constexpr Color kRed{1, 0, 0, 1};

constexpr const char* kBases[] = {"Crosshair_Base_01", "Crosshair_Base_02", "Crosshair_Base_03"};
constexpr const char* kRecoil[] = {"Croshair_Recoil_01", "Croshair_Recoil_02", "Croshair_Recoil_03",
                                   "Croshair_Recoil_04"};
constexpr const char *kCornerSet = "a", *kSideSet = "b"; // the first type's parts lie in the corners

void Tint(const Ref<SceneObject>& object, Color color) {
    if (!object) return;
    if (const Ref<SpriteRenderer> picture = object->GetComponent<SpriteRenderer>()) picture->color = color;
}
void PlacePart(const Ref<SceneObject>& part, float x, float y) {
    if (part) part->SetLocalPosition({x, y});
}
float SideOf(float value) {
    return value < 0 ? -1.f : 1.f;
}

// Returns 0 up to a distance of `from`, and 1 from two units farther on.
float FarFrom(float from, Vec2 a, Vec2 b) {
    return std::clamp(((a - b).Length() - from) / 2, 0.f, 1.f);
}

Vec2 MiddleOf(const DamageableObjectEnemy& enemy) {
    return enemy.thisCollider ? enemy.thisCollider->Center() : Vec2(enemy.Position());
}

// A boss's velocity is measured over a longer time than that of others.
Vec2 VelocityOf(const DamageableObjectEnemy& enemy) {
    const bool isBoss = DamageInfo::IsBossSource(enemy.damageInfo.source);
    const Ref<PositionHistory> history = isBoss ? enemy.GetComponent<PositionHistory>() : nullptr; // not his helpers
    if (!history) return enemy.averageVelocity;
    return Vec2(enemy.Position() - history->GetPosition(kBossMemory)) / kBossMemory;
}

bool IsHidden(const Collider& body) {
    const Ref<InvisibleObject> cloak = body.GetComponentInParent<InvisibleObject>();
    return cloak && cloak->isHidden;
}
}

bool Crosshair::UsesPad() const {
    return player && player->usesPad;
}

// Touch controls have no trigger: a thumb on the right stick shoots.
bool Crosshair::UsesTouch() const {
    if (!player) return false;
    const Ref<Controller> lastUsed = player->controller->LastActive();
    return lastUsed && lastUsed->type == ControllerType::Custom;
}

bool Crosshair::IsForMouse() const {
    return !UsesPad() && !IsForTrailers();
}

bool Crosshair::IsLockFresh() const {
    return previouslyTargetedEnemyTimer < aim_assist::kLockTime;
}

// The aim stays on the locked enemy, wherever he goes, as long as the player holds the stick as he did.
bool Crosshair::FollowsLock() const {
    const bool isStickStill = (rawAimInput - stickOnLock_).Length() < aim_assist::kDeadZone;
    return previouslyTargetedEnemy && IsLockFresh() && isStickStill;
}

void Crosshair::Created() {
    KeepAcrossScenes(Object());
    FindParts();
    light_ = GetComponentInChildren<Light2D>(kInactiveToo);
    mouseParts_ = {Object().FindChild("UICanvas"), Object().FindChild("Crosshair_Base")};
    if (player) FindFirePoint();
}

// Finds the four parts that move apart, in the set that belongs to the chosen type.
void Crosshair::FindParts() {
    const std::string set = crosshairType == CrosshairType::Crosshair_01 ? kCornerSet : kSideSet;
    partA = Object().FindChild(kRecoil[0] + set);
    partB = Object().FindChild(kRecoil[1] + set);
    partC = Object().FindChild(kRecoil[2] + set);
    partD = Object().FindChild(kRecoil[3] + set);
}

// Listens to the right stick of the touch controls, where there are any.
void Crosshair::Start() {
    const Ref<AndroidInput> touch = GameMaster::gm ? GameMaster::gm->androidInput : nullptr;
    rightTouchRegion = touch ? touch->rightJoystick->GetComponent<TouchRegion>() : nullptr;
    if (!rightTouchRegion) return;
    rightTouchRegion->whenPressed.Add(*this, [this] { RightTouchRegionPressed(); });
    rightTouchRegion->whenReleased.Add(*this, [this] { RightTouchRegionReleased(); });
}

// Follows the mouse, or turns with the stick. It rests while its hero is away or out of control.
void Crosshair::Update() {
    isUnderPointer_ = false;
    if (!player) return;
    ShowCoopGlow();
    if (!player->IsActiveAndEnabled()) {
        SetPosition(kOutOfSight);
        return;
    }
    const bool canAim = player->isInControl && CurrentRoom();
    if (!canAim) return;

    if (DeveloperTools::automateLoading) player->usesPad = true;
    ShowPartsForDevice();
    isUnderPointer_ = !player->usesPad;
    FollowPointer();
    if (!firePoint || !firePoint->IsActive()) FindFirePoint();
    ReadStick();
    UpdateAim();
    if (!player->isLocalPlayer) lastPadInput = player->userControl->playerInput.aimDirection;
    if (player->usesPad) UpdatePosition(lastPadInput);
    ShowComboShields();
}

// Places the crosshair once more, because the camera has moved and shaken since.
void Crosshair::LateUpdate() {
    FollowPointer();
}

void Crosshair::FollowPointer() {
    if (isUnderPointer_) SetPosition(GetWorldPositionOnPlane(Input::Pointer(), 0));
}

// With two heroes each crosshair glows in the colour of its own.
void Crosshair::ShowCoopGlow() {
    if (!coopGlow) return;
    const bool isCoOp = SessionData::FindInstance()->IsCoOp();
    const bool isUpToDate = coopGlow->IsActiveSelf() == isCoOp;
    if (isUpToDate) return;
    coopGlow->SetActive(isCoOp);
    const Color color = player->playerIndex == 0 ? CommonTools::player1CoopColor : CommonTools::player2CoopColor;
    Tint(coopGlow, color.WithAlpha(kGlowAlpha));
    Tint(coopGlow->FindChild("Ring"), color);
}

// Only a player with a mouse sees the crosshair itself. The device may change at any time.
void Crosshair::ShowPartsForDevice() {
    const bool isShown = IsForMouse();
    for (const Ref<SceneObject>& part : mouseParts_) SetShown(part, isShown);
    for (const Ref<SceneObject>& part : {partA, partB, partC, partD}) SetShown(part, isShown && !isReloading_);
    if (crosshairBase && isReloading_) crosshairBase->SetActive(false);
    SetShown(reloadGraphic, isShown && isReloading_);
    if (player->usesPad && warningAnimator) warningAnimator->Object().SetActive(false);
    if (light_) light_->color.a = LightAlpha();
    if (IsForTrailers()) GameOptions::FindInstance()->toogleHitNumber = false;
}

float Crosshair::LightAlpha() const {
    if (player->usesPad) return 0;
    return IsForTrailers() ? kLightInTrailers : 1;
}

void Crosshair::ShowComboShields() {
    for (size_t i = 0; i < comboShieldDots.size(); ++i)
        comboShieldDots[i]->SetActive(int(i) < player->comboShieldCounter);
}

// Reads where the player points with the stick: the wanted aim, before any help.
void Crosshair::ReadStick() {
    rawAimInput = {player->controller->Axis("AimX"), player->controller->Axis("AimY")};
    padInput = rawAimInput;
    if (player->usesPad && padInput.Length() < aim_assist::kDeadZone) TurnRoundWithHero();
    if (DeveloperTools::automateLoading) { // nobody holds the stick
        rawAimInput = padInput = {1, 0};
        GameOptions::FindInstance()->aimAssistMode = Mode::Full;
    }
}

// When the hero turns round without aiming, the aim turns too.
void Crosshair::TurnRoundWithHero() {
    const bool runsTheOtherWay = player->movementInput * lastPadInput.x < 0;
    const bool keptItsSide = lastPadInput.x * prevLastPadInput.x > 0;
    if (runsTheOtherWay && keptItsSide) lastPadInput.x = -lastPadInput.x;
}

// Turns the aim of a stick toward where the player wants it, with as much help as he has chosen, and asks for shots.
void Crosshair::UpdateAim() {
    const Mode mode = GameOptions::FindInstance()->aimAssistMode;
    const bool isAssisted = player->usesPad && mode != Mode::Disabled;
    const bool isStickHeld = padInput.Length() > aim_assist::kDeadZone;
    if (!isStickHeld && mode == Mode::Full) padInput = rawAimInput = {}; // only where the hero runs or looks counts

    autoFireFire = false;
    AgeLock();

    if (!isStickHeld && !isAssisted) {
        TurnWithRun();
        return;
    }
    if (isAssisted) BendToEnemies(isStickHeld);
    RequestFire(isStickHeld);
    autoFireCooldown -= Time::UnscaledDelta();
    prevLastPadInput = lastPadInput;
    TurnAim(isStickHeld);
}

// The gun lets go of the locked enemy after a while, but not during a jump, for which the thumb that aims is needed.
void Crosshair::AgeLock() {
    previouslyTargetedEnemyTimer += Time::UnscaledDelta();
    timePreviousEnemyDead += Time::UnscaledDelta();
    if (player->jumpInput && IsLockFresh()) {
        previouslyTargetedEnemyTimer = 0;
        touchscreenKeepFiringTime = kKeepFiringTime;
    }
    touchscreenKeepFiringTime -= Time::UnscaledDelta();
}

// An enemy who may be aimed at, or the place where the locked one has just died.
struct Crosshair::Candidate : aim_assist::Shot {
    Ref<DamageableObjectEnemy> enemy;
    Vec2 middle;
    bool isFollowed = false; // he may leave the cone
    bool isInCone = false;
    bool isClear = false; // a shot at him hits nothing else
    bool isSafe = false;  // but doesn't hurt him
    Vec2 from;            // where the line of the shot begins
    Vec2 aim;             // the way from there to where the gun must point
    Vec2 meetingPlace;    // where he is when the shot arrives
};

struct Crosshair::Search {
    Mode mode;
    bool hasBoss;
    float cone; // degrees to each side of the stick's direction
    LayerMask mask;
    Vec2 center, arm, muzzle;             // of the hero and his gun
    float shotSpeed = 0, shotGravity = 0; // of what the gun in hand shoots

    Candidate best; // without an aim until one is found
    float bestScore = std::numeric_limits<float>::max();
};

// Bends the wanted aim toward the enemy whom the player most likely means.
void Crosshair::BendToEnemies(bool isStickHeld) {
    if (padInput == Vec2()) AimAhead();
    if (!firePoint) return;
    const Level& room = *World::FindInstance()->currentLevel;
    Search search = BeginSearch(room, isStickHeld);
    if (IsAimingAtNearest(search)) return;
    for (const Ref<DamageableObjectEnemy>& enemy : room.enemiesStartedOnlevelList) Consider(search, enemy);
    const bool hasFound = search.best.aim != Vec2();
    if (hasFound) AimAt(search.best);
}

// Without a stick that says more, the wanted aim is where the hero runs or looks.
void Crosshair::AimAhead() {
    const float run = player->movementInput;
    if (run == 0)
        padInput = {player->facingRight ? 1.f : -1.f, 0};
    else if (player->controller->IsHeld("Fire1"))
        padInput = {SideOf(run), 0};
    else
        padInput = {run, 0};
}

// Notes what is the same for all targets: how far off they may be, where the shot begins, and how the gun in hand
// shoots.
Crosshair::Search Crosshair::BeginSearch(const Level& room, bool isStickHeld) {
    if (!armRotation) armRotation = firePoint->GetComponentInParent<ArmRotation>();
    const Mode mode = GameOptions::FindInstance()->aimAssistMode;
    const bool isLocked = previouslyTargetedEnemy && IsLockFresh();
    const float cone = aim_assist::Cone(mode, !isStickHeld, room.HasBoss(), isLocked);

    Search search{mode, room.HasBoss(), cone, LayerMask{"Enemy"} | kWalls};
    search.center = player->playerCenter->Position();
    search.muzzle = firePoint->Position();
    search.arm = armRotation ? Vec2(armRotation->Position()) : search.muzzle;
    const auto& guns = player->playerWeaponController->firearms;
    if (guns.empty()) return search;
    const Firearm& gun = *guns[0];
    search.shotSpeed =
        gun.predictionSpeedOverride != 0 ? float(gun.predictionSpeedOverride) : float(gun.minSpeed + gun.maxSpeed) / 2;
    const Ref<Body> projectile = gun.ammo ? gun.ammo->GetComponent<Body>() : nullptr;
    if (projectile) search.shotGravity = -Physics::kGravity * projectile->gravityScale;
    return search;
}

// Whoever is too near to be a target is hit without help, and help for another one would lead the shot past him.
bool Crosshair::IsAimingAtNearest(const Search& search) const {
    const RayHit hit = Physics::Ray({search.center.x, search.arm.y}, padInput, aim_assist::kNearest, search.mask);
    const auto enemy = hit ? hit.collider->GetComponentInParent<DamageableObjectEnemy>() : nullptr;
    return enemy && !enemy->isDead && !IsLoot(enemy->damageInfo.source);
}

// Makes this enemy the search's best target if he can be hit, and lies better than those before him.
void Crosshair::Consider(Search& search, const Ref<DamageableObjectEnemy>& enemy) {
    const bool isGone = !enemy || enemy->isDead;
    if (isGone && !HasJustLost(enemy)) return;
    Candidate target;
    target.enemy = enemy;
    target.isLock = enemy == previouslyTargetedEnemy;
    target.isDeadLock = isGone;
    target.isFollowed = target.isLock && FollowsLock();
    target.isBreakable = enemy ? IsLoot(enemy->damageInfo.source) : isLockBreakable_;
    target.middle = isGone ? previouslyTargetedEnemyPosition : MiddleOf(*enemy);
    if (!IsMeant(search, target)) return;

    PredictShot(search, target);
    if (!target.isInCone && !target.isFollowed) return;
    TestShot(search, target);
    if (!target.isClear && enemy == previouslyFiredUponEnemy) previouslyFiredUponEnemy = nullptr;
    if (!IsWorthAShot(target)) return;

    const float score = aim_assist::Score(search.mode, target);
    if (score >= search.bestScore) return;
    if (target.distance < kTooNear) target.aim = {SideOf(target.middle.x - player->Position().x), 0};
    search.best = target;
    search.bestScore = score;
}

// For a moment the aim rests where the locked enemy has died.
bool Crosshair::HasJustLost(const Ref<DamageableObjectEnemy>& enemy) const {
    return enemy == previouslyTargetedEnemy && timePreviousEnemyDead < aim_assist::kDeadLockTime;
}

// Returns whether the target is in reach, and near enough to the direction in which the stick points.
bool Crosshair::IsMeant(const Search& search, const Candidate& target) const {
    const Vec2 way = target.middle - search.center;
    if (!aim_assist::IsInReach(way.Length(), search.hasBoss)) return false;
    const float degreesOff = aim_assist::AngleBetween(padInput, way);
    if (degreesOff > search.cone && !target.isFollowed) return false;
    if (degreesOff > kBreakableCone && target.isBreakable) return false;
    return target.isDeadLock || !HasTrait(target.enemy->damageInfo.source, Trait::IgnoredByAimAssist);
}

// Finds out where the gun must point, so that the shot meets a target that moves, although it falls on its way.
void Crosshair::PredictShot(const Search& search, Candidate& target) const {
    // Near enemies are aimed at from the shoulder, and still nearer ones from its height over the hero's middle, else
    // the muzzle would swing about them.
    const Vec2 gun = Lerp(search.arm, search.muzzle, FarFrom(kFromShoulder, search.arm, target.middle));
    const Vec2 aboveMiddle{search.center.x, search.arm.y};
    target.from = Lerp(aboveMiddle, gun, FarFrom(kFromMiddle, target.middle, search.center));

    const float flight = search.shotSpeed > 0 ? (gun - target.middle).Length() / search.shotSpeed : 0; // seconds
    const Vec2 lead = target.isDeadLock ? Vec2() : VelocityOf(*target.enemy) * flight;
    const Vec2 fall{0, 0.5f * search.shotGravity * flight * flight};
    const Vec2 way = target.middle - target.from;
    target.meetingPlace = target.middle + lead;
    target.aim = way + lead - fall;
    target.distance = way.Length();
    target.angle = aim_assist::AngleBetween(padInput, target.aim);
    target.isInCone = target.angle < search.cone;
}

// Finds out whether a shot at the target would reach it, and hurt it.
void Crosshair::TestShot(const Search& search, Candidate& target) const {
    const Vec2 way = target.middle - target.from;
    const RayHit hit = Physics::Ray(target.from, way, way.Length(), search.mask);
    target.isClear = CanShootHitObject(hit, search.hasBoss);
    target.isCovered = target.isDeadLock || !target.isClear;
    target.isSafe = !target.isCovered && (IsHidden(*hit.collider) || target.enemy->isInvulnerable);
}

bool Crosshair::IsWorthAShot(const Candidate& target) const {
    if (target.isDeadLock) return true;
    if (target.isClear) return !target.isSafe;
    return target.isLock && IsLockFresh(); // he has just gone behind a wall, and may come out again
}

// Takes the target's direction as the wanted aim, and locks on to it if nothing is in the way.
void Crosshair::AimAt(const Candidate& target) {
    padInput = target.aim.Unit();
    if (!target.isCovered) {
        previouslyTargetedEnemy = target.enemy;
        previouslyTargetedEnemyTimer = 0;
        isLockBreakable_ = target.isBreakable;
        if (target.isInCone) stickOnLock_ = rawAimInput;
    }
    if (!target.isDeadLock) { // he may be dead in the next frame
        timePreviousEnemyDead = 0;
        previouslyTargetedEnemyPosition = target.meetingPlace;
    }
}

// Fires by itself when the aim has come to rest where the stick points, or while a thumb holds the stick on the screen.
void Crosshair::RequestFire(bool isStickHeld) {
    const bool hasSettled = isStickHeld && IsNearWantedAim(lastPadInput) && IsNearWantedAim(prevLastPadInput);
    const bool isFullAssist = GameOptions::FindInstance()->aimAssistMode == Mode::Full;
    const bool isHeldByThumb = isFullAssist && isRightTouchRegionPressed && UsesTouch();
    if (hasSettled || isHeldByThumb) {
        autoFireFire = true;
        autoFireCooldown = kFireAgainTime;
        previouslyFiredUponEnemy = previouslyTargetedEnemy;
        touchscreenKeepFiringTime = kKeepFiringTime;
    } else if (touchscreenKeepFiringTime > 0) {
        autoFireFire = previouslyFiredUponEnemy && IsLockFresh() && !previouslyFiredUponEnemy->isNinjaContractTarget;
    }
}

// Returns whether an aim is close enough to the wanted one for a shot. The first shot needs the best aim.
bool Crosshair::IsNearWantedAim(Vec2 aim) const {
    float tolerance = kFirstShotTolerance;
    if (autoFireCooldown > 0) tolerance = kNextShotTolerance;
    if (player->playerWeaponController->hasChargingWeapon) tolerance = kAnyAim;
    return (padInput.Unit() - aim.Unit()).Length() < tolerance;
}

// Turns the aim toward the wanted one, slower when only the help turns it, and at once when it is far off.
void Crosshair::TurnAim(bool isStickHeld) {
    const float speed = isStickHeld ? kTurnSpeed : kIdleTurnSpeed;
    lastPadInput = aim_assist::Turn(lastPadInput, padInput, speed * Time::Delta(), kTurnGrowth);

    const bool isRhythm = GameData::FindInstance()->gameMode == GameData::GameMode::RhythmBased;
    const bool isOnOtherSide = padInput.x * lastPadInput.x < 0;
    const bool isFarOff = isStickHeld ? (padInput - lastPadInput).Length() > 1 : isOnOtherSide;
    if (isFarOff || (isStickHeld && isRhythm)) lastPadInput = padInput;
}

// Without help the aim of an idle stick goes slowly to where the hero runs, and at once when that is behind it.
void Crosshair::TurnWithRun() {
    if (!player->usesPad || player->movementInput == 0) return;
    const Vec2 run{player->movementInput, 0};
    const bool runsTheOtherWay = run.x * lastPadInput.x < 0;
    if (runsTheOtherWay)
        lastPadInput = run;
    else
        lastPadInput = aim_assist::Turn(lastPadInput, run, kRunTurnSpeed * Time::Delta(), kRunTurnGrowth);
}

// Finds where shots leave the gun in hand; of two guns, the first.
void Crosshair::FindFirePoint() {
    firePoint = player->Object().FindChild("FirePoint");
    const Ref<PlayerWeaponController> weapons = player->playerWeaponController;
    if (!weapons || weapons->firearms.empty()) return;
    const bool holdsTwo = weapons->firearms.size() >= 2;
    if (!firePoint || !firePoint->IsActive() || holdsTwo) firePoint = weapons->firearms[0]->firePoint;
}

// Puts the crosshair of a stick ahead of the gun, or at the same distance from the hero while he doesn't fight.
void Crosshair::UpdatePosition(Vec2 direction) {
    const Vec2 center = player->playerCenter->Position();
    const Vec2 muzzle = firePoint ? Vec2(firePoint->Position()) : center;
    const Ref<PlayerWeaponController> weapons = player->playerWeaponController;
    const bool isFighting = weapons && weapons->wasInCombatRecently();
    if (isFighting)
        SetPosition(muzzle + direction.Unit() * kAhead);
    else
        SetPosition(center + direction.Unit() * ((muzzle - center).Length() + kAhead));
}

// Returns whether a shot that hits this is worth it. In a boss's room everything is.
bool Crosshair::CanShootHitObject(const RayHit& objectHit, bool isBossLevel) {
    if (!objectHit) return false;
    const std::string_view layer = Layers::NameOf(objectHit.collider->Object().layer);
    return layer == "Enemy" || layer == "EnemyTrigger" || isBossLevel;
}

Vec3 Crosshair::GetWorldPositionOnPlane(Vec3 screenPosition, float z) {
    return CameraController::GetWorldPositionOnPlane(screenPosition, z);
}

// Applies the type and the colours, after the player has chosen others.
void Crosshair::OnValidate2() {
    if (ammoBar) ammoBar->color = ammoBarColor;
    const bool hasCorners = crosshairType == CrosshairType::Crosshair_01;
    for (const std::string name : kRecoil) {
        ShowColored(name + kCornerSet, hasCorners, crosshairColor.WithAlpha(recoilAlpha));
        ShowColored(name + kSideSet, !hasCorners, crosshairColor.WithAlpha(recoilAlpha));
    }
    FindParts();
    for (int type = 0; type < std::ssize(kBases); ++type)
        ShowColored(kBases[type], type == int(crosshairType), crosshairColor);
}

void Crosshair::ShowColored(std::string_view partName, bool isShown, Color color) const {
    const Ref<SceneObject> part = Object().FindChild(partName);
    Tint(part, color);
    SetShown(part, isShown);
}

// Moves the four parts apart: into the corners with the first type, else to the sides.
void Crosshair::setSpread(float spread) {
    if (crosshairType == CrosshairType::Crosshair_01) {
        const float distance = spread + 0.5f;
        PlacePart(partA, distance, distance);
        PlacePart(partB, -distance, distance);
        PlacePart(partC, -distance, -distance);
        PlacePart(partD, distance, -distance);
    } else {
        const float distance = spread + 1.2f;
        PlacePart(partA, -distance, 0);
        PlacePart(partB, distance, 0);
        PlacePart(partC, 0, distance);
        PlacePart(partD, 0, -distance);
    }
}

// Shows how full the clip is, and warns when it is nearly empty.
void Crosshair::UpdateAmmoBar(int ammo, int ammoMax, bool isReloading) {
    if (!IsForMouse() || !ammoBar) return;
    const bool isLow = float(ammoMax) * kLowAmmo > float(ammo) && !isReloading;
    ammoBar->fillAmount = float(ammo) / float(ammoMax);
    ammoBar->color = isLow ? kRed : ammoBarColor;
    if (warningAnimator) warningAnimator->Object().SetActive(isLow);
}

// Fills the bar while the gun is reloaded; `progress` goes from 0 to 1.
void Crosshair::updateReloading(float progress) {
    if (!IsForMouse() || !ammoBar) return;
    ammoBar->fillAmount = progress;
    ammoBar->color = kRed;
    if (warningAnimator) warningAnimator->Object().SetActive(false);
}

// Shows the sign for reloading in place of the crosshair, or the crosshair again.
void Crosshair::reloadingGraphic(bool active) {
    if (!IsForMouse()) return;
    isReloading_ = active;
    for (const Ref<SceneObject>& part : {crosshairBase, partA, partB, partC, partD}) SetShown(part, !isReloading_);
    SetShown(reloadGraphic, isReloading_);
}
COMPONENT(Crosshair)
