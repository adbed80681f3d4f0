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

// Fills `result` with what a record says about a door. Returns false if the record is damaged.
bool ReadRecord(const std::string& record, W02Door& result) {
    try {
        FromJson(result, std::string_view(record));
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

// In a continued run the room has a record for each of its doors: the text of a whole door, of which only its number
// and `isAlreadyOut` matter here. Returns nothing for a door that isn't among them.
std::optional<bool> WasOutWhenStored(const Level& room, int doorNumber) {
    W02Door stored;
    for (const std::string& record : room.w02DoorsStringsList) {
        const bool isItsRecord = ReadRecord(record, stored) && stored.persistantID == doorNumber;
        if (isItsRecord) return stored.isAlreadyOut;
    }
    return {};
}

// A continued run, or a friend who joins, would otherwise put the enemy back behind the open door, where it is lost.
void MarkAsOutside(const SceneObject& object) {
    if (const auto enemy = object.GetComponent<DamageableObjectEnemy>())
        enemy->isInsideDoors = enemy->isInsideTeleport = false;
}

// Takes an enemy that nobody has killed off the room's list and, if it was there, out of the number on the HUD.
void TakeOffRoomsList(const Ref<DamageableObjectEnemy>& enemy, Level& room) {
    if (!enemy || enemy->isDead) return;
    const bool wasListed = std::erase(room.enemiesOnLevel, enemy) > 0;
    if (wasListed) HeroStats::DecrementStat(StatsNames::EnemiesInRoom);
}

// A teleport is destroyed after use, and its enemy would be, too, if it stayed below it. It can't do without a parent:
// an inactive object without one is cleared away when the heroes leave the room.
void KeepApartFromTeleport(SceneObject& enemy) {
    enemy.SetParent(SceneObject::Make("InTeleport"));
}
}

void W02Door::Created() {
    Register();
}

void W02Door::Enabled() {
    GetDoorStatusFromSaveString();
    isSketchbook = IsSketchRoom();
}

// The enemy may have come out before. In a continued run the door's own record has the last word on that.
void W02Door::Start() {
    BeginClosedOrOpen();
    triggerDistance = Random(minTriggerDistance, maxTriggerDistance);
    animator->keepState = true;
    isSketchbook = IsSketchRoom();
    Register(); // gives it the number by which its record is found
    GetDoorStatusFromSaveString();
}

// A door whose enemy has come out before stands open. The scene has put that enemy there once more, so it is removed.
void W02Door::BeginClosedOrOpen() {
    // A door that still knows its enemy counts as closed: see GetStatus.
    if (const Ref<PersistentObject> kept = GetComponent<PersistentObject>()) kept->ApplyStatus(kept->GetStatus());
    FindEnemyInside();
    if (!isAlreadyOut) return;
    animator->CrossFade("Opened", 0);
    if (enemyInside) DestroyNow(enemyInside);
}

// Finds the enemy that waits in the door: in the scene it stands below it.
void W02Door::FindEnemyInside() {
    const Ref<DamageableObjectEnemy> enemy = GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
    if (!enemy) return;
    enemyInside = enemy->Object();
    const bool hasTeleports = World::FindInstance()->worldIndex == kHive; // instead of doors
    if (hasTeleports) KeepApartFromTeleport(*enemyInside);
}

// Puts the door on the list of its room, and gives it the number by which its record is found in a continued run.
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
    const bool isTeleportEnding = IsTeleport() && animator->IsIn("End");
    if (isTeleportEnding) LetOutOfTeleport();
    EmptyWhenRoomIsRedrawn();
    if (isTeleportEnding && animator->StateTime() > kDoorIsGone) Destroy(Object());
}

// During play a room may turn from colour into pencil, or back. An enemy that was drawn in the other way doesn't belong
// there any more, so it goes, even if it has come out.
void W02Door::EmptyWhenRoomIsRedrawn() {
    const bool isRedrawn = IsSketchRoom() != isSketchbook;
    isSketchbook = IsSketchRoom();
    if (isRedrawn && enemyInside) DestroyEnemyInside();
}

