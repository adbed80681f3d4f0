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
constexpr Vec3 kAway{-1000, -1000};
constexpr float kAhead = 5;          // units from the gun to where the crosshair of a stick lies
constexpr float kBreakableCone = 35; // degrees: crates and gold are aimed at only on purpose
constexpr float kTooNear = 4;        // units: an enemy this near is shot at straight ahead
constexpr float kBossMemory = 0.5f;  // seconds over which a boss's speed is measured

constexpr float kFireAgain = 0.15f, kKeepFiring = 1.2f; // seconds
// How far the aim may still be from what is wanted when the gun fires, as a part of a circle's radius.
constexpr float kSettled = 0.04f, kStillSettled = 0.4f, kCharges = 10;
constexpr float kTurnSpeed = 2.5f * kPi, kIdleTurnSpeed = 0.85f * kPi, kRunTurnSpeed = 0.3f * kPi; // radians a second

constexpr float kGlow = 0.2f, kTrailerLight = 0.14f;
constexpr float kLow = 0.3f; // of a clip
constexpr Color kRed{1, 0, 0, 1};

constexpr const char* kBases[] = {"Crosshair_Base_01", "Crosshair_Base_02", "Crosshair_Base_03"};
constexpr const char* kRecoil[] = {"Croshair_Recoil_01", "Croshair_Recoil_02", "Croshair_Recoil_03",
                                   "Croshair_Recoil_04"};

void Tint(const Ref<SceneObject>& object, Color color) {
    if (Ref<SpriteRenderer> picture = object ? object->GetComponent<SpriteRenderer>() : nullptr) picture->color = color;
}
void Place(const Ref<SceneObject>& part, float x, float y) {
    if (part) part->SetLocalPosition({x, y});
}
float SideOf(float value) {
    return value < 0 ? -1.f : 1.f;
}

Vec2 MiddleOf(const DamageableObjectEnemy& enemy) {
    return enemy.thisCollider ? enemy.thisCollider->Center() : Vec2(enemy.Position());
}
Vec2 VelocityOf(const DamageableObjectEnemy& enemy) {
    const bool isBoss = DamageInfo::IsBossSource(enemy.damageInfo.source);
    const Ref<PositionHistory> history = isBoss ? enemy.GetComponent<PositionHistory>() : nullptr; // not his helpers
    if (!history) return enemy.averageVelocity;
    return Vec2(enemy.Position() - history->GetPosition(kBossMemory)) / kBossMemory;
}
}

bool Crosshair::UsesPad() const {
    return player && player->usesPad;
}

bool Crosshair::UsesTouch() const {
    const Ref<Controller> last = player ? player->controller->LastActive() : nullptr;
    return last && last->type == ControllerType::Custom;
}

bool Crosshair::IsForMouse() const {
    return !UsesPad() && !IsForTrailers();
}

bool Crosshair::IsLockFresh() const {
    return previouslyTargetedEnemyTimer < aim_assist::kLockTime;
}

void Crosshair::Created() {
    KeepAcrossScenes(Object());
    FindParts();
    light_ = GetComponentInChildren<Light2D>(kInactiveToo);
    mouseParts_ = {Object().FindChild("UICanvas"), Object().FindChild("Crosshair_Base")};
    if (player) FindFirePoint();
}

void Crosshair::FindParts() {
    const char* set = crosshairType == CrosshairType::Crosshair_01 ? "a" : "b";
    Ref<SceneObject>* parts[] = {&partA, &partB, &partC, &partD};
    for (size_t i = 0; i < 4; ++i) *parts[i] = Object().FindChild(std::string(kRecoil[i]) + set);
}

void Crosshair::Start() {
    const Ref<AndroidInput> touch = GameMaster::gm ? GameMaster::gm->androidInput : nullptr;
    rightTouchRegion = touch ? touch->rightJoystick->GetComponent<TouchRegion>() : nullptr;
    if (!rightTouchRegion) return;
    rightTouchRegion->whenPressed.Add(*this, [this] { RightTouchRegionPressed(); });
    rightTouchRegion->whenReleased.Add(*this, [this] { RightTouchRegionReleased(); });
}

