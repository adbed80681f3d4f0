#include "hazards/dependent_object_spawner_on_start.h"

COMPONENT(DependentObjectSpawnerOnStart)
