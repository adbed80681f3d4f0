// What a hero needs once a frame, apart from moving.
#include "combat/combo_system.h"
#include "common/current.h"
#include "common/layers.h"
#include "common/parts/lifetimes.h"
#include "common/position_history.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/input/input.h"
#include "engine/log.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "engine/time.h"
#include "hero/placing.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

namespace {
constexpr float kDeathShown = 1;       // seconds until a dead hero is gone
constexpr int64_t kBleedsAt = 30;      // percent of health
constexpr float kFellOut = 2;          // units below everything in the room
constexpr float kRoomSettles = 0.5f;   // seconds
constexpr float kHeart = 0.1f;         // units around a hero's middle
constexpr float kLongestInRock = 0.5f; // seconds
constexpr float kTooNear = 2;          // units: two heroes at rest make room
constexpr float kStepAsideSpeed = 4;   // units a second
constexpr float kSamePlace = 0.3f;     // units
constexpr float kDownhill = 1.7f;      // units from above the feet, in which ground must follow
}

// Called in each frame, for all about a hero that isn't done in fixed steps.
void PlatformerCharacter2D::Update() {
    if (!hasBeenInitialized) return;
    if (isInControl) FlipIfNeeded();
    if (isStomping) StompPlayer(); // which keeps him at full speed, or lands him
    RaycastShadow();
    if (isDead) timeIsDead += Time::Delta();
    const bool wasDeathShown = isDead && timeIsDead > kDeathShown;
    if (wasDeathShown)
        Object().SetActive(false);
    else
        UpdateWhileSeen();
}

// Called in each frame in which the hero is seen: while he lives, and for a moment after his death.
void PlatformerCharacter2D::UpdateWhileSeen() {
    UpdateMovementOnceAFrame();
    UpdateBlockedButtons();
    UpdateHealth();
    UpdateRecentlyConsumedInk(); // the number above him
    ReplaceSpritesDefault();     // if the player has changed the quality of light
    const bool isTimeStopped = Time::Scale() == 0;
    if (isTimeStopped) GameMaster::gm->StopPlayingPlayerShootingSound(); // no gun fires meanwhile
    UpdatePlace();
}

// What protects a hero runs out, and an item may drain him. His figure shows how he is.
void PlatformerCharacter2D::UpdateHealth() {
    UpdateProtection();
    ShowBloodOnFace();
    DrainWhenIdle();
    CheckBackFromDead(); // for the achievement of that name
    UpdateComboAura();
}

// Moves a hero who can't stay where he is, and then the marker above him.
void PlatformerCharacter2D::UpdatePlace() {
    ReturnWhoIsLost();
    KeepHeroesApart();
    if (!isDead) UpdateEntranceUpAssist(); // which slides him into an opening above
    ProcessRemotePosition();               // where a friend's device says that he is
    SetShown(coopMarker, SessionData::FindInstance()->IsCoOp() && !coopMarkerDisabled);
    UpdateCoOpMarkerPosition();
}

// Runs after every Update, so that the hero's powers still know that their charges come from a record.
void PlatformerCharacter2D::LateUpdate() {
    isBeingRestored = false;
    CheckAlignWithGround(); // before he is drawn where he was put
    HeroHealth::LateUpdate();
}

void PlatformerCharacter2D::ShowBloodOnFace() {
    const bool isBadlyHurt = playerData.Health * 100LL <= playerData.MaxHealth * kBleedsAt;
    SetShown(bloodOnFace, isBadlyHurt && !GameOptions::noBloodMode);
}

// A blocked button does nothing until the player has let go of it. While the game is paused, those for a jump and for
// reloading stay blocked: what is pressed then is meant for a window. Windows also block buttons themselves.
void PlatformerCharacter2D::UpdateBlockedButtons() {
    const bool isPaused = Time::IsPaused();
    blockJumpInput = isPaused || (blockJumpInput && controller->IsHeld("Jump"));
    blockReloadInput = isPaused || (blockReloadInput && controller->IsHeld("Reload"));
    blockUseInput = blockUseInput && controller->IsHeld("Use2");
}

