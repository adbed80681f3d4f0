#include "engine/physics/physics.h"

void Physics::Start() {}
void Physics::Stop() {}
void Physics::Step(float) {}
