#pragma once
#include "enemies/path_definition.h"

// Moves its object along a path.
class FollowPath : public Component {
public:
    Ref<PathDefinition> Path;
    Vec3 StartPoint;                                        // where the path begins
    std::optional<PathDefinition::Enumerator> currentPoint; // none before the first step
    FIELDS(Path)
};
