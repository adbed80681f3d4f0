#pragma once
#include "engine/objects/component.h"

// Becomes the current checkpoint when a hero passes it.
class Checkpoint : public Component {
public:
    float cameraFov = 90; // degrees
    FIELDS(cameraFov)
    NEEDS("children: spawnPoint cameraPoint")

    void TriggerEntered(const Ref<Collider>& other) override;
};