void Crosshair::Update() {
    isUnderPointer_ = false;
    if (!player) return;
    ShowCoopGlow();
    if (!player->IsActiveAndEnabled()) return SetPosition(kAway);
    const Ref<World> world = World::FindInstance();
    if (!player->isInControl || !world || !world->currentLevel) return;
    if (DeveloperTools::automateLoading) player->usesPad = true;
    ShowParts();
    isUnderPointer_ = !player->usesPad;
    FollowPointer();
    if (!firePoint || !firePoint->IsActive()) FindFirePoint();
    ReadStick();
    UpdateAim();
    if (!player->isLocalPlayer) lastPadInput = player->userControl->playerInput.aimDirection;
    if (player->usesPad) UpdatePosition(lastPadInput);
    for (size_t i = 0; i < comboShieldDots.size(); ++i)
        comboShieldDots[i]->SetActive(int(i) < player->comboShieldCounter);
}

// Places the crosshair once more, because the camera has moved and shaken since.
void Crosshair::LateUpdate() {
    FollowPointer();
}

void Crosshair::FollowPointer() {
    if (isUnderPointer_) SetPosition(GetWorldPositionOnPlane(Input::Pointer(), 0));
}

void Crosshair::ShowCoopGlow() {
    if (!coopGlow) return;
    const bool isCoOp = SessionData::FindInstance()->IsCoOp();
    if (coopGlow->IsActiveSelf() == isCoOp) return;
    coopGlow->SetActive(isCoOp);
    const Color color = player->playerIndex == 0 ? CommonTools::player1CoopColor : CommonTools::player2CoopColor;
    Tint(coopGlow, color.WithAlpha(kGlow));
    Tint(coopGlow->FindChild("Ring"), color);
}

void Crosshair::ShowParts() {
    const bool isTrailer = IsForTrailers(), isShown = !player->usesPad && !isTrailer;
    for (const Ref<SceneObject>& part : mouseParts_) SetShown(part, isShown);
    for (const Ref<SceneObject>& part : {partA, partB, partC, partD}) SetShown(part, isShown && !isReloading_);
    if (crosshairBase && isReloading_) crosshairBase->SetActive(false);
    SetShown(reloadGraphic, isShown && isReloading_); // the device may change meanwhile
    if (player->usesPad && warningAnimator) warningAnimator->Object().SetActive(false);
    if (light_) light_->color.a = player->usesPad ? 0 : isTrailer ? kTrailerLight : 1;
    if (isTrailer) GameOptions::FindInstance()->toogleHitNumber = false;
}

void Crosshair::ReadStick() {
    padInput = rawAimInput = {player->controller->Axis("AimX"), player->controller->Axis("AimY")};
    // When the hero turns round without aiming, the aim turns too.
    const bool isTurning = player->movementInput * lastPadInput.x < 0 && lastPadInput.x * prevLastPadInput.x > 0;
    if (player->usesPad && padInput.Length() < aim_assist::kDeadZone && isTurning) lastPadInput.x = -lastPadInput.x;
    previouslyTargetedEnemyTimer += Time::UnscaledDelta();
    autoFireFire = false;
    if (!DeveloperTools::automateLoading) return;
    padInput = rawAimInput = {1, 0};
    GameOptions::FindInstance()->aimAssistMode = Mode::Full;
}

void Crosshair::UpdateAim() {
    const Mode mode = GameOptions::FindInstance()->aimAssistMode;
    const bool isStickActive = padInput.Length() > aim_assist::kDeadZone;
    if (player->jumpInput && IsLockFresh()) { // the thumb that aims is needed for the jump
        previouslyTargetedEnemyTimer = 0;
        touchscreenKeepFiringTime = kKeepFiring;
    }
    if (mode == Mode::Full && !isStickActive) padInput = rawAimInput = {};
    const bool isIdleAssist = player->usesPad && !isStickActive && mode != Mode::Disabled;
    timePreviousEnemyDead += Time::UnscaledDelta();
    touchscreenKeepFiringTime -= Time::UnscaledDelta();
    if (!isStickActive && !isIdleAssist) return TurnWithRun();
    if (player->usesPad && mode != Mode::Disabled) BendToEnemies(!isStickActive);
    RequestFire(isIdleAssist);
    autoFireCooldown -= Time::UnscaledDelta();
    prevLastPadInput = lastPadInput;
    TurnAim(isStickActive, isIdleAssist);
}

