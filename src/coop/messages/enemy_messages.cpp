#include "coop/messages/enemy_messages.h"

#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "core/synced_object.h"
#include "enemies/paths/follow_path.h"
#include "enemies/spiders/spider_state_machine.h"
#include "engine/log.h"
#include "hazards/traps/fire_cannon_01.h"
#include "hero/platformer_character_2d.h"
#include "ui/hud/health_bar.h"
#include "world/persistent_object.h"
#include "world/variants/replaceable_enemy.h"
#include "world/world.h"

MESSAGE(ObjectPositionMessage, 1)
MESSAGE(EnemyKilledMessage, 5)
MESSAGE(SpiderJumpMessage, 36, ActsOn::Client)
MESSAGE(SpiderLandMessage, 37, ActsOn::Client)
MESSAGE(SpiderWalkingMessage, 39, ActsOn::Client)
MESSAGE(PlayerPositionMessage, 42)
MESSAGE(MachineSyncMessage, 44, ActsOn::Client)
MESSAGE(BossFightStartedMessage, 51, ActsOn::Client)
MESSAGE(BossStateChangedMessage, 52, ActsOn::Client)
MESSAGE(EnemyTargetChangedMessage, 53, ActsOn::Client)
MESSAGE(CircularMovementSyncMessage, 54, ActsOn::Client)
MESSAGE(HeadAnimationSyncMessage, 55, ActsOn::Client)
MESSAGE(RandomValuesMessage, 56, ActsOn::Client)
MESSAGE(AssignObjectIDMessage, 57, ActsOn::Client)
MESSAGE(MakeEliteMessage, 64, ActsOn::Client)
MESSAGE(FinalBossFightProgressMessage, 66, ActsOn::Client)
MESSAGE(DoorsEnemyExitMessage, 89)
MESSAGE(ChosenBossFirearmMessage, 90, ActsOn::Client)
MESSAGE(ChosenPathPointMessage, 92, ActsOn::Client)
MESSAGE(BossFightClientClickedMessage, 96, ActsOn::Host)
MESSAGE(RandomSpawnMessage, 97, ActsOn::Client)
MESSAGE(TankPathSyncMessage, 101, ActsOn::Client)
MESSAGE(BossDamageMessage, 105)

namespace {
// An enemy that has just come, or waits behind a door, may not have started. It does so now, to be ready for what is
// told. One that has started already isn't changed by that.
Ref<DamageableObjectEnemy> FindAndStartEnemy(int objectID) {
    const Ref<SyncedObject> object = TorvexMultiplayer::GetSyncedObjectFromID(objectID);
    const Ref<DamageableObjectEnemy> enemy = object ? object->GetComponent<DamageableObjectEnemy>() : nullptr;
    if (enemy) enemy->Start();
    return enemy;
}

Ref<DamageableObjectEnemy> FindEnemyIn(const Level& room, int objectID) {
    const auto found = room.syncedObjectsByID.find(objectID);
    const Ref<SyncedObject> object = found == room.syncedObjectsByID.end() ? nullptr : found->second;
    return object ? object->GetComponent<DamageableObjectEnemy>() : nullptr;
}

// On a host: its client may kill an enemy while the heroes already leave the room. He must be gone when they come back.
// Only his id tells in which of the page's rooms he is, so all are searched.
void RemoveEnemyFromRoomThatWasLeft(int objectID) {
    for (const World::Room& room : World::FindInstance()->RoomsOfGrid()) {
        const Ref<DamageableObjectEnemy> enemy = FindEnemyIn(*room, objectID);
        if (!enemy) continue;
        std::erase(room->enemiesOnLevel, enemy);
        DestroyEnemyNow(*enemy);
    }
}

Ref<SpiderStateMachine> FindSpider(int objectID) {
    const Ref<DamageableObjectEnemy> enemy = FindAndStartEnemy(objectID);
    return enemy ? enemy->GetComponent<SpiderStateMachine>() : nullptr;
}

// In the factory the host's spider may turn as soon as it has landed, and tells both with the same kind of message.
bool IsTurnAfterLanding(const SpiderStateMachine& spider) {
    constexpr float kJustLanded = 0.1f; // seconds
    return World::FindInstance()->worldIndex == kFactory && spider.TimeInActiveState() <= kJustLanded;
}

// The message is a copy, because the next one of its kind overwrites it.
Routine WalkOnAtEndOfFrame(Ref<SpiderStateMachine> spider, SpiderLandMessage told) {
    co_await EndOfFrame();
    if (spider) told.LetWalkOn(*spider);
}

// The other device may send any number.
template <class E> E Member(int number) {
    return NameOf(E(number)).empty() ? E() : E(number);
}

// What the enemy dies of says what he drops, and how he falls.
void KillAsTold(DamageableObjectEnemy& enemy, const EnemyKilledMessage& told,
                const Ref<PlatformerCharacter2D>& killer) {
    enemy.lastDamageInfo = {Member<DamageSource>(told.source),     Member<DamageType>(told.type),
                            Member<WeaponType>(told.weaponType),   Member<ElementalType>(told.elementalType),
                            Member<Powers>(told.activeSuperPower), told.isCritical};
    enemy.Health = std::min(enemy.Health, 0);
    if (enemy.healthBar) enemy.healthBar->UpdateHealth(0, enemy.initialHealth);
    enemy.Kill(told.velocity, killer);
}

// The host's cannon begins a shot now, and this one does, too. If its own next shot is close, it is left to that.
void ShootWithHosts(FireCannon_01& cannon) {
    constexpr float kSoon = 0.2f; // seconds
    float& secondsToNextShot = cannon.currentTime;
    const bool shootsByItself = secondsToNextShot <= kSoon;
    if (!shootsByItself) secondsToNextShot = 0;
}

void GiveStrengthOfElite(DamageableObjectEnemy& enemy) {
    enemy.overwrittenValues = false; // or he would keep the health that he has
    enemy.MakeElite();
}

void GiveHealthBarOfElite(DamageableObjectEnemy& enemy) {
    enemy.DestroyHealthBarIfElite();
    enemy.CreateHealthBar();
}
}

