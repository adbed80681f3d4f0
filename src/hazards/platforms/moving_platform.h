#pragma once
#include "common/direction.h"
#include "enemies/paths/path_definition.h"
#include "engine/render/sprite.h"

class CheckPlayerTrigger;
class PlatformerCharacter2D;
class SpriteRenderer;

// A moving floor that carries the heroes who stand on it, and perhaps an enemy or a hazard.
class MovingPlatform : public Component {
public:
    struct SignAppearance {
        Direction direction = Direction::Up;
        PathDefinition::MoveType moveType = PathDefinition::MoveType::OneDirection;
        Asset<Sprite> signSprite;
        FIELDS(direction, moveType, signSprite)
    };

    bool isDangerous = false;                 // its hazard is shown
    bool isDestroyingOnPathEnd = false;       // for platforms that travel one way in a stream
    std::vector<Ref<SceneObject>> dangerType; // hidden hazards, by page
    std::vector<Ref<SceneObject>> enemyType;  // hidden enemies, of which one is drawn; an empty entry is none
    Ref<SpriteRenderer> sign;                 // shows which way it moves
    Ref<CheckPlayerTrigger> checkPlayerTrigger;
    std::vector<SignAppearance> signAppearances;
    FIELDS(isDangerous, isDestroyingOnPathEnd, dangerType, enemyType, sign, checkPlayerTrigger, signAppearances)

    Vec3 lastFramePosition, movementVector3;
    bool hasActiveEnemy = false, isPlayerMounted = false;
    int chosenSignIndex = 0;

    // These show the first sign that fits. Without one the sign stays as it is.
    void SetSignApperance(Direction direction, PathDefinition::MoveType moveType);
    void SetSignApperance(PathDefinition::MoveType moveType);
    void SetSignApperance(int signIdx);
    void MountPlayer() { isPlayerMounted = true; }
    void UnMountPlayer() { isPlayerMounted = false; }
    OPERATIONS(MountPlayer, UnMountPlayer)

    void Enabled() override;
    void Start() override;
    void Update() override;

private:
    void TakeEnemyAboard();
    void ShowRider(SceneObject& rider);
    void ShowHazard() const;
    bool StoodOnIt(const PlatformerCharacter2D& hero) const;
    static Ref<Collider> FindFloorOf(const PlatformerCharacter2D& hero, float rise);
};
