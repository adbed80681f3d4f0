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
constexpr float kAhead = 5;          // units from the gun to where the crosshair of a stick lies
constexpr float kBreakableCone = 35; // degrees: crates and gold are aimed at only on purpose
constexpr float kTooNear = 4;        // units: an enemy this near is shot at straight ahead
constexpr float kBossMemory = 0.5f;  // seconds over which a boss's speed is measured
constexpr aim_assist::Change kShoulderToMuzzle{10, 12}, kMiddleToGun{7, 9};

constexpr float kFireAgainTime = 0.15f, kKeepFiringTime = 1.2f; // seconds
// How far the aim may still be from the wanted one when the gun fires, as a part of a circle's radius.
constexpr float kFirstShotTolerance = 0.04f, kNextShotTolerance = 0.4f, kAnyAim = 10;
constexpr float kTurnSpeed = 2.5f * kPi, kIdleTurnSpeed = 0.85f * kPi, kRunTurnSpeed = 0.3f * kPi; // radians a second
constexpr float kAnyLength = 10; // more than an aim's length ever changes: only its angle takes time
constexpr float kFarOffAim = 1;  // from the wanted one, as a part of a circle's radius

constexpr float kGlowAlpha = 0.2f, kLightInTrailers = 0.14f;
constexpr float kLowAmmo = 0.3f;                            // of a clip
constexpr float kCornersAtRest = 0.5f, kSidesAtRest = 1.2f; // units from the middle to the parts, without spread
constexpr Color kRed{1, 0, 0, 1};

