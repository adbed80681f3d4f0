/*
 * Carries events of the world between the two devices. Each type lists its fields in wire order;
 * Send puts the values into the type's one instance and writes it, and Process acts on those
 * fields where the message arrives. FastTravelMessage and ViewingMapMessage are acted on by both
 * devices, the others only by the client. The fields are plain values without pointers, so a
 * receiver has to look up its own counterpart of an object.
 */
#pragma once
#include "coop/messages/multiplayer_message.h"

class Component;
struct Level;

// Messages about moving through the page, and about what the host rolled for its rooms.

struct EntranceEnteredMessage : Message<EntranceEnteredMessage> {
    // Process takes an entrance less than one unit from here: for (4, 2) one at (4.5, 2) matches,
    // one at (5, 2) doesn't.
    Vec2 entrancePosition;
    FIELDS(entrancePosition)
    static void Send(const Component& levelEntrance);
    void Process() override;
};
struct FastTravelMessage : Message<FastTravelMessage> {
    int targetLevelX = 0, targetLevelY = 0; // a cell of the page
    Vec2 enteredEntrancePosition;
    FIELDS(targetLevelX, targetLevelY, enteredEntrancePosition)
    static void Send(const Level& targetLevel, Vec2 entrancePosition);
    void Process() override;
};
struct ViewingMapMessage : Message<ViewingMapMessage> {
    bool showMap = false;
    FIELDS(showMap)
    static void Send(bool isShown) { SendValues(isShown); }
    void Process() override;
};
struct NextWorldWaitingForRewardsMessage : Message<NextWorldWaitingForRewardsMessage> {
    // There are no fields, so the inherited Send without values is enough.
    void Process() override;
};

struct ChangeLevelSettingMessage : Message<ChangeLevelSettingMessage> {
    // Goes out as its number, so both devices need the same order of names.
    CLASS_ENUM(LevelSettingType, NotSet, Challenge, NoChallenge, Story, NoStory, HalfSketch, NoHalfSketch,
               CreateSketchTrap, SketchTrapActive)
    int levelSettingType = 0, gridPositionX = 0, gridPositionY = 0;
    FIELDS(levelSettingType, gridPositionX, gridPositionY)
    static void Send(LevelSettingType type, int gridX, int gridY) { SendValues(int(type), gridX, gridY); }
    void Process() override;
    static void ForceLevelSettings(LevelSettingType type, bool forceSketch); // in the room of the active scene
};
// Says only that the host switches, not to which side, so the client must act once for each switch
// to stay with the host.
struct ToggleStoryLevelMessage : Message<ToggleStoryLevelMessage> {
    void Process() override;
};
struct ReplaceW03LaserTrapsMessage : Message<ReplaceW03LaserTrapsMessage> {
    // Process stores this in the room before it runs the traps' Start again, which is when they
    // choose.
    bool replaceLaser = false;
    FIELDS(replaceLaser)
    static void Send(bool replaceLaserTraps) { SendValues(replaceLaserTraps); }
    void Process() override;
};
struct FirstNpcAppearanceMessage : Message<FirstNpcAppearanceMessage> {
    // Process looks for an item less than 3 units from here and does nothing if that isn't the
    // gunlord's shop.
    Vec3 position;
    FIELDS(position)
    static void Send(Vec3 place) { SendValues(place); }
    void Process() override;
};

struct PreInstantiateEnemiesWavePointMessage : Message<PreInstantiateEnemiesWavePointMessage> {
    std::vector<int> enemiesDamageSources, wavePointsIndex, enemiesIDs; // one entry for each enemy
    std::vector<Vec2> wavePointsPositions;                              // one for each point
    FIELDS(enemiesDamageSources, wavePointsIndex, enemiesIDs, wavePointsPositions)
    static void Send(const std::vector<int>& kinds, const std::vector<int>& points, const std::vector<int>& ids,
                     const std::vector<Vec2>& places) {
        // Three of these lists have the same type, so a swapped pair would compile and be read
        // wrongly.
        SendValues(kinds, points, ids, places);
    }
    void Process() override;
};
struct ActiveWavePointMessage : Message<ActiveWavePointMessage> {
    int pointIndex = 0, enemyIndex = 0;
    float toEnableTime = 0;
    // Send takes the time before the enemy, but the wire has it last: Send(2, 1.5f, 4) goes out as
    // 2, 4, 1.5.
    FIELDS(pointIndex, enemyIndex, toEnableTime)
    static void Send(int point, float time, int enemy) { SendValues(point, enemy, time); }
    void Process() override;
};
struct SketchTrapEndMessage : Message<SketchTrapEndMessage> {
    Vec2 rewardPosition; // of the box that appears now, if there is one
    FIELDS(rewardPosition)
    static void Send(Vec2 reward) { SendValues(reward); }
    void Process() override;
};
struct OnStartSpawnMessage : Message<OnStartSpawnMessage> {
    int chosenObjectIdx = 0, chosenCount = 0;
    float chosenPositionX = 0, chosenPositionY = 0;
    int spawnerId = 0;
    FIELDS(chosenObjectIdx, chosenCount, chosenPositionX, chosenPositionY, spawnerId)
    static void Send(int tSpawnerId, int objectIndex, int randomNumber, Vec2 chosenPosition) {
        // The spawner's id comes first in Send but last on the wire, and the position is split
        // into two floats.
        SendValues(objectIndex, randomNumber, chosenPosition.x, chosenPosition.y, tSpawnerId);
    }
    void Process() override;
    // Makes a client hold the message back until its room has the object with this id; without it,
    // Process could run before the spawner is known. Ids below kFirstHostID don't wait.
    int Awaits() const override { return spawnerId; }
};

struct ConsumableSpawnedMessage : Message<ConsumableSpawnedMessage> {
    int prefabID = 0;
    Vec2 position;
    FIELDS(prefabID, position)
    static void Send(int slot, Vec2 place) { SendValues(slot, place); }
    void Process() override;
};
// A hero takes what lies there.
struct ItemCollectedMessage : Message<ItemCollectedMessage> {
    std::string name;
    Vec2 position;
    int playerIndex = 0;
    FIELDS(name, position, playerIndex)
    static void Send(const std::string& name, Vec2 place, int hero) { SendValues(name, place, hero); }
    void Process() override;
};

struct DropCollecitbleMessage : Message<DropCollecitbleMessage> {
    CLASS_ENUM(CollecitbleType, Ink, Health, Gold)
    int bubbleTypeNumber = 0, bubbleValue = 0;
    // Send takes the velocity as a Vec2, and SendValues converts it to this type.
    Vec3 position, velocity;
    float scale = 0, time = 0; // `time` is the drop's lifetime in seconds
    bool autoCollection = false;
    float timeToEnableCollection = 0, timeToAutoCollection = 0;
    // Indices of heroes, -1 for none: who gets the drop from afar, and whom it flies to by itself.
    int collector = -1, autoCollector = -1;
    FIELDS(bubbleTypeNumber, bubbleValue, position, velocity, scale, time, autoCollection, timeToEnableCollection,
           timeToAutoCollection, collector, autoCollector)
    static void Send(CollecitbleType prefabType, Vec3 place, Vec2 speed, int value, float size, float lifetime,
                     bool isAutoCollected, float timeToEna, float timeToAutoCol, int owner = -1, int autoOwner = -1) {
        // Must follow the order of FIELDS. A missing value fails to compile, but swapped numbers
        // are converted silently.
        SendValues(int(prefabType), value, place, speed, size, lifetime, isAutoCollected, timeToEna, timeToAutoCol,
                   owner, autoOwner);
    }
    void Process() override;
};
