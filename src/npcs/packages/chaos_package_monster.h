#pragma once
#include "common/types/damage_callbacks.h"
#include "world/room_closing.h"

class InteractableItem;
struct Level;

// The monster that has swallowed the box of its room. The room is shut and drawn in pencil until it dies.
class ChaosPackageMonster : public Component, public IOnDestroy {
public:
    Ref<InteractableItem> package;

    void Start() override;
    void OnDestroyCustom() override; // not called when the room is only unloaded

private:
    std::weak_ptr<Level> room_;
};
