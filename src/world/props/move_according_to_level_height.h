#pragma once
#include "engine/objects/component.h"

struct Level;

// Lowers a book's backdrop for tall rooms, so that its horizon stays near their ground.
class MoveAccordingToLevelHeight : public Component {
public:
    std::weak_ptr<Level> currentLevel;

    void ChangePosition();

    void Created() override;
};
