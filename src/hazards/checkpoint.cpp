/*
 * Registers a component that only holds data and overrides no engine callbacks.
 */
#include "hazards/checkpoint.h"
COMPONENT(Checkpoint)
