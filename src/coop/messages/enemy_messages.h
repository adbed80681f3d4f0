/*
 * Defines what the two devices of a co-op game tell each other about moving objects, enemies,
 * bosses, machines and doors, with one struct for each kind of message. The sender hands its
 * values to SendValues in the order that FIELDS lists them, and on the receiver Process acts on
 * the filled fields, usually after finding its own object by the id. The fields are shared by
 * messages of one kind: the next one, received or sent, overwrites them. So a Process that waits,
 * or whose effects may send the same kind, has to copy or use them first.
 */
#pragma once
#include "coop/messages/multiplayer_message.h"

// Only references to these types appear below, so their names are enough. A member held by value
// would need the full header.
class BossStateMachine;
class BossStateMachine2;
class CircularMovement;
class Component;
class DamageableObjectEnemy;
class PersistentObject;
class PlatformerCharacter2D;
class SpiderStateMachine;
class SyncedObject;
struct DamageInfo;

// Messages that copy the actions of enemies, bosses and machines from the host to the client. Objects are identified by
// the ids that the host gave them.

struct AssignObjectIDMessage : Message<AssignObjectIDMessage> {
    int objectID = 0;
    Vec2 objectPosition;
    int prefabID = 0; // of the template it was made from
    FIELDS(objectID, objectPosition, prefabID)
    static void Send(const SyncedObject& syncedObject); // for an object that the host has just created
    void Process() override;
};

struct ObjectPositionMessage : Message<ObjectPositionMessage> {
    int objectID = 0;
    // The small types limit how exact a copy can be: 16 bits tell apart 65536 values of a
    // coordinate, 8 bits only 256 of a movement or rotation.
    uint16_t positionXCompressed = 0, positionYCompressed = 0;
    uint8_t movementXCompressed = 0, movementYCompressed = 0, rotationCompressed = 0;
    bool facingRight = false;
    int frameIndex = 0;
    FIELDS(objectID, positionXCompressed, positionYCompressed, movementXCompressed, movementYCompressed,
           rotationCompressed, facingRight, frameIndex)
    static void Send(const SyncedObject& syncedObject);
    void Process() override;

protected:
    void SendPlaceOf(const SyncedObject& syncedObject); // unless it is far out of the room
};
// A hero's position, with the grid cell of its room.
struct PlayerPositionMessage : Message<PlayerPositionMessage, ObjectPositionMessage> {
    int sourceLevelX = 0, sourceLevelY = 0;
    FIELDS(sourceLevelX, sourceLevelY)
    static void Send(const PlatformerCharacter2D& platformerCharacter2D);
    void Process() override;
};

struct RandomValuesMessage : Message<RandomValuesMessage> {
    int objectID = 0;
    std::vector<int> randomValues;
    FIELDS(objectID, randomValues)
    static void Send(const SyncedObject& syncedObject);
    void Process() override;
    int Awaits() const override { return objectID; }
};
struct RandomSpawnMessage : Message<RandomSpawnMessage> {
    // Indices mean the same on both devices only while the spawner's points and templates have the
    // same order there.
    int objectID = 0, chosenSpawnPointIdx = 0, chosenTemplateIdx = 0;
    FIELDS(objectID, chosenSpawnPointIdx, chosenTemplateIdx)
    static void Send(const SyncedObject& spawner, int spawnPointIdx, int templateIdx);
    void Process() override;
    int Awaits() const override { return objectID; }
};

// Send drops an enemy whose id is still -1. Process leaves one alone who is already dead here, so
// a repeated message doesn't kill him again. Otherwise his health is capped at 0 before Kill: 30
// becomes 0, while -5 stays -5.
struct EnemyKilledMessage : Message<EnemyKilledMessage> {
    int objectID = 0;
    Vec2 velocity;
    // The killer's index goes through at(), so one out of range throws before anything is killed.
    // The other five are enum values sent as int, and a number without a name is read as the
    // enum's zero value.
    int killerPlayerIndex = 0, source = 0, type = 0, weaponType = 0, elementalType = 0, activeSuperPower = 0;
    bool isCritical = false;
    FIELDS(objectID, velocity, killerPlayerIndex, source, type, weaponType, elementalType, activeSuperPower, isCritical)
    static void Send(const SyncedObject& enemy, Vec2 killVelocity, const PlatformerCharacter2D& killer,
                     const DamageInfo& hit);
    void Process() override;
    int Awaits() const override { return objectID; }
};

// The id is enough, because the receiver works out strength, health bar and look by itself. A
// second message for the same enemy does nothing, as isElite is already set.
struct MakeEliteMessage : Message<MakeEliteMessage> {
    int objectID = 0;
    FIELDS(objectID)
    static void Send(int id) { SendValues(id); }
    void Process() override;
    int Awaits() const override { return objectID; }
};

