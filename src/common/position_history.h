#pragma once
#include "engine/objects/component.h"

// Records an object's recent positions. Enemies aim at an earlier position, so that their shots can be dodged.
class PositionHistory : public Component {
public:
    std::vector<Vec3> positionHistory; // the oldest first
    int historyCount = 50;
    float step = 0.1f;       // seconds between two samples
    Ref<SceneObject> target; // the object itself if there is none
    FIELDS(historyCount, step, target)

    Vec3 GetPosition(float secondsAgo);
    void ClearHistory();

    void Start() override { ClearHistory(); }
    void Update() override;

private:
    float updateTimer = 0;
};
