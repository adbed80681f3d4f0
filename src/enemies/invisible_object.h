#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// An enemy that can hide. It gives itself away to a hero whose items let him see such things, and has no light or aura
// before it has come out.
class InvisibleObject : public Component {
public:
    Ref<SceneObject> visibleParticles;  // the template of what gives it away
    Ref<SceneObject> particlesTranform; // where that is, if not on the object itself
    bool isHidden = false;              // said by the enemy's own behaviour
    FIELDS(visibleParticles, particlesTranform, isHidden)

    Ref<SceneObject> particles;

    void Start() override;
    void Update() override;

private:
    void LightUp();

    Ref<PlatformerCharacter2D> player; // the nearest one at the start
    bool hasCreatedLight = false;
};
