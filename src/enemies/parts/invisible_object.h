#pragma once
#include "engine/objects/component.h"

// An enemy that can hide. Particles reveal it to a hero who has an item for seeing hidden things. It has no light or
// aura until it has come out.
class InvisibleObject : public Component {
public:
    Ref<SceneObject> visibleParticles;  // the template of the revealing particles
    Ref<SceneObject> particlesTranform; // their place; optional
    bool isHidden = false;              // set by the enemy's own behaviour
    FIELDS(visibleParticles, particlesTranform, isHidden)

    Ref<SceneObject> particles;

    void Start() override;
    void Update() override;

private:
    void EndDisguise();

    bool hasCreatedLight = false;
};
