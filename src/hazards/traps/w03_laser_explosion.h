#pragma once
#include "engine/objects/component.h"

class SoundTrigger;

// The fan of short-lived beams that springs from a wall where an alien's shot has struck it.
class W03LaserExplosion : public Component {
public:
    std::vector<Ref<SceneObject>> lasers;                             // each with an animator on or below it
    std::vector<Ref<SceneObject>> lasersToScaleTransforms;            // of each laser, what is stretched to the wall
    float startAngle = 0, endAngle = 0, angleUpDownRandomization = 0; // degrees
    float wallBasicAngle = 0;                                         // degrees: away from that wall
    Ref<SceneObject> onDestroyParticle;                               // a template
    bool disableInstead = false;                                      // of being destroyed, for the pool
    Ref<SoundTrigger> onExplosionSoundTrigger;
    FIELDS(lasers, lasersToScaleTransforms, startAngle, endAngle, angleUpDownRandomization, wallBasicAngle,
           onDestroyParticle, disableInstead, onExplosionSoundTrigger)
    NEEDS("lasers states: Idle End", "lasers parameters: Visible")

    std::vector<Vec3> directions;
    Ref<SceneObject> activeRemovalParticles;
    bool isGoingToBeDestroyed = false;

    void Enabled() override;
    void Update() override;
    void Disabled() override { directions.clear(); }

private:
    void Spread();
    float DrawAngle(size_t beam) const;
    float EvenAngle(size_t beam) const;
    void StretchToWalls() const;
    void Burst();
    void End();

    bool hasBurst_ = false;
};
