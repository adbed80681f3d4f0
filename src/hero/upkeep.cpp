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
constexpr float kDeathShown = 1;                      // seconds until a dead hero is gone
constexpr int64_t kBleedsAt = 30;                     // percent of health
constexpr float kFellOut = 2;                         // units below everything in the room
constexpr float kRoomSettles = 0.5f;                  // seconds
constexpr float kHeart = 0.1f, kLongestInRock = 0.5f; // units, seconds
constexpr float kTooNear = 2, kStepAside = 4;         // units, units a second: two heroes at rest make room
constexpr float kSamePlace = 0.3f, kDownhill = 1.7f;  // units; the second from a unit above the feet
}

void PlatformerCharacter2D::Update() {
    if (!hasBeenInitialized) return;
    if (isInControl) FlipIfNeeded();
    if (isStomping) StompPlayer();
    RaycastShadow();
    if (isDead) {
        timeIsDead += Time::Delta();
        if (timeIsDead > kDeathShown) return Object().SetActive(false);
    }
    UpdateBetweenSteps();
    UpdateProtection();
    SetShown(bloodOnFace, playerData.Health * 100LL <= playerData.MaxHealth * kBleedsAt && !GameOptions::noBloodMode);
    UpdateRecentlyConsumedInk();
    UpdateLocks();
    DrainWhenIdle();
    ReturnWhoFellOut();
    KeepHeroesApart();
    const Ref<SessionData> session = SessionData::FindInstance();
    SetShown(coopMarker, session->IsCoOp() && !coopMarkerDisabled);
    if (Time::Scale() == 0) GameMaster::gm->StopPlayingPlayerShootingSound();
    CheckBackFromDead();
    ReplaceSpritesDefault();
    UpdateComboAura();
    if (!isDead) UpdateEntranceUpAssist();
    ProcessRemotePosition();
    UpdateCoOpMarkerPosition();
}

void PlatformerCharacter2D::LateUpdate() {
    isBeingRestored = false; // only now, because the powers update after their hero
    CheckAlignWithGround();  // before he is drawn where he was put
    HeroHealth::LateUpdate();
}

// What was pressed on a paused screen, or for a thing that was used, must be let go before it counts again.
void PlatformerCharacter2D::UpdateLocks() {
    if (Time::IsPaused()) {
        blockJumpInput = blockReloadInput = true;
    } else {
        blockJumpInput = blockJumpInput && controller->IsHeld("Jump");
        blockReloadInput = blockReloadInput && controller->IsHeld("Reload");
    }
    if (!controller->IsHeld("Use2")) blockUseInput = false;
}

void PlatformerCharacter2D::ReturnWhoFellOut() {
    const Ref<World> world = World::FindInstance();
    if (!world || !world->currentLevel || isDead || world->levelTimer <= kRoomSettles) return;
    const float lowest = world->currentLevel->lowestColliderYPosition;
    if (Position().y < lowest - kFellOut) PlaceHero(*this, {Position().x + Random(-1.f, 1.f), lowest});

    // Out of solid rock nobody finds a way.
    Ref<Collider> rock[1];
    const bool isInRock = Physics::InCircle(playerCenter->Position(), kHeart, kWalls, rock) > 0;
    inRockFor_ = isInRock && isLocalPlayer ? inRockFor_ + Time::Delta() : 0;
    if (inRockFor_ < kLongestInRock) return;
    inRockFor_ = 0;
    LogWarning("A hero stood in the rock of ", world->currentLevel->description.name, " at ", Position().x, ", ",
               Position().y);
    world->ComeInAgain(*this);
}

void PlatformerCharacter2D::KeepHeroesApart() {
    const SessionData& session = *SessionData::FindInstance();
    if (!isLocalPlayer || !session.IsCoOp() || !isOnGround || movementInput != 0) return;
    const Ref<PlatformerCharacter2D>& other = session.activePlayers.at(size_t(1 - playerIndex));
    const Vec2 way = Position() - other->Position();
    if (way.Length() > kTooNear || !IsInPlay(other) || other->movementInput != 0) return;
    // At nearly the same place both devices must agree who goes where.
    const bool goesRight = std::abs(way.x) < kSamePlace ? playerIndex == 1 : way.x > 0;
    const Vec2 step{(goesRight ? kStepAside : -kStepAside) * Time::Delta(), 0};
    const float reach = std::abs(step.x) + initColliderSize.x / 2; // a frame may be long, and rock near
    const Vec2 next = Vec2(Position()) + step;
    const bool isOverGround =
        bool(Physics::Ray(next + Vec2(step.Unit().x * reach / 2, 1), {0, -1}, kDownhill, kGround));
    if (isOverGround && !Physics::Ray(playerCenter->Position(), step.Unit(), reach, kWalls) && !IsBesideTrap(next))
        SetPosition(Position() + Vec3(step));
}

Vec3 PlatformerCharacter2D::GetCollectionPoint() const {
    return Position() + Vec3(facingRight ? 0.5f : -0.5f, initColliderSize.y / 6);
}

void PlatformerCharacter2D::ClearPositionHistory() {
    if (Ref<PositionHistory> history = GetComponent<PositionHistory>()) history->ClearHistory();
}
