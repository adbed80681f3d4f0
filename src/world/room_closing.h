#pragma once
#include "common/direction.h"
#include "engine/objects/component.h"

class BlockadeWall;
class LevelEntrance;
class PlatformerCharacter2D;
struct Level;

// For whoever opens the room again: every such component on the object of a RoomClosing is given its blockades.
class BlockadeOwner {
public:
    virtual ~BlockadeOwner() = default;
    std::vector<Ref<BlockadeWall>> blockadeWalls;

    virtual void TakeBlockade(const Ref<BlockadeWall>& blockade) { blockadeWalls.push_back(blockade); }
    void OpenBlockades(); // those that still stand; the current room no longer counts as blocked
};

// Closes the current room in its first frame: a blockade for each open entrance, and the heroes inside. Whoever runs
// the fight, the challenge or the trap adds it to their own object. A room of the epilogue opens by itself.
class RoomClosing : public Component, public BlockadeOwner {
public:
    bool hasBlockedEntrance = false; // clear it to close the room once more
    bool sketchBlockade = false;     // pencil lines in place of gates
    bool epilogueBlockade = false;   // it pulls the heroes in, and opens when all enemies are dead
    bool challengeBlockade = false;
    FIELDS(hasBlockedEntrance, sketchBlockade, epilogueBlockade, challengeBlockade)

    Ref<LevelEntrance> closestEntrance; // to the first hero, in a room that pulls the heroes in
    float closestDistance = 0;
    Ref<SceneObject> closestBlockade;
    std::vector<Ref<LevelEntrance>> levelEntrances;

    void PlacePlayer(const LevelEntrance& entrance, Vec3 blockadePosition) const; // just inside that blockade
    void EnsurePlayersInside() const;

    void Update() override;
    void Destroyed() override;

private:
    void Close();
    void CatchHeroes(const std::vector<Ref<SceneObject>>& blockades);
    bool CatchesHeroes(const Level& room) const;
    Ref<SceneObject> Block(LevelEntrance& entrance);
    void LinkToEnemy(BlockadeWall& wall) const;
    void HandToOwners(const Ref<BlockadeWall>& wall);
    void NoteIfClosest(LevelEntrance& entrance, const Ref<SceneObject>& blockade);
    void PutInside(PlatformerCharacter2D& hero, Direction side, Vec3 blockadePosition) const;
    void OpenWhenClear();
    void OpenRoom();
};

// Covers a sudden change of the room with a white flash.
void FlashWhite(Vec2 place);