struct Crosshair::Search {
    Mode mode;
    bool hasBoss;
    float cone;
    LayerMask mask;
    Vec2 center, arm, muzzle;
    float speed = 0, gravity = 0;    // of what the gun in hand shoots
    Ref<DamageableObjectEnemy> lock; // as the frame began; the search only changes it at its end
    bool isLockFresh = false;
    bool followsLock = false; // wherever it goes, also out of the cone

    // The best candidate so far.
    float best = std::numeric_limits<float>::max();
    Vec2 aim, place;
    Ref<DamageableObjectEnemy> target;
    bool isCovered = false, isDeadLock = false, isBreakable = false, isInCone = false;
};

void Crosshair::BendToEnemies(bool isStickIdle) {
    if (padInput == Vec2()) AimAhead();
    if (!firePoint) return;
    if (!armRotation) armRotation = firePoint->GetComponentInParent<ArmRotation>();

    const Level& room = *World::FindInstance()->currentLevel;
    const Mode mode = GameOptions::FindInstance()->aimAssistMode;
    const bool isLocked = previouslyTargetedEnemy && IsLockFresh();
    Search search{mode, room.HasBoss(), aim_assist::Cone(mode, isStickIdle, room.HasBoss(), isLocked),
                  LayerMask{"Enemy"} | kWalls};
    search.lock = previouslyTargetedEnemy;
    search.isLockFresh = IsLockFresh();
    search.followsLock = isLocked && (rawAimInput - stickOnLock_).Length() < aim_assist::kDeadZone;
    search.center = player->playerCenter->Position();
    search.muzzle = firePoint->Position();
    search.arm = armRotation ? Vec2(armRotation->Position()) : search.muzzle;
    const auto& guns = player->playerWeaponController->firearms;
    if (!guns.empty()) {
        const Firearm& gun = *guns[0];
        search.speed = gun.predictionSpeedOverride != 0 ? float(gun.predictionSpeedOverride)
                                                        : float(gun.minSpeed + gun.maxSpeed) / 2;
        const Ref<Body> body = gun.ammo ? gun.ammo->GetComponent<Body>() : nullptr;
        if (body) search.gravity = -Physics::kGravity * body->gravityScale;
    }
    if (IsAimingAtNearest(search)) return;
    for (const Ref<DamageableObjectEnemy>& enemy : room.enemiesStartedOnlevelList) Consider(search, enemy);
    if (search.aim == Vec2()) return;
    padInput = search.aim.Unit();
    if (!search.isCovered) {
        previouslyTargetedEnemy = search.target;
        previouslyTargetedEnemyTimer = 0;
        isLockBreakable_ = search.isBreakable;
        if (search.isInCone) stickOnLock_ = rawAimInput;
    }
    if (search.isDeadLock) return;
    timePreviousEnemyDead = 0;
    previouslyTargetedEnemyPosition = search.place;
}

// Whoever is too near to be a target is hit without help, and help for another one would lead the shot past him.
bool Crosshair::IsAimingAtNearest(const Search& search) const {
    const RayHit hit = Physics::Ray({search.center.x, search.arm.y}, padInput, aim_assist::kNearest, search.mask);
    const auto enemy = hit ? hit.collider->GetComponentInParent<DamageableObjectEnemy>() : nullptr;
    return enemy && !enemy->isDead && !IsLoot(enemy->damageInfo.source);
}

void Crosshair::AimAhead() {
    const float run = player->movementInput;
    padInput = {run != 0 ? SideOf(run) : player->facingRight ? 1.f : -1.f, 0};
    if (run != 0 && !player->controller->IsHeld("Fire1")) padInput = {run, 0};
}

