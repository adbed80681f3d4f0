#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

#include <optional>

class ParticleSystem;

// Ends an effect when its last particle is gone: a pooled one is switched off.
class ParticleSystemAutoDestroy : public Component, public IOnDestroy {
public:
    Ref<ParticleSystem> ps;
    float autoDestructionDelay = 0;
    float actualLifeTime = 0;           // seconds since it began
    bool detachUponDestruction = false; // plays on when its owner is destroyed
    bool disableInstead = false;
    FIELDS(autoDestructionDelay, actualLifeTime, detachUponDestruction, disableInstead)

    void OnDestroyCustom() override;

    void Created() override;
    void Enabled() override;
    void Start() override;
    void Update() override;

private:
    void ChangePlacesWithCopy();
    void SetDepth(float z);
    void PutInOwnPlace(SceneObject& copy) const;
    void MakeReadyToPlay(SceneObject& copy) const;

    bool initialLoopState = false, initialPrewarmState = false;
    std::optional<float> initialZValue;
};
