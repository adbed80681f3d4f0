#pragma once
#include "enemies/path_definition.h"

// Moves its object along a path, from point to point.
class FollowPath : public Component {
public:
    Ref<PathDefinition> Path;
    float Speed = 1;                                        // units a second
    float MaxDistanceToGoal = 0.2f;                         // near enough to go on to the next point
    Vec3 StartPoint;                                        // where the path begins
    std::optional<PathDefinition::Enumerator> currentPoint; // none before the first step
    FIELDS(Path, Speed, MaxDistanceToGoal)

    void Start() override;
    void Update() override;
};
