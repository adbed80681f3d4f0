#pragma once
#include "engine/objects/component.h"

// Floods a room with enemies and kills the older ones, for measuring speed. The Y key ends it.
class StressTest : public Component {
public:
    static inline bool isStressTest = false; // while it is set, nothing that dies leaves drops

    std::vector<Ref<SceneObject>> enemyTemplates; // used in turn
    float step = 0.05f;                           // seconds from one enemy to the next
    FIELDS(enemyTemplates, step)

    std::vector<Ref<SceneObject>> instantiatedEnemies; // the oldest first
    int enemyCounter = 0;

    void Start() override;
    void Update() override;

private:
    void Spawn();
    void HitAllBut(size_t newest);

    float timer = 0; // seconds until the next step
};
