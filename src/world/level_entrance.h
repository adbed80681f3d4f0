#pragma once
#include "common/direction.h"
#include "engine/objects/component.h"

class PlatformerCharacter2D;
struct Level;

// An opening in a room's edge. One that the page doesn't use is walled up when the room is set up, and switched off.
// An open one holds the heroes who push through it, and takes them next door once all of them want to go.
class LevelEntrance : public Component {
public:
    using Direction = ::Direction;
    static constexpr float extraXOffset = 3.2f; // so far behind an opening in a wall a hero has left, and arrives

    Direction direction = Direction::Up;
    std::vector<int> EntranceVerts, EntranceBackgroundVerts; // the corners that make it, in the rock's two outlines
    bool testClosed = false, testOpen = false;               // for trying out a room
    std::vector<Ref<SceneObject>> DisableIfActive;           // only there when it is walled up
    std::vector<Ref<SceneObject>> DisableIfInactive;         // only there when it is open
    std::vector<Ref<SceneObject>> entranceLights;            // templates: one for each direction, for each of 3 pages
    std::vector<Ref<SceneObject>> sketchEntranceLights;      // one for each direction
    Ref<SceneObject> entranceAdd;                            // the mark in the panel's border, once it has been used
    bool isSecretPossible = false;
    Ref<SceneObject> loadingObject; // shown while the room behind is still being loaded
    FIELDS(direction, EntranceVerts, EntranceBackgroundVerts, testClosed, testOpen, DisableIfActive, DisableIfInactive,
           entranceLights, sketchEntranceLights, entranceAdd, isSecretPossible, loadingObject)
    // RoomClosing is added while the game runs, where no builder sees it, so its templates are named here too.
    NEEDS("templates: LevelEntrance_Light_NextPage_01 LevelEntrance_Light_NextPage_02 Prefabs/UI/BossMarker_01",
          "templates: W01_Fore_BatSwarm_01 W01_Fore_BatSwarm_02 W01_Fore_BatSwarm_03 WhiteFade",
          "templates: DoorBlocker_Up DoorBlocker_Right DoorBlocker_Down DoorBlocker_Left",
          "templates: ScrivoShieldLine_Up ScrivoShieldLine_Right ScrivoShieldLine_Down ScrivoShieldLine_Left",
          "templates: DoorBlockade_WithColider_Up DoorBlockade_WithColider_Right",
          "templates: DoorBlockade_WithColider_Down DoorBlockade_WithColider_Left")

    bool isDisabled = false; // walled up
    bool hasSecretEntranceEnabled = false;
    int numWasUsed = 0;                 // both ways
    std::shared_ptr<Level> loadedLevel; // the room for which loadingObject waits

    static constexpr Direction OppositeDirection(Direction side) {
        switch (side) {
        case Direction::Up: return Direction::Down;
        case Direction::Right: return Direction::Left;
        case Direction::Down: return Direction::Up;
        case Direction::Left: return Direction::Right;
        default: return Direction::None;
        }
    }
    static Vec2 DirectionToVector(Direction side); // out of the room; throws for what is no side
    static Rotation DirectionToRotation(Direction localDirection);
    float DepthOf(Vec2 point) const; // how far inside the room it is; below 0 behind the opening
    bool IsBehind(Vec2 point) const; // it is in this opening, and not only beyond the wall
    void KeepHeroesInside() const;   // whoever is behind an open one is put back into the room

    void CheckIfDisabled(); // open or walled up, as the current room has it
    void CloseEntrance();
    static Ref<SceneObject> GetBatSwarmPrefab(); // often none
    void PlaceAndEnableEntranceAdd();
    void EnterEntrance(); // the heroes go through

    void Enabled() override;
    void Start() override;
    void Update() override;

private:
    // What the heroes want at this opening, all together.
    struct Wishes {
        bool someoneLeaves = false;    // he pushes out
        bool someoneStays = false;     // he is elsewhere in the room
        bool someoneTurnsBack = false; // he walks away from the opening
    };

    // Two names that are easily taken for each other.
    const std::vector<Ref<SceneObject>>& DressingOfWall() const { return DisableIfActive; }
    const std::vector<Ref<SceneObject>>& DressingOfOpenWay() const { return DisableIfInactive; }

    bool StaysOpen(const Level& room) const;
    void OpenEntrance(Level& room);
    bool IsPlaceOfSecret(const Level& room) const;
    void HangBats() const;
    void DressWall();
    void CreateLights(const Level& room);
    void LightWayToNextPage() const;
    void WarnOfDarkness() const;
    void MarkBoss();
    void KeepEnemiesInside() const;
    void WatchHeroes();
    Wishes HoldHeroes();
    void NoteOldPush(const PlatformerCharacter2D& hero, bool isPushing);
    void NoteLeaving(PlatformerCharacter2D& hero, Wishes& wishes) const;
    void NoteStaying(const PlatformerCharacter2D& hero, Wishes& wishes) const;
    bool HasGoneThrough(const PlatformerCharacter2D& hero) const;
    bool IsPushingOut(const PlatformerCharacter2D& hero) const;
    void HoldBack(PlatformerCharacter2D& hero) const;
    void HelpJumps() const;
    void HelpJump(PlatformerCharacter2D& hero) const;
    static bool DoAllGo(const Wishes& wishes);
    void LeaveTogether(const Wishes& wishes);
    void AnnounceLeaving();
    void TakeBackAnnouncement();
    Vec2 AtDepth(Vec2 place, float depth) const;
    bool IsWaitingForRoom() const { return bool(loadedLevel); } // from EnterEntrance on, if it isn't loaded yet
    void StopWaiting();

    std::weak_ptr<Level> behind_; // the room that it leads to
    Ref<SceneObject> bossMarker_;
    bool hasAnnounced_ = false;       // in the last frame, that the heroes go through here
    std::array<bool, 2> isOldPush_{}; // by hero: he has been pushing since he arrived
};
