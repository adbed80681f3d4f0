#pragma once
#include "engine/objects/component.h"

// Runs along the ground to both sides of where a stomp landed, until a ledge or a wall. After a long fall it stuns
// enemies, for heroes that have learnt it. Switched off while no wave runs.
class StompShockwave : public Component {
public:
    float stunTime = 1.5f; // seconds
    float radius = 10;
    float invokeTime = 0.2f; // seconds left of this wave
    float propagationFrequency = 0.015f;
    float actualXShift = 0; // how far it has come
    bool hasBeenStarted = false;
    Vec3 startPosition;
    Ref<SceneObject> stompShockwaveParticle;
    std::array<bool, 2> onGround{true, true}; // the left and the right front run on
    int count = 0;
    float stompDistance = 0; // units of the fall
    FIELDS(stunTime, radius)

    void GenerateShockwave();

    void Enabled() override;
    void Update() override;

private:
    bool StunsEnemies() const;
    void Shockwave();
    void StunEnemies() const;
    RoutineId wave_;
};