// Brings back a hero who has fallen out of the room, or got into its rock.
void PlatformerCharacter2D::ReturnWhoIsLost() {
    const Ref<World> world = World::FindInstance();
    if (!world || !world->currentLevel || isDead) return;
    const bool hasRoomSettled = world->levelTimer > kRoomSettles;
    if (!hasRoomSettled) return;
    ReturnFromBelow(world->currentLevel->lowestColliderYPosition);
    ReturnOutOfRock(*world); // also who was put into it just now
}

// Whoever has fallen out of the room is put on the height of its lowest floor, about where he fell.
void PlatformerCharacter2D::ReturnFromBelow(float lowestFloor) {
    const bool hasFallenOut = Position().y < lowestFloor - kFellOut;
    if (!hasFallenOut) return;
    const float aboutWhereHeFell = Position().x + Random(-1.f, 1.f);
    PlaceHero(*this, {aboutWhereHeFell, lowestFloor});
}

bool PlatformerCharacter2D::IsStuckInRock() const {
    if (!isLocalPlayer) return false; // a friend's own device brings him back
    Ref<Collider> rock[1];
    return Physics::InCircle(playerCenter->Position(), kHeart, kWalls, rock) > 0;
}

// Whoever is stuck in solid rock for a while enters the room once more.
void PlatformerCharacter2D::ReturnOutOfRock(World& world) {
    timeInRock_ = IsStuckInRock() ? timeInRock_ + Time::Delta() : 0;
    if (timeInRock_ < kLongestInRock) return;
    timeInRock_ = 0;
    LogWarning("A hero stood in the rock of ", world.currentLevel->description.name, " at ", Position().x, ", ",
               Position().y);
    world.ComeInAgain(*this);
}

// Two heroes who rest at the same place make room: each of them steps aside, on his own device.
void PlatformerCharacter2D::KeepHeroesApart() {
    const SessionData& session = *SessionData::FindInstance();
    const bool isAtRest = isOnGround && movementInput == 0;
    if (!isLocalPlayer || !session.IsCoOp() || !isAtRest) return;
    const Ref<PlatformerCharacter2D>& other = session.activePlayers.at(size_t(1 - playerIndex));
    const Vec2 fromOther = Position() - other->Position();
    const bool isOtherInTheWay = fromOther.Length() <= kTooNear && IsInPlay(other) && other->movementInput == 0;
    if (isOtherInTheWay) StepAside(fromOther);
}

// Moves the hero away from the other one, by as much as he goes in a frame. At nearly the same place both devices must
// agree who goes where.
void PlatformerCharacter2D::StepAside(Vec2 fromOther) {
    const bool areAtSamePlace = std::abs(fromOther.x) < kSamePlace;
    const bool goesRight = areAtSamePlace ? playerIndex == 1 : fromOther.x > 0;
    const float speed = goesRight ? kStepAsideSpeed : -kStepAsideSpeed;
    const Vec2 step{speed * Time::Delta(), 0};
    if (IsSafeStep(step)) SetPosition(Position() + Vec3(step));
}

// Returns whether there is ground where this step leads, and neither a wall nor a trap.
bool PlatformerCharacter2D::IsSafeStep(Vec2 step) const {
    const Vec2 side = step.Unit();
    const float reach = std::abs(step.x) + initColliderSize.x / 2; // a frame may be long, and rock near
    const Vec2 next = Vec2(Position()) + step;
    const Vec2 aboveToes = next + Vec2(side.x * reach / 2, 1);
    if (!Physics::Ray(aboveToes, {0, -1}, kDownhill, kGround)) return false;
    if (Physics::Ray(playerCenter->Position(), side, reach, kWalls)) return false;
    return !IsBesideTrap(next);
}

// Returns where pick-ups fly to.
Vec3 PlatformerCharacter2D::GetCollectionPoint() const {
    return Position() + Vec3(facingRight ? 0.5f : -0.5f, initColliderSize.y / 6);
}

// Forgets the way that he has come, by which others follow him and aim at him.
void PlatformerCharacter2D::ClearPositionHistory() {
    if (Ref<PositionHistory> history = GetComponent<PositionHistory>()) history->ClearHistory();
}