void Crosshair::Consider(Search& search, const Ref<DamageableObjectEnemy>& enemy) {
    const bool isLock = enemy == search.lock, isGone = !enemy || enemy->isDead;
    const bool isDeadLock = isGone && isLock && timePreviousEnemyDead < aim_assist::kDeadLockTime;
    if (isGone && !isDeadLock) return;
    const bool isBreakable = enemy ? IsLoot(enemy->damageInfo.source) : isLockBreakable_;
    const Vec2 place = isDeadLock ? previouslyTargetedEnemyPosition : MiddleOf(*enemy);
    const float distance = (place - search.center).Length();
    const float off = aim_assist::AngleBetween(padInput, place - search.center);
    const bool isFollowed = isLock && search.followsLock;
    if (!aim_assist::IsInReach(distance, search.hasBoss) || (off > search.cone && !isFollowed)) return;
    if (isBreakable && off > kBreakableCone) return;
    if (!isDeadLock && HasTrait(enemy->damageInfo.source, Trait::IgnoredByAimAssist)) return;

    // Near enemies are aimed at from the shoulder, and still nearer ones from its height over the hero's middle, else
    // the muzzle would swing about them.
    const Vec2 origin = Lerp(search.arm, search.muzzle, ((search.arm - place).Length() - 10) / 2);
    const float flight = search.speed > 0 ? (origin - place).Length() / search.speed : 0;
    const Vec2 from = Lerp({search.center.x, search.arm.y}, origin, (distance - 7) / 2);
    const Vec2 lead = isDeadLock ? Vec2() : VelocityOf(*enemy) * flight;
    const Vec2 way = place - from, aim = way + lead - Vec2(0, 0.5f * search.gravity * flight * flight);
    const float angle = aim_assist::AngleBetween(padInput, aim);
    if (angle >= search.cone && !isFollowed) return;

    const RayHit hit = Physics::Ray(from, way, way.Length(), search.mask);
    const bool isClear = CanShootHitObject(hit, search.hasBoss);
    if (!isClear && enemy && enemy == previouslyFiredUponEnemy) previouslyFiredUponEnemy = nullptr;
    if (!isDeadLock && isClear) {
        const Ref<InvisibleObject> cloak = hit.collider->GetComponentInParent<InvisibleObject>();
        if ((cloak && cloak->isHidden) || enemy->isInvulnerable) return;
    }
    const bool isCovered = isDeadLock || !isClear;
    if (!isDeadLock && !isClear && !(isLock && search.isLockFresh)) return;

    const float score =
        aim_assist::Score(search.mode, {way.Length(), angle, isCovered, isLock, isDeadLock, isBreakable});
    if (score >= search.best) return;
    search.best = score;
    search.aim = way.Length() < kTooNear ? Vec2(SideOf(place.x - player->Position().x), 0) : aim;
    search.place = place + lead;
    search.target = enemy;
    search.isCovered = isCovered;
    search.isDeadLock = isDeadLock;
    search.isBreakable = isBreakable;
    search.isInCone = angle < search.cone;
}

void Crosshair::RequestFire(bool isIdleAssist) {
    const Vec2 wanted = padInput.Unit();
    const float near = player->playerWeaponController->hasChargingWeapon ? kCharges
                       : autoFireCooldown > 0                            ? kStillSettled
                                                                         : kSettled;
    auto isNear = [&](Vec2 aim) { return (wanted - aim.Unit()).Length() < near; };
    const bool hasSettled = !isIdleAssist && isNear(lastPadInput) && isNear(prevLastPadInput);
    const bool isFull = GameOptions::FindInstance()->aimAssistMode == Mode::Full;
    if (hasSettled || (isFull && isRightTouchRegionPressed && UsesTouch())) {
        autoFireCooldown = kFireAgain;
        autoFireFire = true;
        previouslyFiredUponEnemy = previouslyTargetedEnemy;
        touchscreenKeepFiringTime = kKeepFiring;
    } else if (touchscreenKeepFiringTime > 0) {
        autoFireFire = previouslyFiredUponEnemy && IsLockFresh() && !previouslyFiredUponEnemy->isNinjaContractTarget;
    }
}

void Crosshair::TurnAim(bool isStickActive, bool isIdleAssist) {
    constexpr float kGrowth = 10;
    lastPadInput =
        aim_assist::Turn(lastPadInput, padInput, (isIdleAssist ? kIdleTurnSpeed : kTurnSpeed) * Time::Delta(), kGrowth);
    const bool isRhythm = GameData::FindInstance()->gameMode == GameData::GameMode::RhythmBased;
    const bool isFarOff = isIdleAssist ? padInput.x * lastPadInput.x < 0 : (padInput - lastPadInput).Length() > 1;
    if (isFarOff || (isStickActive && isRhythm)) lastPadInput = padInput;
}

