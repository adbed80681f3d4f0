#pragma once
#include "common/direction.h"
#include "engine/objects/component.h"

class Animator;
class DamageableObjectBase;
class LevelEntrance;
class ParticleSystem;

// Shuts one entrance while a fight runs in the room, and keeps the heroes on this side of it. See RoomClosing. It opens
// by itself when nobody of the fighters is left, also if they fell before it stood. Without any it waits to be opened:
// by the person, the box or the trap that shut the room.
class BlockadeWall : public Component {
public:
    Ref<Animator> anim;
    Ref<ParticleSystem> hideParticles; // a template
    Ref<LevelEntrance> levelEntrance;
    bool isGoingToBeDestroyed = false; // it has been opened
    std::vector<Ref<DamageableObjectBase>> fighters;
    FIELDS(anim, hideParticles, levelEntrance, isGoingToBeDestroyed)
    NEEDS("states: Hide", "parameters: Hide")

    static Vec2 StepInside(Direction side); // from a blockade on that side to where a hero is clear of it
    bool IsOpening() const { return isGoingToBeDestroyed; }
    void DestroyBlockade();             // lets everybody through at once, and is gone when it has been seen to open
    static void OpenRoomIfNoneStands(); // call it after opening some of them

    void Enabled() override;
    void Start() override;
    void Update() override;

private:
    bool HasBeenSeenToOpen() const;
    bool IsFightOver() const;
    void LetNobodyPast() const;
    void EmptyCorridor() const;
    bool IsInCorridor(Vec2 feet) const;
    bool IsWayToEntranceFree(Vec2 feet) const;
};
