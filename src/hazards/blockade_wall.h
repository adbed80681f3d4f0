#pragma once
#include "common/direction.h"
#include "engine/objects/component.h"

class Animator;
class LevelEntrance;
class ParticleSystem;

// Shuts one entrance while a fight runs in the room, and keeps the heroes on this side of it. See RoomClosing.
class BlockadeWall : public Component {
public:
    Ref<Animator> anim;
    Ref<ParticleSystem> hideParticles; // a template
    Ref<LevelEntrance> levelEntrance;
    bool isGoingToBeDestroyed = false; // it has been opened
    FIELDS(anim, hideParticles, levelEntrance, isGoingToBeDestroyed)
    NEEDS("states: Hide", "parameters: Hide")

    static Vec2 StepInside(Direction side); // from a blockade on that side to where a hero is clear of it
    void DestroyBlockade();                 // lets everybody through at once, and is gone when it has been seen to open

    void Enabled() override;
    void Start() override;
    void Update() override;

private:
    void EmptyCorridor() const;
    bool IsInCorridor(Vec2 feet) const;
};
