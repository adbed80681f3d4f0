#pragma once
#include "engine/objects/component.h"
#include "engine/physics/layers.h"

class Animator;

// A hatch in the ceiling. It shows itself when a hero passes straight beneath it, and drops one spider bot.
class W02SpiderDoor : public Component {
public:
    Ref<SceneObject> spawnTransform;
    LayerMask layerMask; // what its look downward can meet
    FIELDS(spawnTransform, layerMask)
    NEEDS("states: Hidden Idle", "parameters: Show", "templates: W02_SpiderBot_01")

    void Enabled() override;
    void Start() override;
    void Update() override;

private:
    void ClearDropZone() const;
    bool IsHeroBeneath() const;
    void DropSpider();
    void MarkOut();

    Ref<Animator> animator;
    bool alreadyOut = false;
};