void EnemyKilledMessage::Send(const SyncedObject& enemy, Vec2 killVelocity, const PlatformerCharacter2D& killer,
                              const DamageInfo& hit) {
    if (enemy.objectID == -1) return LogWarning("Unassigned objectID");
    SendValues(enemy.objectID, killVelocity, killer.playerIndex, hit.source, hit.type, hit.weaponType,
               hit.elementalType, hit.activeSuperPower, hit.isCritical);
}

// The other device has killed an enemy, and he dies here, too. A host first confirms that to the client by sending the
// same message back, because the kill may cause others, which would be written into this message.
void EnemyKilledMessage::Process() {
    const Ref<PlatformerCharacter2D> killer = SessionData::FindInstance()->players.at(size_t(killerPlayerIndex));
    const bool isHost = TorvexMultiplayer::IsHost();
    if (isHost) Write();
    const Ref<DamageableObjectEnemy> enemy = FindAndStartEnemy(objectID);
    if (!enemy && isHost) RemoveEnemyFromRoomThatWasLeft(objectID);
    if (enemy && !enemy->isDead) KillAsTold(*enemy, *this, killer);
}

// The host has rolled an elite. Here he was an ordinary enemy until now, with an ordinary health bar.
void MakeEliteMessage::Process() {
    const Ref<DamageableObjectEnemy> enemy = FindAndStartEnemy(objectID);
    if (!enemy || enemy->isElite) return;
    enemy->isElite = true;
    GiveStrengthOfElite(*enemy);
    GiveHealthBarOfElite(*enemy);
    enemy->MakeEliteEnemy(); // his look; after the bar, which this hides if the enemy is invisible
}

void SpiderJumpMessage::Send(const SyncedObject& spider, Vec2 velocity, bool facesRight) {
    SendValues(spider.objectID, velocity, facesRight);
}

void SpiderJumpMessage::Process() {
    const Ref<SpiderStateMachine> spider = FindSpider(objectID);
    if (spider) spider->Leap(jumpVelocity, facingRight);
}

void SpiderLandMessage::Send(const SyncedObject& spider, int pathIndex, int targetVertex, bool facesRight, Vec2 place) {
    SendValues(spider.objectID, targetVertex, pathIndex, place, facesRight);
}

// The host's spider has landed, or has turned just after that, and this one walks on from the same place. Both may be
// told in one frame, and then the turn has to wait until this spider has landed.
void SpiderLandMessage::Process() {
    const Ref<SpiderStateMachine> spider = FindSpider(objectID);
    if (!spider) return;
    if (IsTurnAfterLanding(*spider))
        spider->GetComponent<DamageableObjectEnemy>()->StartRoutine(WalkOnAtEndOfFrame(spider, *this));
    else
        LetWalkOn(*spider);
}

void SpiderLandMessage::LetWalkOn(SpiderStateMachine& spider) const {
    spider.ShiftStateWandering(currentPathIndex, targetPathVertex, isFacingRight, landPosition);
}

void SpiderWalkingMessage::Process() {
    if (const Ref<SpiderStateMachine> spider = FindSpider(objectID))
        spider->ShiftStateWandering(currentPathIndex, targetPathVertex, isFacingRight, spider->Position());
}

void MachineSyncMessage::Send(const PersistentObject& persistentObject) {
    SendValues(persistentObject.SceneUniqueObjectID, persistentObject.Position());
}

// The host's cannon shoots now, or its trap is at this point of its path. The client's does the same.
void MachineSyncMessage::Process() {
    const Ref<PersistentObject> machine = TorvexMultiplayer::GetPersistentObjectFromID(persistentObjectID);
    if (!machine) return;
    const Ref<FireCannon_01> cannon = machine->GetComponent<FireCannon_01>();
    const bool isTrapOnPath = bool(machine->GetComponent<FollowPath>());
    if (!cannon && !isTrapOnPath) // a door or a chest that is moved would never come back
        return LogWarning("MachineSyncMessage: dropped, ", machine->Name(), " is no machine");
    machine->SetPosition(position);
    if (cannon) ShootWithHosts(*cannon);
}
