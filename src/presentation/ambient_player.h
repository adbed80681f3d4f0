#pragma once
#include "engine/objects/component.h"

// Wind, birds and machines behind everything. Each run hears the next of its world's.
class AmbientPlayer : public Component {
public:
    static inline int ambientIndex = 1;

    static void NextAmbient() { ++ambientIndex; }
};
