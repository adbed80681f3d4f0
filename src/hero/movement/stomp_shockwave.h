#pragma once
#include "engine/objects/component.h"

// A wave that runs along the ground to both sides of a stomp, up to a ledge or a wall. With the skill, it stuns enemies
// after a long fall. The component is disabled while no wave runs.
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
    std::array<bool, 2> onGround{true, true}; // whether the left and the right front are still running
    int count = 0;
    float stompDistance = 0; // units of the fall
    FIELDS(stunTime, radius)

    void GenerateShockwave();

    void Enabled() override;
    void Update() override;

private:
    bool StunsEnemies() const;
    void Shockwave();
    void ShowOrEndFront(size_t which);
    void ShowWaveAt(Vec2 place) const;
    void StunEnemies() const;
    void EndWave();
    RoutineId wave_;
};
