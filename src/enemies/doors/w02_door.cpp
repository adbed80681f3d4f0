#include "enemies/doors/w02_door.h"

#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "enemies/doors/exit_door_animation.h"
#include "enemies/own_room.h"
#include "engine/animation/animator.h"
#include "engine/objects/component_records.h"
#include "engine/random.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"
#include "world/world.h"

namespace {
constexpr int kDoorWithoutNumber = -1; // a teleport that the room has made
constexpr float kSameDoor = 5;         // units from the place in a message
constexpr float kDoorIsGone = 0.9f;    // of the state End

// Returns false for a damaged record, which leaves its door as it is.
bool ReadRecord(const std::string& record, W02Door& door) {
    try {
        FromJson(door, std::string_view(record));
        return true;
    } catch (const std::exception&) {
        return false;
    }
}
}

void W02Door::Created() {
    Register();
}

void W02Door::Enabled() {
    GetDoorStatusFromSaveString();
    isSketchbook = IsSketchRoom();
}

void W02Door::Start() {
    if (const Ref<PersistentObject> kept = GetComponent<PersistentObject>()) kept->ApplyStatus(kept->GetStatus());
    FindEnemyInside();
    if (isAlreadyOut) {
        animator->CrossFade("Opened", 0);
        if (enemyInside) DestroyNow(enemyInside);
    }
    triggerDistance = Random(minTriggerDistance, maxTriggerDistance);
    animator->keepState = true;
    isSketchbook = IsSketchRoom();
    Register(); // gives it the number by which it finds its record
    GetDoorStatusFromSaveString();
}

void W02Door::FindEnemyInside() {
    const Ref<DamageableObjectEnemy> enemy = GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
    if (!enemy) return;
    enemyInside = enemy->Object();
    // A teleport is destroyed after use, so its enemy moves out. It gets a parent of its own, because an inactive root
    // is cleared away when the heroes leave the room.
    const bool isTeleport = World::FindInstance()->worldIndex == kHive;
    if (isTeleport) enemyInside->SetParent(SceneObject::Make("InTeleport"));
}

void W02Door::Register() {
    const Ref<PersistentObject> kept = GetComponent<PersistentObject>();
    persistantID = kept ? kept->SceneUniqueObjectID : kDoorWithoutNumber;
    const std::shared_ptr<Level> room = OwnRoom(*this);
    const Ref<W02Door> self = *this;
    if (room && !std::ranges::count(room->doorsOnLevel, self)) room->doorsOnLevel.push_back(self);
}

// A teleport lets its enemy out when its animation comes to the end, and vanishes after that.
void W02Door::Update() {
    WatchForHeroes();
    const bool isEnding = waitForEndAnimation && animator->IsIn("End");
    if (isEnding) EndWaiting();
    EmptyWhenRoomIsRedrawn();
    if (isEnding && animator->StateTime() > kDoorIsGone) Destroy(Object());
}

// An enemy in colour doesn't belong on a page in pencil, nor the other way round.
void W02Door::EmptyWhenRoomIsRedrawn() {
    const bool isRedrawn = IsSketchRoom() != isSketchbook;
    isSketchbook = IsSketchRoom();
    if (isRedrawn && enemyInside) DestroyEnemyInside();
}

void W02Door::Disabled() {
    EndWaiting();
}

void W02Door::WatchForHeroes() {
    if (isAlreadyOut || !enemyInside) return;
    const Ref<PlatformerCharacter2D> player = SessionData::FindInstance()->GetClosestPlayer(Object());
    if (!player || Vec2(player->playerCenter->Position() - Position()).Length() >= float(triggerDistance)) return;
    TriggerEnemyExit();
    if (TorvexMultiplayer::Get()->isOnlineMultiplayer) DoorsEnemyExitMessage::Send(player->playerIndex, *this);
}

// Opens the door, and lets the enemy out. From a teleport it comes only at the end of the animation: see EndWaiting.
void W02Door::TriggerEnemyExit() {
    if (!enemyInside || isAlreadyOut) return;
    isAlreadyOut = true;
    const bool cameOutBefore = enemyInside->IsActiveSelf(); // GetStatus has closed the door since
    if (cameOutBefore) return;

    // A continued run, or a friend who joins, would otherwise put it back behind the open door, where it is lost.
    if (const auto enemy = enemyInside->GetComponent<DamageableObjectEnemy>())
        enemy->isInsideDoors = enemy->isInsideTeleport = false;
    animator->SetTrigger("Open");
    if (appearSoundTrigger) appearSoundTrigger->Play(Object());
    enemyInside->AddComponent<ExitDoorAnimation>();
    if (waitForEndAnimation) {
        waitingForAnim = true;
    } else {
        enemyInside->SetParent(nullptr);
        enemyInside->SetActive(true);
    }
}

void W02Door::EndWaiting() {
    if (!waitingForAnim) return;
    waitingForAnim = false;
    if (enemyInside) enemyInside->SetActive(true);
}

// The count of the room's enemies falls only by one that was in it.
void W02Door::DestroyEnemyInside() {
    if (enemyInside) {
        const Ref<DamageableObjectEnemy> enemy = enemyInside->GetComponent<DamageableObjectEnemy>();
        const std::shared_ptr<Level> room = OwnRoom(*this);
        if (enemy && !enemy->isDead && room && std::erase(room->enemiesOnLevel, enemy))
            HeroStats::DecrementStat(StatsNames::EnemiesInRoom);
        Destroy(enemyInside);
    }
    enemyInside = nullptr;
    isAlreadyOut = true;
    waitingForAnim = false;
    animator->SetTrigger("Open");
    animator->CrossFade("Opened", 0);
}

// In a continued run the room has a record for each of its doors. If this one's enemy was out by then, and doesn't live
// any more, the door is emptied.
void W02Door::GetDoorStatusFromSaveString() {
    const std::shared_ptr<Level> room = OwnRoom(*this);
    if (!room || persistantID == kDoorWithoutNumber) return;
    W02Door stored;
    for (const std::string& record : room->w02DoorsStringsList) {
        const bool isOwnRecord = ReadRecord(record, stored) && stored.persistantID == persistantID;
        if (!isOwnRecord) continue;
        isAlreadyOut = stored.isAlreadyOut;
        const bool livesOutside = enemyInside && !enemyInside->Parent();
        if (isAlreadyOut && !livesOutside) DestroyEnemyInside();
        return;
    }
}

// An enemy that has come out and is still alive counts as inside.
void W02Door::GetStatus(PersistentObject::Status& status) {
    if (enemyInside) isAlreadyOut = false;
    status.enemyInside = !isAlreadyOut;
}

void W02Door::ApplyStatus(PersistentObject::Status status) {
    if (!status.enemyInside) enemyInside = nullptr;
    isAlreadyOut = !status.enemyInside;
}
COMPONENT(W02Door)

void DoorsEnemyExitMessage::Send(int playerIndex, const Component& door) {
    SendValues(playerIndex, Vec2(door.Position()));
}

void DoorsEnemyExitMessage::Process() {
    for (const Ref<W02Door>& door : FindAllIn<W02Door>(Scenes::Active()))
        if ((Vec2(door->Position()) - doorPosition).Length() < kSameDoor) door->TriggerEnemyExit();
}
