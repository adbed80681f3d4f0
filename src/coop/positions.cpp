// The positions of heroes and enemies, which are sent all the time and may get lost.
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "coop/messages/enemy_messages.h"
#include "coop/messages/hero_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "enemies/flying_object.h"
#include "enemies/parts/flippable_object.h"
#include "engine/physics/body.h"
#include "engine/time.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "ui/hud/health_bar.h"
#include "world/world.h"

#include <ranges>

namespace {
constexpr float kFarthest = 100; // units from the origin, on each axis
constexpr float kFastest = 25;   // units a second, on each axis
constexpr float kCoordinateSteps = 65535, kSpeedSteps = 127;
constexpr float kFrame = 0.017f; // seconds
constexpr int kLatest = 600;     // frames by which a position may come too late; no line takes longer
constexpr int kEnemiesPerStep = 8, kMostSteps = 8;
constexpr float kJourney = 4, kUnseen = 0.01f; // units: a longer way is a journey, a shorter one nobody sees
constexpr float kMostAway = 0.8f;              // units that a figure is away from where it can be hit
constexpr float kCatchUp = 0.08f;              // seconds in which a figure makes up for two thirds of its way
constexpr float kLongestStep = 0.5f;           // in parts of that: after longer ones it would swing to and fro

uint16_t CompressCoordinate(double coordinate) {
    return uint16_t((coordinate + double(kFarthest)) / double(2 * kFarthest) * double(kCoordinateSteps));
}
float ExpandCoordinate(uint16_t compressed) {
    return float(compressed) / kCoordinateSteps * kFarthest * 2 - kFarthest;
}

uint8_t CompressSpeed(float speed) {
    return uint8_t(std::clamp(speed, -kFastest, kFastest) / kFastest * kSpeedSteps + kSpeedSteps);
}
float ExpandSpeed(uint8_t compressed) {
    return (float(compressed) - kSpeedSteps) / kSpeedSteps * kFastest;
}

// Only such a place can be told in the few bytes that a message has for it.
bool IsNearRoom(Vec2 place) {
    return std::abs(place.x) <= kFarthest && std::abs(place.y) <= kFarthest;
}

// A number that is far lower than the last one is no late position: the other device counts anew, or the last one was
// wrong and must not keep the object from following.
bool IsLate(int frame, int last) {
    return frame < last && int64_t(last) - frame <= kLatest;
}

// The fuller the room and the slower the line, the more frames are left out between two positions of an enemy.
int FramesLeftOut(int enemies, int updateFrequency) {
    return std::min(enemies / kEnemiesPerStep, kMostSteps) * updateFrequency / 2;
}

// Between two positions an enemy moves by itself, and is then put back a little. Its figure glides after it, or it
// would be seen to tremble. Where it is put forward again and again, the figure takes up that speed, or it would trail
// behind the place where the enemy can be hit.
class GlidingFigure : public Component {
public:
    static Ref<GlidingFigure> Of(const SyncedObject& enemy) {
        const Ref<SceneObject> figure = enemy.Object().FindChild("Figure");
        if (!figure) return {};
        const Ref<GlidingFigure> known = figure->GetComponent<GlidingFigure>();
        return known ? known : figure->AddComponent<GlidingFigure>();
    }

    // The enemy has been moved that far at once. Its figure stays where it is seen, unless that is too far away.
    void StayBehind(Vec2 moved) {
        if (!isAway_) home_ = Object().LocalPosition();
        isAway_ = true;
        offset_ = offset_ - moved;
        const float distance = offset_.Length();
        if (distance > kJourney)
            offset_ = speed_ = {}; // the figure goes along at once
        else if (distance > kMostAway)
            offset_ = offset_ * (kMostAway / distance);
    }

    void LateUpdate() override {
        if (!isAway_) return;
        GlideBack();
        const SceneObject& above = *Object().Parent();
        Object().SetLocalPosition(home_ + above.World().ToLocal(above.Position() + offset_));
        TakeHealthBarAlong();
    }

private:
    // Like a spring that is damped so much that it doesn't swing.
    void GlideBack() {
        const float time = std::min(Time::Delta() / kCatchUp, kLongestStep);
        offset_ = offset_ + (speed_ - offset_ * 2) * time;
        speed_ = speed_ - offset_ * time;
        isAway_ = offset_.Length() > kUnseen || speed_.Length() > kUnseen;
        if (!isAway_) offset_ = speed_ = {};
    }

    void TakeHealthBarAlong() const {
        const Ref<DamageableObjectEnemy> enemy = GetComponentInParent<DamageableObjectEnemy>();
        if (!enemy || !enemy->healthBar || enemy->isBoss) return; // a boss's bar is part of the HUD
        enemy->UpdateHealthBarPosition();
        enemy->healthBar->SetPosition(enemy->healthBar->Position() + offset_);
    }

