#pragma once
#include "engine/objects/component.h"

class FlyingAgent;
class PositionHistory;
class SoundEventEmitter;

// Makes a drone fly around walls to its place beside the hero, and whir when it changes course.
class FlyingDrone : public Component {
public:
    Ref<FlyingAgent> agent;
    Ref<SoundEventEmitter> moveEventEmitter;
    Ref<PositionHistory> positionHistory;
    FIELDS(agent, moveEventEmitter, positionHistory)

    Ref<SceneObject> targetTransform;

    void FlyTo(const Ref<SceneObject>& place); // after the throw; it follows that place from then on
    void ResetTimer();
    void Update() override;

private:
    void SetSteering(bool steers);
    void Follow(Vec2 target);
    void Whir();

    float lifeTime = 0, moveSoundTimer = 0; // seconds since the throw, and since it last whirred
    Vec2 previousMoveDirection, lastTarget;
};
