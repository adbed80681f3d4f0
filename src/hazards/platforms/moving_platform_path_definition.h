#pragma once
#include "common/direction.h"
#include "enemies/paths/path_definition.h"
#include "world/persistent_object.h"

class MovingPlatform;

// A path that makes its own platforms: one that shuttles, or a stream of them that travel one way and vanish at the
// end. What it draws by chance is kept with the room.
class MovingPlatformPathDefinition : public PathDefinition, public PersistentObject::IPersistentStatus {
public:
    CLASS_ENUM(MovingDirection, TwoWay, Forward, Backward, Random)
    MovingDirection moveDirection = MovingDirection::TwoWay;
    std::vector<std::string> possibleSequencesList; // such as "010": which platforms carry a hazard; one is drawn
    Ref<SceneObject> movingObjectPrefab;            // with a MovingPlatform and a FollowPath
    float pauseTime = 2;                            // seconds between two platforms of a stream
    int platformSpeed = 10;                         // units a second
    FIELDS(moveDirection, possibleSequencesList, movingObjectPrefab, pauseTime, platformSpeed)

    std::vector<bool> dangerSequence;
    int platformNumber = 0;              // the next platform's place in dangerSequence
    Direction direction = Direction::Up; // from the first point to the second
    int chosenSequenceIndex = -1, chosenMovingDirection = -1;
    bool isSpawningPlatforms = false, hasBeenStarted = false;

    static std::vector<bool> ReadSequence(std::string_view sequence); // skips all but 0 and 1
    void InstantiatePlatform() { InstantiatePlatform(Points.at(0)->Position()); }
    void InstantiatePlatform(Vec3 spawnPosition);

    void ApplyStatus(PersistentObject::Status status) override;
    void GetStatus(PersistentObject::Status& status) override;

    void Start() override;
    void Enabled() override;
    void Disabled() override;

private:
    bool IsStream() const { return moveType == MoveType::OneDirection; }
    void DrawChoices();
    void ApplyDirection();
    bool IsNextDangerous() const;
    void Furnish(MovingPlatform& platform) const;
    void GoOnInSequence();
    int DrawOnce(std::string_view what, int from, int end) const;
    void MakeFirstPlatforms();
};
