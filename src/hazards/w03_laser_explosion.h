#pragma once
#include "engine/objects/component.h"

class SoundTrigger;

// A fan of short-lived beams: where an alien's shot has struck a wall, or from a vampire's rune. It is placed turned by
// -90 degrees, and lasts until its first beam has played its state "End".
class W03LaserExplosion : public Component {
public:
    std::vector<Ref<SceneObject>> lasers;                             // each has an animator with the switch "Visible"
    std::vector<Ref<SceneObject>> lasersToScaleTransforms;            // one for each laser, stretched to its length
    float startAngle = 0, endAngle = 0, angleUpDownRandomization = 0; // degrees
    float wallBasicAngle = 0;                                         // degrees: away from that wall
    Ref<SceneObject> onDestroyParticle;                               // a template
    bool disableInstead = false;
    Ref<SoundTrigger> onExplosionSoundTrigger;
    FIELDS(lasers, lasersToScaleTransforms, startAngle, endAngle, angleUpDownRandomization, wallBasicAngle,
           onDestroyParticle, disableInstead, onExplosionSoundTrigger)
    NEEDS("lasers parameters: Visible", "lasers states: Idle End")

    std::vector<Vec2> directions;

    void Enabled() override;
    void Update() override;
    void Disabled() override { directions.clear(); }

private:
    bool hasBurntOut = false, isGoingToBeDestroyed = false;
};