void W02Door::Disabled() {
    LetOutOfTeleport();
}

// Lets the enemy out when a hero comes near enough, and tells the other device so.
void W02Door::WatchForHeroes() {
    if (isAlreadyOut || !enemyInside) return;
    const Ref<PlatformerCharacter2D> nearest = SessionData::FindInstance()->GetClosestPlayer(Object());
    if (!nearest) return;
    const float distance = Vec2(nearest->playerCenter->Position() - Position()).Length();
    if (distance >= float(triggerDistance)) return;
    TriggerEnemyExit();
    if (TorvexMultiplayer::Get()->isOnlineMultiplayer) DoorsEnemyExitMessage::Send(nearest->playerIndex, *this);
}

// Called when a hero has come near, here or on the other device: the enemy comes out. One that has done so before, and
// lives, may count as inside again, because GetStatus counts it so for a stored run.
void W02Door::TriggerEnemyExit() {
    const bool countsAsInside = enemyInside && !isAlreadyOut;
    if (!countsAsInside) return;
    isAlreadyOut = true;
    const bool isWaitingInDoor = !enemyInside->IsActiveSelf();
    if (isWaitingInDoor) OpenForEnemy();
}

// The enemy comes out of a door at once, and out of a teleport at the end of the animation.
void W02Door::OpenForEnemy() {
    MarkAsOutside(*enemyInside); // for a continued run, and for a friend who joins
    animator->SetTrigger("Open");
    if (appearSoundTrigger) appearSoundTrigger->Play(Object());
    enemyInside->AddComponent<ExitDoorAnimation>(); // begins when the enemy becomes active
    if (IsTeleport()) {
        waitingForAnim = true; // until LetOutOfTeleport
    } else {
        enemyInside->SetParent(nullptr);
        enemyInside->SetActive(true);
    }
}

// Called at the end of a teleport's animation, or when the room is left before that. `waitingForAnim` is on while the
// enemy waits for this. Unlike in a door the enemy isn't below it: see KeepApartFromTeleport.
void W02Door::LetOutOfTeleport() {
    if (!waitingForAnim) return;
    waitingForAnim = false;
    if (enemyInside) enemyInside->SetActive(true);
}

// Removes the door's enemy for good, whether it still waits inside or has come out. The door stands open from then on.
void W02Door::DestroyEnemyInside() {
    if (enemyInside) RemoveEnemy();
    isAlreadyOut = true; // so the door never opens for another
    waitingForAnim = false;
    animator->SetTrigger("Open");
    animator->CrossFade("Opened", 0);
}

void W02Door::RemoveEnemy() {
    const std::shared_ptr<Level> room = OwnRoom(*this);
    if (room) TakeOffRoomsList(enemyInside->GetComponent<DamageableObjectEnemy>(), *room);
    Destroy(enemyInside);
    enemyInside = nullptr;
}

// In a continued run the door goes on as its record says. Teleports have none, and get their enemies back elsewhere.
void W02Door::GetDoorStatusFromSaveString() {
    const std::shared_ptr<Level> room = OwnRoom(*this);
    if (!room || persistantID == kDoorWithoutNumber) return;
    const std::optional<bool> wasOut = WasOutWhenStored(*room, persistantID);
    if (wasOut) GoOnAsStored(*wasOut);
}

// An enemy that was out when the run was stored was put into the door once more by the scene, and is removed. One that
// has come out only since then stays.
void W02Door::GoOnAsStored(bool wasOut) {
    isAlreadyOut = wasOut; // even if it has come out since: TriggerEnemyExit lets nobody out twice
    const bool hasComeOutSince = enemyInside && !enemyInside->Parent(); // until then it is below the door
    if (wasOut && !hasComeOutSince) DestroyEnemyInside();
}

// An enemy that has come out and is still alive counts as inside.
void W02Door::GetStatus(PersistentObject::Status& status) {
    if (enemyInside) isAlreadyOut = false;
    status.enemyInside = !isAlreadyOut;
}

// The room's status says whether the enemy is still in the door. If it isn't, the door has none any more.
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
