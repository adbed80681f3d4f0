#pragma once
#include "enemies/machines/shooting_state_machine.h"

class SoundEventEmitter;

// A caster. At its animation's event "Shoot" it sets a trap just ahead of the hero.
class ElderAlienStateMachine : public ShootingStateMachine {
public:
    Ref<SceneObject> trapPrefab; // has a DestroyOnAnimationEnd and a CheckPlayerTrigger
    Ref<SoundEventEmitter> shotInitSound;
    FIELDS(trapPrefab, shotInitSound)
    NEEDS("animator states: Idle Attack", "animator events: Shoot")

    void Start() override;
    void ReceiveEvent(const std::string& eventName) override;

    struct StateShooting : StateOf<ElderAlienStateMachine> {
        using StateOf::StateOf;
        void OnEnter(State* previousState) override;
        void Update() override;
    };

protected:
    Ref<SceneObject> PlaceTrap(Rotation turn); // ahead of the hero

    bool isShooting = false; // an attack has begun
    int trapPoolIdx = -1;
};