void Crosshair::TurnWithRun() {
    constexpr float kGrowth = 3;
    if (!player->usesPad || player->movementInput == 0) return;
    const Vec2 run{player->movementInput, 0};
    lastPadInput =
        run.x * lastPadInput.x < 0 ? run : aim_assist::Turn(lastPadInput, run, kRunTurnSpeed * Time::Delta(), kGrowth);
}

void Crosshair::FindFirePoint() {
    const Ref<PlayerWeaponController> weapons = player->playerWeaponController;
    firePoint = player->Object().FindChild("FirePoint");
    const bool isElsewhere = !firePoint || !firePoint->IsActive() || (weapons && weapons->firearms.size() >= 2);
    if (isElsewhere && weapons && !weapons->firearms.empty()) firePoint = weapons->firearms[0]->firePoint;
}

void Crosshair::UpdatePosition(Vec2 direction) {
    const Vec2 center = player->playerCenter->Position(), muzzle = firePoint ? Vec2(firePoint->Position()) : center;
    const Ref<PlayerWeaponController> weapons = player->playerWeaponController;
    if (weapons && weapons->wasInCombatRecently())
        SetPosition(muzzle + direction.Unit() * kAhead);
    else
        SetPosition(center + direction.Unit() * ((muzzle - center).Length() + kAhead));
}

bool Crosshair::CanShootHitObject(const RayHit& objectHit, bool isBossLevel) {
    if (!objectHit) return false;
    const std::string_view layer = Layers::NameOf(objectHit.collider->Object().layer);
    return layer == "Enemy" || layer == "EnemyTrigger" || isBossLevel;
}

Vec3 Crosshair::GetWorldPositionOnPlane(Vec3 screenPosition, float z) {
    return CameraController::GetWorldPositionOnPlane(screenPosition, z);
}

void Crosshair::OnValidate2() {
    if (ammoBar) ammoBar->color = ammoBarColor;
    const int look = int(crosshairType);
    for (const char* name : kRecoil)
        for (const char* set : {"a", "b"}) {
            const Ref<SceneObject> part = Object().FindChild(std::string(name) + set);
            Tint(part, crosshairColor.WithAlpha(recoilAlpha));
            SetShown(part, (look == 0) == (*set == 'a'));
        }
    FindParts();
    for (int i = 0; i < 3; ++i) {
        const Ref<SceneObject> base = Object().FindChild(kBases[i]);
        Tint(base, crosshairColor);
        SetShown(base, i == look);
    }
}

void Crosshair::setSpread(float spread) {
    if (crosshairType == CrosshairType::Crosshair_01) {
        const float s = spread + 0.5f;
        Place(partA, s, s);
        Place(partB, -s, s);
        Place(partC, -s, -s);
        Place(partD, s, -s);
    } else {
        const float a = spread + 1.2f;
        Place(partA, -a, 0);
        Place(partB, a, 0);
        Place(partC, 0, a);
        Place(partD, 0, -a);
    }
}

void Crosshair::UpdateAmmoBar(int ammo, int ammoMax, bool isReloading) {
    if (!IsForMouse() || !ammoBar) return;
    const bool isLow = float(ammoMax) * kLow > float(ammo) && !isReloading;
    ammoBar->fillAmount = float(ammo) / float(ammoMax);
    ammoBar->color = isLow ? kRed : ammoBarColor;
    if (warningAnimator) warningAnimator->Object().SetActive(isLow);
}

void Crosshair::updateReloading(float progress) {
    if (!IsForMouse() || !ammoBar) return;
    ammoBar->fillAmount = progress;
    ammoBar->color = kRed;
    if (warningAnimator) warningAnimator->Object().SetActive(false);
}

void Crosshair::reloadingGraphic(bool active) {
    if (!IsForMouse()) return;
    isReloading_ = active;
    for (const Ref<SceneObject>& part : {crosshairBase, partA, partB, partC, partD}) SetShown(part, !active);
    SetShown(reloadGraphic, active);
}
COMPONENT(Crosshair)