// By the CrosshairType.
constexpr std::string_view kBases[] = {"Crosshair_Base_01", "Crosshair_Base_02", "Crosshair_Base_03"};
constexpr const char* kSpreadParts[] = {"Croshair_Recoil_01", "Croshair_Recoil_02", "Croshair_Recoil_03",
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

Vec2 MiddleOf(const DamageableObjectEnemy& enemy) {
    return enemy.thisCollider ? enemy.thisCollider->Center() : Vec2(enemy.Position());
}

// A boss's velocity is measured over a longer time than that of others.
Vec2 VelocityOf(const DamageableObjectEnemy& enemy) {
    const bool isBoss = DamageInfo::IsBossSource(enemy.damageInfo.source); // and not one of his helpers
    const Ref<PositionHistory> history = isBoss ? enemy.GetComponent<PositionHistory>() : nullptr;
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

// Returns whether the player uses the controls on the screen now.
bool Crosshair::UsesTouch() const {
    if (!player) return false;
    const Ref<Controller> lastUsed = player->controller->LastActive();
    return lastUsed && lastUsed->type == ControllerType::Custom; // as the controls on the screen call themselves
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
    ammoDisplay_ = Object().FindChild("UICanvas");
    if (player) FindFirePoint();
}

// Finds the four parts that setSpread moves apart. The first type has a set for the corners, the others one for the
// sides, so this is called again when the type changes.
void Crosshair::FindParts() {
    const std::string set = crosshairType == CrosshairType::Crosshair_01 ? kCornerSet : kSideSet;
    partA = Object().FindChild(kSpreadParts[0] + set);
    partB = Object().FindChild(kSpreadParts[1] + set);
    partC = Object().FindChild(kSpreadParts[2] + set);
    partD = Object().FindChild(kSpreadParts[3] + set);
}

// Listens to the right stick of the touch controls, where there are any.
void Crosshair::Start() {
    const Ref<AndroidInput> touch = GameMaster::gm ? GameMaster::gm->androidInput : nullptr;
    rightTouchRegion = touch ? touch->rightJoystick->GetComponent<TouchRegion>() : nullptr;
    if (!rightTouchRegion) return;
    rightTouchRegion->whenPressed.Add(*this, [this] { RightTouchRegionPressed(); });
    rightTouchRegion->whenReleased.Add(*this, [this] { RightTouchRegionReleased(); });
}

// The crosshair goes where the player aims. It rests while its hero is away or out of control.
void Crosshair::Update() {
    isUnderPointer_ = false; // until FollowAim puts it there
    if (!player) return;
    ShowCoopGlow();
    if (!player->IsActiveAndEnabled())
        SetPosition(kOutOfSight);
    else if (player->isInControl && CurrentRoom())
        UpdateInPlay();
}

// Called in each frame in which the hero is under control.
void Crosshair::UpdateInPlay() {
    ApplyDeveloperModes(); // first, because they may choose a pad and its help
    ShowPartsForDevice();
    const bool isGunGone = !firePoint || !firePoint->IsActive(); // he has another one in hand
    if (isGunGone) FindFirePoint();
    UpdateAim();
    FollowAim();
    ShowComboShields();
}

// Brings the aim of a stick (`lastPadInput`) up to date, also while the player uses his mouse: he may take up his pad
// at any time. A friend aims on his own device, and what that says counts instead.
void Crosshair::UpdateAim() {
    AimAndFireByStick();
    if (!player->isLocalPlayer) lastPadInput = player->userControl->playerInput.aimDirection;
}

// Puts the crosshair under the mouse, or where the stick has turned the aim (`lastPadInput`).
void Crosshair::FollowAim() {
    isUnderPointer_ = !player->usesPad;
    if (isUnderPointer_)
        FollowPointer();
    else
        UpdatePosition(lastPadInput);
}

// For developers only: replaces options while they record a trailer, which shows no hit numbers, or let the game play
// by itself (`automateLoading`). Then nobody aims, so the hero does it like a pad with full help.
void Crosshair::ApplyDeveloperModes() {
    GameOptions& options = *GameOptions::FindInstance();
    if (IsForTrailers()) options.toogleHitNumber = false;
    if (DeveloperTools::automateLoading) {
        player->usesPad = true;
        options.aimAssistMode = Mode::Full;
    }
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

// Only who has a mouse sees crosshair, clip and light. Called in each frame, because the device may change.
void Crosshair::ShowPartsForDevice() {
    ShowParts();
    SetShown(ammoDisplay_, IsForMouse());
    if (player->usesPad && warningAnimator) warningAnimator->Object().SetActive(false); // else UpdateAmmoBar decides
    if (light_) light_->color.a = LightAlpha();
}

// While the gun is reloaded, a sign for that takes the place of the crosshair.
void Crosshair::ShowParts() {
    const bool isShown = IsForMouse();
    for (const Ref<SceneObject>& part : {crosshairBase, partA, partB, partC, partD})
        SetShown(part, isShown && !isReloading_);
    SetShown(reloadGraphic, isShown && isReloading_);
}

float Crosshair::LightAlpha() const {
    if (player->usesPad) return 0;
    return IsForTrailers() ? kLightInTrailers : 1;
}

void Crosshair::ShowComboShields() {
    for (size_t i = 0; i < comboShieldDots.size(); ++i)
        comboShieldDots[i]->SetActive(int(i) < player->comboShieldCounter);
}

// Lets the player's stick turn the aim, with help toward enemies if he has chosen that, and the gun fire by itself.
void Crosshair::AimAndFireByStick() {
    ReadStick();
    UpdateLockTimes();
    if (player->usesPad && !IsStickHeld()) MirrorAimWithHero();
    const bool isAssisted = player->usesPad && GameOptions::FindInstance()->aimAssistMode != Mode::Disabled;
    if (isAssisted)
        AimWithHelp();
    else if (IsStickHeld())
        FollowWantedAim(rawAimInput);
    else
        RestAim();
}

// Returns whether the player aims with the stick. One that is let go of never stands quite in its middle.
bool Crosshair::IsStickHeld() const {
    return rawAimInput.Length() > aim_assist::kDeadZone;
}

// Turns the aim toward the wanted one, and lets the gun fire by itself when it is near enough to that.
void Crosshair::FollowWantedAim(Vec2 wantedAim) {
    padInput = wantedAim; // which both steps ask for
    DecideToFire();       // first, by the aim that the player sees
    TurnAim();
}

// Nobody aims, so the gun doesn't fire by itself.
void Crosshair::RestAim() {
    autoFireFire = false;
    if (player->usesPad && player->movementInput != 0) LevelAimWithRun();
}

// Notes in `rawAimInput` how the player holds the stick that aims. With full help a stick at rest says nothing at all:
// where the hero runs or looks counts instead.
void Crosshair::ReadStick() {
    rawAimInput = {player->controller->Axis("AimX"), player->controller->Axis("AimY")};
    if (DeveloperTools::automateLoading) rawAimInput = {1, 0}; // as if somebody held it
    const bool isAtRest = rawAimInput.Length() <= aim_assist::kDeadZone;
    if (isAtRest && GameOptions::FindInstance()->aimAssistMode == Mode::Full) rawAimInput = {};
}

// When the hero turns round without aiming, his aim goes along to the other side, as high as it was. An aim that has
// changed sides in the last frame stays there.
void Crosshair::MirrorAimWithHero() {
    Vec2& aim = lastPadInput;
    const Vec2 aimBefore = prevLastPadInput; // a frame ago
    const bool isAimBehindHim = player->movementInput * aim.x < 0;
    const bool wasOnThisSide = aimBefore.x * aim.x > 0;
    if (isAimBehindHim && wasOnThisSide) aim.x = -aim.x;
}

// For some time the aim prefers the enemy whom it went to last, and the gun fires on at him. The thumb that jumps is
// the one that aims, so until it is back these times begin anew.
void Crosshair::UpdateLockTimes() {
    const float seconds = Time::UnscaledDelta();
    previouslyTargetedEnemyTimer += seconds; // since the aim last went to him
    timePreviousEnemyDead += seconds;        // since it last went to him alive
    const bool isThumbAway = player->jumpInput && IsLockFresh();
    if (isThumbAway) {
        previouslyTargetedEnemyTimer = 0;
        touchscreenKeepFiringTime = kKeepFiringTime;
    }
    touchscreenKeepFiringTime -= seconds; // left to fire on at him
}

// An enemy who may be aimed at, or the place where the locked one has just died.
struct Crosshair::Candidate : aim_assist::Shot {
    Ref<DamageableObjectEnemy> enemy;
    Vec2 middle;
    bool isPointedAt = false; // by the player's stick, more or less
    bool isFollowed = false;  // the aim stays on him, also when the stick doesn't point at him
    Vec2 shotBegins;          // where the line of the shot begins
    Vec2 aim;                 // the way from there to where the gun must point
    Vec2 meetingPlace;        // where he is when the shot arrives
};

struct Crosshair::Search {
    Mode mode = Mode::Disabled;
    bool hasBoss = false;
    Vec2 wanted;    // where the player points
    float cone = 0; // degrees to each side of that
    LayerMask mask = LayerMask{"Enemy"} | kWalls;
    Vec2 center, shoulder, muzzle;        // of the hero and his gun
    float shotSpeed = 0, shotGravity = 0; // of what the gun in hand shoots; the second pulls it down
    Vec2 Chest() const { return {center.x, shoulder.y}; }
    Vec2 GunToward(Vec2 enemy) const;     // where a shot at him is taken to leave the gun
    Vec2 BeginOfLineTo(Vec2 enemy) const; // on which he is aimed at
    float SecondsOfFlight(Vec2 enemy) const;
    void FindAimAt(Candidate& target) const;
    void CompareWithStick(Candidate& target) const;
    void MeasureShots(const Firearm& gun);
    void Offer(const Candidate& target);

    std::optional<Candidate> best;
    float bestScore = std::numeric_limits<float>::max();
};

// Lets the aim go to the enemy whom the player most likely means, or else where he points.
void Crosshair::AimWithHelp() {
    const Vec2 pointed = PointedDirection();
    const std::optional<Candidate> target = FindTarget(pointed);
    if (target) NoteTarget(*target); // first, because the gun fires on at the enemy noted here
    FollowWantedAim(target ? AimAt(*target) : pointed);
}

// Returns the enemy in whose direction the player most likely points, or none.
std::optional<Crosshair::Candidate> Crosshair::FindTarget(Vec2 pointed) {
    if (!firePoint) return {};
    const Level& room = *World::FindInstance()->currentLevel;
    Search search = BeginSearch(room, pointed);
    if (PointsAtSomebodyNear(search)) return {}; // who is hit without help
    ConsiderEnemies(search, room);
    return search.best;
}

// Returns where the player points with his stick. When that says nothing at all, it is where the hero runs or looks.
Vec2 Crosshair::PointedDirection() const {
    if (rawAimInput != Vec2()) return rawAimInput;
    const float runs = player->movementInput; // -1, 0 or 1
    const float looks = player->facingRight ? 1.f : -1.f;
    return {runs != 0 ? runs : looks, 0};
}

// Notes what is the same for all targets: how far off they may be, where the shot begins, and how the gun in hand
// shoots.
Crosshair::Search Crosshair::BeginSearch(const Level& room, Vec2 wanted) {
    const bool isLocked = previouslyTargetedEnemy && IsLockFresh();
    Search search;
    search.mode = GameOptions::FindInstance()->aimAssistMode;
    search.hasBoss = room.HasBoss();
    search.wanted = wanted;
    search.cone = aim_assist::Cone(search.mode, !IsStickHeld(), search.hasBoss, isLocked);
    search.center = player->playerCenter->Position();
    search.muzzle = firePoint->Position();
    search.shoulder = FindShoulder();
    const auto& guns = player->playerWeaponController->firearms;
    if (!guns.empty()) search.MeasureShots(*guns[0]); // the second one of a pair shoots alike
    return search;
}

// Returns where the arm with the gun begins. For a gun without an arm that is its muzzle.
Vec2 Crosshair::FindShoulder() {
    if (!armRotation) armRotation = firePoint->GetComponentInParent<ArmRotation>();
    return armRotation ? armRotation->Position() : firePoint->Position();
}

// Finds out how fast the gun's shots fly, and how fast they fall.
void Crosshair::Search::MeasureShots(const Firearm& gun) {
    const bool hasGivenSpeed = gun.predictionSpeedOverride != 0;
    shotSpeed = hasGivenSpeed ? float(gun.predictionSpeedOverride) : float(gun.minSpeed + gun.maxSpeed) / 2;
    const Ref<Body> projectile = gun.ammo ? gun.ammo->GetComponent<Body>() : nullptr;
    if (projectile) shotGravity = Physics::kGravity * projectile->gravityScale;
}

// Whoever is too near to be a target is hit without help, and help for another one would lead the shot past him.
bool Crosshair::PointsAtSomebodyNear(const Search& search) {
    const RayHit hit = Physics::Ray(search.Chest(), search.wanted, aim_assist::kNearest, search.mask);
    const auto enemy = hit ? hit.collider->GetComponentInParent<DamageableObjectEnemy>() : nullptr;
    return enemy && !enemy->isDead && !IsLoot(enemy->damageInfo.source);
}

// Considers each enemy of the room who lives, and the place where the one whom the player aimed at has just died.
void Crosshair::ConsiderEnemies(Search& search, const Level& room) {
    for (const Ref<DamageableObjectEnemy>& enemy : room.enemiesStartedOnlevelList) {
        const bool isAlive = enemy && !enemy->isDead;
        if (isAlive)
            Consider(search, DescribeEnemy(enemy));
        else if (HasJustLost(enemy))
            Consider(search, DescribeLostTarget());
    }
}

// Offers the target to the search if the player may mean it, and a shot could hit it.
void Crosshair::Consider(Search& search, Candidate target) {
    if (!IsMeant(search, target)) return;
    search.FindAimAt(target);
    search.CompareWithStick(target); // the aim may be far ahead of him, where the player doesn't point
    const bool isAimMeant = target.isPointedAt || target.isFollowed;
    if (!isAimMeant) return;
    const Outcome outcome = OutcomeOfShot(search, target);
    if (outcome == Outcome::Blocked) NoteCover(target);
    if (MayBeAimedAt(target, outcome)) search.Offer(target);
}

// Something is in the way to the target. So the gun stops firing at it by itself, or it would go on hitting that.
void Crosshair::NoteCover(Candidate& target) {
    target.cantBeHit = true;
    if (previouslyFiredUponEnemy == target.enemy) previouslyFiredUponEnemy = nullptr;
}

// Keeps the target if it is better than the best one so far.
void Crosshair::Search::Offer(const Candidate& target) {
    const float score = aim_assist::Score(mode, target);
    if (score >= bestScore) return;
    best = target;
    bestScore = score;
}

// For a moment the aim rests where the locked enemy has died.
bool Crosshair::HasJustLost(const Ref<DamageableObjectEnemy>& enemy) const {
    return enemy == previouslyTargetedEnemy && timePreviousEnemyDead < aim_assist::kDeadLockTime;
}

// Notes what the aim needs to know of an enemy who lives.
Crosshair::Candidate Crosshair::DescribeEnemy(const Ref<DamageableObjectEnemy>& enemy) const {
    Candidate target;
    target.enemy = enemy;
    target.isLock = enemy == previouslyTargetedEnemy;
    target.isFollowed = target.isLock && FollowsLock();
    target.isBreakable = IsLoot(enemy->damageInfo.source);
    target.middle = MiddleOf(*enemy);
    return target;
}

// Describes the locked enemy by what was noted of him while he lived, because he may be destroyed by now.
Crosshair::Candidate Crosshair::DescribeLostTarget() const {
    Candidate target;
    target.enemy = previouslyTargetedEnemy;
    target.isLock = true;
    target.isDeadLock = true;
    target.cantBeHit = true; // because he is dead
    target.isFollowed = FollowsLock();
    target.isBreakable = isLockBreakable_;
    target.middle = previouslyTargetedEnemyPosition;
    return target;
}

// Returns whether the target is in reach, and near enough to the direction in which the stick points. An enemy whom the
// aim already follows may be in any direction. But crates and gold must be pointed at, even then.
bool Crosshair::IsMeant(const Search& search, const Candidate& target) const {
    const Vec2 way = target.middle - search.center;
    if (!aim_assist::IsInReach(way.Length(), search.hasBoss)) return false;
    const float degreesOff = aim_assist::AngleBetween(search.wanted, way);
    if (degreesOff > search.cone && !target.isFollowed) return false;
    if (degreesOff > kBreakableCone && target.isBreakable) return false;
    if (target.isDeadLock) return true; // the aim was on him already, and he may be destroyed by now
    return !HasTrait(target.enemy->damageInfo.source, Trait::IgnoredByAimAssist);
}

// Near enemies are aimed at from the shoulder instead of the muzzle, which would swing about them.
Vec2 Crosshair::Search::GunToward(Vec2 enemy) const {
    return aim_assist::ChooseByDistance((shoulder - enemy).Length(), kShoulderToMuzzle, shoulder, muzzle);
}

// The nearest enemies are aimed at from the hero's middle, at the height of his shoulder.
Vec2 Crosshair::Search::BeginOfLineTo(Vec2 enemy) const {
    return aim_assist::ChooseByDistance((enemy - center).Length(), kMiddleToGun, Chest(), GunToward(enemy));
}

// Returns how long a shot at the enemy is on its way.
float Crosshair::Search::SecondsOfFlight(Vec2 enemy) const {
    const float distance = (GunToward(enemy) - enemy).Length();
    return shotSpeed > 0 ? distance / shotSpeed : 0;
}

// Works out how the gun must point to hit the target: ahead of one that moves, and above it when shots fall.
void Crosshair::Search::FindAimAt(Candidate& target) const {
    target.shotBegins = BeginOfLineTo(target.middle);
    const Vec2 wayToTarget = target.middle - target.shotBegins;
    target.distance = wayToTarget.Length();

    const float seconds = SecondsOfFlight(target.middle);
    const Vec2 moveOfTarget = target.isDeadLock ? Vec2() : VelocityOf(*target.enemy) * seconds;
    const float fallOfShot = 0.5f * shotGravity * seconds * seconds;
    target.meetingPlace = target.middle + moveOfTarget;
    target.aim = wayToTarget + moveOfTarget;
    target.aim.y += fallOfShot;
}

// Notes how far the aim at the target is from where the player points.
void Crosshair::Search::CompareWithStick(Candidate& target) const {
    target.angle = aim_assist::AngleBetween(wanted, target.aim);
    target.isPointedAt = target.angle < cone;
}

// Returns what a shot straight at the target would do now. An enemy in front of it is as good as the target.
Crosshair::Outcome Crosshair::OutcomeOfShot(const Search& search, const Candidate& target) const {
    const Vec2 way = target.middle - target.shotBegins;
    const RayHit firstInTheWay = Physics::Ray(target.shotBegins, way, way.Length(), search.mask);
    if (!CanShootHitObject(firstInTheWay, search.hasBoss)) return Outcome::Blocked;
    if (target.isDeadLock) return Outcome::Hurts; // nobody is left who could be safe from it
    const bool isHarmless = IsHidden(*firstInTheWay.collider) || target.enemy->isInvulnerable;
    return isHarmless ? Outcome::Harmless : Outcome::Hurts;
}

// Returns whether the aim may go to the target, although a shot might not hurt him now.
bool Crosshair::MayBeAimedAt(const Candidate& target, Outcome outcome) const {
    if (target.isDeadLock) return true;
    if (outcome == Outcome::Blocked) return target.isLock && IsLockFresh(); // he may soon come out again
    return outcome == Outcome::Hurts;
}

// Returns the aim that hits the target. Somebody close to the gun is shot at straight ahead.
Vec2 Crosshair::AimAt(const Candidate& target) const {
    const bool isClose = target.distance < kTooNear;
    const Vec2 ahead{SideOf(target.middle.x - player->Position().x), 0};
    return isClose ? ahead : target.aim.Unit();
}

// Notes whom the aim goes to, for the frames that follow.
void Crosshair::NoteTarget(const Candidate& target) {
    if (!target.cantBeHit) LockOnTo(target); // else he was locked before, and isn't for much longer
    if (!target.isDeadLock) NoteWhereShotMeets(target);
}

// If the target dies before the next frame, the aim rests for a moment where the shot would have met him. So the time
// since his death counts from the last frame in which he lived.
void Crosshair::NoteWhereShotMeets(const Candidate& target) {
    previouslyTargetedEnemyPosition = target.meetingPlace;
    timePreviousEnemyDead = 0;
}

// The aim prefers this target from now on. It follows him wherever he goes, until the player holds his stick otherwise
// than when he last pointed at him (FollowsLock).
void Crosshair::LockOnTo(const Candidate& target) {
    previouslyTargetedEnemy = target.enemy;
    previouslyTargetedEnemyTimer = 0;
    isLockBreakable_ = target.isBreakable;
    if (target.isPointedAt) stickOnLock_ = rawAimInput;
}

// Decides whether the gun fires by itself in this frame (`autoFireFire`): when the player has aimed or holds a thumb on
// the screen for it, and for a moment after that.
void Crosshair::DecideToFire() {
    const bool hasPlayerAimed = IsStickHeld() && HasAimSettled();
    const bool isToldToFire = hasPlayerAimed || FiresByThumb();
    if (isToldToFire) AllowFiringOn();
    autoFireFire = isToldToFire || MayKeepFiring();
    autoFireCooldown -= Time::UnscaledDelta(); // in which a worse aim is good enough
}

// Called whenever the player lets the gun fire. For some time it then fires on at the locked enemy even when nobody
// aims, and for a moment a worse aim is good enough.
void Crosshair::AllowFiringOn() {
    previouslyFiredUponEnemy = previouslyTargetedEnemy;
    touchscreenKeepFiringTime = kKeepFiringTime;
    autoFireCooldown = kFireAgainTime;
}

// With full help the gun fires as long as a thumb is on the right stick of the screen, wherever that points.
bool Crosshair::FiresByThumb() const {
    const bool isFullAssist = GameOptions::FindInstance()->aimAssistMode == Mode::Full;
    return isFullAssist && isRightTouchRegionPressed && UsesTouch();
}

// Returns whether the aim is where it is wanted, and was there a frame ago.
bool Crosshair::HasAimSettled() const {
    return IsNearWantedAim(lastPadInput) && IsNearWantedAim(prevLastPadInput);
}

// When nobody aims any more, the gun fires on at the same enemy, unless a contract wants him killed in melee.
bool Crosshair::MayKeepFiring() const {
    const bool isTimeLeft = touchscreenKeepFiringTime > 0;
    return isTimeLeft && previouslyFiredUponEnemy && IsLockFresh() && !previouslyFiredUponEnemy->isNinjaContractTarget;
}

// Returns whether an aim is close enough to the wanted one (`padInput`) for a shot.
bool Crosshair::IsNearWantedAim(Vec2 aim) const {
    return (padInput.Unit() - aim.Unit()).Length() < AimTolerance();
}

// The first shot needs the best aim. A gun that must charge may begin with that wherever it points.
float Crosshair::AimTolerance() const {
    if (player->playerWeaponController->hasChargingWeapon) return kAnyAim;
    const bool hasJustFired = autoFireCooldown > 0;
    return hasJustFired ? kNextShotTolerance : kFirstShotTolerance;
}

// Turns the present aim (`lastPadInput`) toward the wanted one (`padInput`), slower when only the help turns it.
void Crosshair::TurnAim() {
    const float speed = IsStickHeld() ? kTurnSpeed : kIdleTurnSpeed;
    const Vec2 before = lastPadInput, wanted = padInput;
    const Vec2 turned = aim_assist::Turn(before, wanted, speed * Time::Delta(), kAnyLength);
    lastPadInput = MustJumpToWantedAim(turned) ? wanted : turned;
    prevLastPadInput = before; // for HasAimSettled
}

// Turning takes time, so an aim that would still be far off after this frame (`turned`) goes to the wanted one
// (`padInput`) at once. While the player holds no stick, it does so only to get to the hero's other side.
bool Crosshair::MustJumpToWantedAim(Vec2 turned) const {
    const bool isOnOtherSide = padInput.x * turned.x < 0;
    if (!IsStickHeld()) return isOnOtherSide;
    const bool isStillFarOff = (padInput - turned).Length() > kFarOffAim;
    return isStillFarOff || IsRhythmGame(); // there he must meet the beat
}

// Called while the hero runs and nobody aims. Slowly the aim becomes level, ahead of him; at once if it is behind him.
void Crosshair::LevelAimWithRun() {
    const Vec2 run{player->movementInput, 0};
    const bool isBehindHim = run.x * lastPadInput.x < 0;
    if (isBehindHim)
        lastPadInput = run;
    else
        lastPadInput = aim_assist::Turn(lastPadInput, run, kRunTurnSpeed * Time::Delta(), kAnyLength);
}

// Finds where shots leave the gun in hand; of a pair, the first gun. When the hero holds one gun, that is the first
// such place among his parts, unless it is hidden. Else the gun itself is asked.
void Crosshair::FindFirePoint() {
    const Ref<PlayerWeaponController> weapons = player->playerWeaponController;
    const size_t gunsInHand = weapons ? weapons->firearms.size() : 0;
    const Ref<SceneObject> firstFound = player->Object().FindChild("FirePoint");
    const bool isOfGunInHand = gunsInHand == 1 && firstFound && firstFound->IsActive();
    const bool mustAskGun = gunsInHand > 0 && !isOfGunInHand;
    firePoint = mustAskGun ? weapons->firearms[0]->firePoint : firstFound;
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

// Returns whether the aim may go to an enemy when a shot at him meets this object first. That must be an enemy, too,
// and no cover. In a boss's room nothing counts as cover.
bool Crosshair::CanShootHitObject(const RayHit& objectHit, bool isBossLevel) {
    if (!objectHit) return false;
    if (isBossLevel) return true;
    const std::string_view layer = Layers::NameOf(objectHit.collider->Object().layer);
    return layer == "Enemy" || layer == "EnemyTrigger";
}

Vec3 Crosshair::GetWorldPositionOnPlane(Vec3 screenPosition, float z) {
    return CameraController::GetWorldPositionOnPlane(screenPosition, z);
}

// Called after the player has chosen another type or colour of the crosshair in the settings.
void Crosshair::OnValidate2() {
    if (ammoBar) ammoBar->color = ammoBarColor;
    ShowChosenType();
    FindParts(); // each type has others
}

// Shows the parts of the chosen type in the chosen colour, and hides those of the others.
void Crosshair::ShowChosenType() const {
    const bool hasCorners = crosshairType == CrosshairType::Crosshair_01;
    for (const std::string name : kSpreadParts) {
        ShowColored(name + kCornerSet, hasCorners, crosshairColor.WithAlpha(recoilAlpha));
        ShowColored(name + kSideSet, !hasCorners, crosshairColor.WithAlpha(recoilAlpha));
    }
    const std::string_view chosenBase = kBases[Index(crosshairType)];
    for (const std::string_view base : kBases) ShowColored(base, base == chosenBase, crosshairColor);
}

void Crosshair::ShowColored(std::string_view partName, bool isShown, Color color) const {
    const Ref<SceneObject> part = Object().FindChild(partName);
    Tint(part, color);
    SetShown(part, isShown);
}

// Moves the four parts apart: with the first type into the corners, else to the left and right, up and down.
void Crosshair::setSpread(float spread) {
    if (crosshairType == CrosshairType::Crosshair_01)
        PlaceInCorners(kCornersAtRest + spread);
    else
        PlaceAtSides(kSidesAtRest + spread);
}

void Crosshair::PlaceInCorners(float distance) const {
    PlacePart(partA, distance, distance);
    PlacePart(partB, -distance, distance);
    PlacePart(partC, -distance, -distance);
    PlacePart(partD, distance, -distance);
}

void Crosshair::PlaceAtSides(float distance) const {
    PlacePart(partA, -distance, 0);
    PlacePart(partB, distance, 0);
    PlacePart(partC, 0, distance);
    PlacePart(partD, 0, -distance);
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
    isReloading_ = active;
    ShowParts();
}
COMPONENT(Crosshair)