    Vec3 home_;   // in its parent, when it isn't away from there
    Vec2 offset_; // in the world
    Vec2 speed_;  // beside that of the body, in units for each kCatchUp
    bool isAway_ = false;
};
COMPONENT(GlidingFigure)

// The enemy is at once where the other device has it, and its figure glides there.
void PutInPlace(SyncedObject& enemy) {
    const Vec2 moved = enemy.remotePosition - Vec2(enemy.Position());
    if (const Ref<GlidingFigure> figure = GlidingFigure::Of(enemy)) figure->StayBehind(moved);
    enemy.SetPosition(Vec3(enemy.remotePosition, enemy.Position().z));
}

// A friend's hero goes to his remotePosition in his own update.
void LetWalkThere(PlatformerCharacter2D& hero) {
    hero.hasReceivedRemotePositionInCurrentLevelYet = true;
    hero.remotePositionUpdatedTime = 0;
}

void MoveToRemotePosition(SyncedObject& object) {
    const Ref<PlatformerCharacter2D> friendsHero = object.GetComponent<PlatformerCharacter2D>();
    if (friendsHero)
        LetWalkThere(*friendsHero);
    else
        PutInPlace(object);
}

void MoveAsOnOtherDevice(SyncedObject& object, Vec2 velocity, bool facesRight) {
    object.remoteMovementVector = velocity;
    MoveToRemotePosition(object);
    const Ref<FlippableObject> facing = object.GetComponent<FlippableObject>(); // only enemies have one
    if (facing) facing->SetFacingRight(facesRight);
}

// On the last page each device turns the ink into levels by itself.
void SendGoldAndInk(const SessionData& session) {
    const bool isLastPage = GameMaster::gm->GetGameState() == GameMaster::GameState::GameOver;
    if (!isLastPage) ResourcesStateMessage::Send(session.goldenInk, GameData::FindInstance()->ink());
}

bool CanMove(const PlatformerCharacter2D& hero) {
    return hero.IsConnected() && !hero.isDead;
}

// In the first frame of a room the heroes stand in its opening. One that shuts itself puts them inside, and a friend
// who had been told of the opening would see them hop.
bool HaveJustArrived() {
    return World::FindInstance()->levelTimerRealtime <= Time::UnscaledDelta();
}

// Each device tells where its own hero is and what he does. The host also tells where it has the client's hero.
void SendHeroes(const SessionData& session) {
    const bool arePlacesFinal = !HaveJustArrived();
    for (const Ref<PlatformerCharacter2D>& hero : session.activePlayers) {
        if (!CanMove(*hero)) continue;
        const bool isOwn = hero->isLocalPlayer;
        const bool tellsPlace = isOwn || TorvexMultiplayer::IsHost();
        if (tellsPlace && arePlacesFinal) PlayerPositionMessage::Send(*hero);
        if (isOwn) PlayerInputMessage::Send(*hero->userControl, hero->playerIndex);
    }
}

// Called in each frame, to tell where the enemy is. Between two messages about him so many frames are left out.
void SendEnemyIfDue(SyncedObject& enemy, int framesLeftOut) {
    const bool isTimeToTell = enemy.resendPositionCountdown <= 0;
    if (isTimeToTell) {
        ObjectPositionMessage::Send(enemy);
        enemy.resendPositionCountdown = float(framesLeftOut);
    } else {
        enemy.resendPositionCountdown -= Time::UnscaledDelta() / kFrame; // a slow device doesn't make them rarer
    }
}

// Returns whether the object is a flyer who has come during the fight, out of a nest or a box. The room doesn't list
// him among the enemies whom the heroes have to beat.
bool IsLateFlyer(const Ref<SyncedObject>& object, const Level& room) {
    const auto* enemy = object ? As<DamageableObjectEnemy>(object.Get()) : nullptr;
    return enemy && !enemy->isDead && enemy->IsActiveAndEnabled() && enemy->GetComponent<FlyingObject>() &&
           !std::ranges::count(room.enemiesOnLevel, object);
}

// Tells where the enemies are, each the more rarely the more there are and the slower the line is. Of those who come
// during the fight only the flyers are sent, because they would soon be far apart on the two devices.
void SendEnemies(const Level& room, int updateFrequency) {
    const auto isLateFlyer = [&](const Ref<SyncedObject>& object) { return IsLateFlyer(object, room); };
    auto lateFlyers = room.syncedObjectsByID | std::views::values | std::views::filter(isLateFlyer);
    const int enemies = int(room.enemiesOnLevel.size()) + int(std::ranges::distance(lateFlyers));
    const int framesLeftOut = FramesLeftOut(enemies, updateFrequency);
    for (const Ref<DamageableObjectEnemy>& enemy : room.enemiesOnLevel)
        if (enemy && !enemy->isDead) SendEnemyIfDue(*enemy, framesLeftOut);
    for (const Ref<SyncedObject>& flyer : lateFlyers) SendEnemyIfDue(*flyer, framesLeftOut);
}

// A boss who falls with the last of his parts has only their health. Others share the damage of their parts.
bool HasOwnHealth(const DamageableObjectBase& boss) {
    const Ref<DamageableObjectBase>& whole = boss.parentDamageableObjectEnemy;
    return whole ? whole->waitForAllChildsToDie : !boss.waitForAllChildsToDie;
}

// Each device tells how much its own hero has done to the bosses, so that both count the same.
void TellDamageDoneToBosses(const Level& room) {
    for (const auto& [id, object] : room.syncedObjectsByID) {
        const auto* boss = object ? As<DamageableObjectEnemy>(object.Get()) : nullptr;
        if (boss && boss->isBoss && !boss->isDead && HasOwnHealth(*boss)) BossDamageMessage::Send(*boss);
    }
}
}