// No position is sent, so the leap starts wherever the client's spider stands. The place is
// matched again by SpiderLandMessage.
struct SpiderJumpMessage : Message<SpiderJumpMessage> {
    int objectID = 0;
    Vec2 jumpVelocity;
    bool facingRight = false;
    FIELDS(objectID, jumpVelocity, facingRight)
    static void Send(const SyncedObject& spider, Vec2 velocity, bool facesRight);
    void Process() override;
    int Awaits() const override { return objectID; }
};
struct SpiderLandMessage : Message<SpiderLandMessage> {
    // FIELDS has the vertex before the path, while Send takes the path first. Both are int, so the
    // compiler wouldn't notice if they were swapped.
    int objectID = 0, targetPathVertex = 0, currentPathIndex = 0;
    Vec2 landPosition;
    bool isFacingRight = false;
    FIELDS(objectID, targetPathVertex, currentPathIndex, landPosition, isFacingRight)
    static void Send(const SyncedObject& spider, int pathIndex, int targetVertex, bool facesRight, Vec2 place);
    void Process() override;
    int Awaits() const override { return objectID; }
    // Used both at once and at the end of the frame. It reads nothing but this message's fields,
    // so it works just as well on the copy that the waiting routine keeps.
    void LetWalkOn(SpiderStateMachine& spider) const;
};
// Unlike a landing, this keeps the spider where it is and changes only its path, target and
// direction.
struct SpiderWalkingMessage : Message<SpiderWalkingMessage> {
    int objectID = 0, targetPathVertex = 0;
    bool isFacingRight = false;
    int currentPathIndex = 0;
    FIELDS(objectID, targetPathVertex, isFacingRight, currentPathIndex)
    void Process() override; // nothing sends it
};

struct BossFightStartedMessage : Message<BossFightStartedMessage> {
    int BossObjectID = 0, BossObjectID2 = 0;
    std::vector<int> BossSubObjectsIDs;
    bool hasStarted = false;
    FIELDS(BossObjectID, BossObjectID2, BossSubObjectsIDs, hasStarted)
    static void Send(bool started);
    void Process() override;
    int Awaits() const override { return BossObjectID; }
};
// Acts on the host, against the usual direction. It has no fields, as its arrival says everything.
struct BossFightClientClickedMessage : Message<BossFightClientClickedMessage> {
    void Process() override;
};
struct BossStateChangedMessage : Message<BossStateChangedMessage> {
    int bossObjectID = 0, newStateIndex = 0;
    FIELDS(bossObjectID, newStateIndex)
    static void Send(const BossStateMachine& boss);
    void Process() override;
    int Awaits() const override { return bossObjectID; }
};
// Only the device of a hero sees all his hits: on a bad line, many of his shots miss on the friend's device.
struct BossDamageMessage : Message<BossDamageMessage> {
    int objectID = 0;
    // If the totals 120, 150 and 200 are sent and the second is lost, 200 still accounts for the
    // 80 dealt since 120.
    int damage = 0; // that the sender's hero has dealt since the fight began, so that a message may get lost
    FIELDS(objectID, damage)
    static void Send(const DamageableObjectEnemy& boss);
    void Process() override;
};
struct EnemyTargetChangedMessage : Message<EnemyTargetChangedMessage> {
    int objectID = 0, targetPlayerIndex = 0;
    FIELDS(objectID, targetPlayerIndex)
    static void Send(const BossStateMachine& boss);
    void Process() override;
    int Awaits() const override { return objectID; }
};
struct ChosenBossFirearmMessage : Message<ChosenBossFirearmMessage> {
    int bossObjectID = 0;
    std::vector<int> chosenFirearms;
    int ifirearm = 0, stateIndex = 0;
    FIELDS(bossObjectID, chosenFirearms, ifirearm, stateIndex)
    static void Send(BossStateMachine2& boss, int state);
    void Process() override;
    int Awaits() const override { return bossObjectID; }
};
struct ChosenPathPointMessage : Message<ChosenPathPointMessage> {
    int objectID = 0;
    Vec3 pointPosition;
    FIELDS(objectID, pointPosition)
    static void Send(const SyncedObject& flyer, Vec3 point);
    void Process() override;
    int Awaits() const override { return objectID; }
};
struct HeadAnimationSyncMessage : Message<HeadAnimationSyncMessage> {
    int objectID = 0;
    float animationProgress = 0;
    FIELDS(objectID, animationProgress)
    static void Send(const SyncedObject& syncedObject);
    void Process() override;
};
struct FinalBossFightProgressMessage : Message<FinalBossFightProgressMessage> {
    int objectID = 0, actualStoryPart = 0, displayedStoryFragmentIndex = 0, endDisplayedStoryFragmentIndex = 0;
    FIELDS(objectID, actualStoryPart, displayedStoryFragmentIndex, endDisplayedStoryFragmentIndex)
    static void Send(const class MrScrivo_MainBossStateMachine& boss);
    void Process() override;
    int Awaits() const override { return objectID; }
};

struct CircularMovementSyncMessage : Message<CircularMovementSyncMessage> {
    int objectID = 0;
    bool moveLeft = false;
    Vec2 position;
    float baseAngleRadians = 0, moveSpeed = 0, storedSpeed = 0;
    FIELDS(objectID, moveLeft, position, baseAngleRadians, moveSpeed, storedSpeed)
    static void Send(const CircularMovement& movement);
    void Process() override;
};
// Process sets the position first, for cannons and traps alike. A cannon with 1.5 seconds to its
// next shot then has its timer set to 0, while one with 0.15 left keeps it, because that is within
// the 0.2 seconds allowed.
struct MachineSyncMessage : Message<MachineSyncMessage> {
    // This is the object's SceneUniqueObjectID, not the objectID of a SyncedObject, and is looked
    // up among the persistent objects.
    int persistentObjectID = 0;
    Vec2 position;
    FIELDS(persistentObjectID, position)
    static void Send(const PersistentObject& persistentObject);
    void Process() override;
};
struct TankPathSyncMessage : Message<TankPathSyncMessage> {
    void Process() override; // in bosses/factory/boss_tank_02.cpp
};
struct DoorsEnemyExitMessage : Message<DoorsEnemyExitMessage> {
    int userPlayerIndex = 0;
    // The message has no id for the door, only this place.
    Vec2 doorPosition;
    FIELDS(userPlayerIndex, doorPosition)
    static void Send(int playerIndex, const Component& door);
    void Process() override;
};
