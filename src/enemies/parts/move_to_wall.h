#pragma once
#include "engine/objects/component.h"

class Animator;

// Slides sideways until a wall is near, and vanishes there. Of several that start together the first goes left, the
// others right. Its animator has the switch Visible and the state Hide.
class MoveToWall : public Component {
public:
    Ref<SceneObject> centerPoint; // from where it looks for the wall
    float speed = 0;              // units a second
    int minDistanceToWall = 0;
    FIELDS(centerPoint, speed, minDistanceToWall)
    NEEDS("states: Hide", "parameters: Visible")

    void Start() override;
    void Update() override;

private:
    Ref<MoveToWall> FindUndecided() const;

    Ref<Animator> anim;
    bool moveRight = false, stopped = false;
    bool changedDirection = false; // the direction has been chosen
};