// A melee attack or a grenade is pressed in one frame only, so it must not get lost with the positions.
void TorvexMultiplayer::SendOneTimePresses() {
    if (!isOnlineMultiplayer || !CurrentRoom()) return;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        if (CanMove(*hero) && hero->isLocalPlayer && hero->userControl->playerInput.HasOneTimePress())
            PlayerInputMessage::Send(*hero->userControl, hero->playerIndex);
}

// Sends all that changes from frame to frame. That is more than positions: also what the heroes do, gold and ink, and
// the damage to bosses. What gets lost is made up for by the next frame.
void TorvexMultiplayer::sendPositions() {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!isOnlineMultiplayer || !room) return;
    const SessionData& session = *SessionData::FindInstance();
    if (IsHost()) SendGoldAndInk(session);
    SendHeroes(session);
    TellDamageDoneToBosses(*room);
    if (IsHost()) SendEnemies(*room, updateFrequency);
}

void ObjectPositionMessage::Send(const SyncedObject& syncedObject) {
    instance().SendPlaceOf(syncedObject);
}

// Sends where the object is and how it moves, in few bytes, because such messages make up most of what is sent.
void ObjectPositionMessage::SendPlaceOf(const SyncedObject& syncedObject) {
    const Vec2 position = syncedObject.Position();
    if (!IsNearRoom(position)) return;
    const Ref<Body> body = syncedObject.GetComponent<Body>();
    const Ref<FlippableObject> facing = syncedObject.GetComponent<FlippableObject>();
    const Vec2 velocity = body ? body->velocity : Vec2();
    objectID = syncedObject.objectID;
    positionXCompressed = CompressCoordinate(position.x);
    positionYCompressed = CompressCoordinate(position.y);
    movementXCompressed = CompressSpeed(velocity.x);
    movementYCompressed = CompressSpeed(velocity.y);
    rotationCompressed = 0; // nobody reads it
    facingRight = facing && facing->facingRight;
    frameIndex = GameData::UpdateCounter;
    Write();
}

// The other device has this object there, and here it follows. Only the hero of this device's own player doesn't: he is
// where his player leads him, and it is only noted where the host has him.
void ObjectPositionMessage::Process() {
    const Ref<SyncedObject> object = TorvexMultiplayer::GetSyncedObjectFromID(objectID);
    if (!object || IsLate(frameIndex, object->lastReceivedObjectPositionMessageFrame)) return;
    object->lastReceivedObjectPositionMessageFrame = frameIndex;
    object->remotePosition = {ExpandCoordinate(positionXCompressed), ExpandCoordinate(positionYCompressed)};

    const Ref<PlatformerCharacter2D> hero = object->GetComponent<PlatformerCharacter2D>();
    const bool isOwnHero = hero && hero->isLocalPlayer;
    const Vec2 velocity{ExpandSpeed(movementXCompressed), ExpandSpeed(movementYCompressed)};
    if (!isOwnHero) MoveAsOnOtherDevice(*object, velocity, facingRight);
}

// Tells where the hero is, and in which room, because the other device may be in another one.
void PlayerPositionMessage::Send(const PlatformerCharacter2D& platformerCharacter2D) {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room || platformerCharacter2D.isDead) return;
    PlayerPositionMessage& message = instance();
    message.sourceLevelX = int(room->gridPosition.x);
    message.sourceLevelY = int(room->gridPosition.y);
    message.SendPlaceOf(platformerCharacter2D);
}

// A place in another room means nothing here: one of the two devices has yet to follow the other.
void PlayerPositionMessage::Process() {
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isAboutThisRoom =
        room && sourceLevelX == int(room->gridPosition.x) && sourceLevelY == int(room->gridPosition.y);
    if (isAboutThisRoom) ObjectPositionMessage::Process();
}
