/*
 * Registers a component that adds no data or behaviour of its own.
 */
#include "presentation/disable_on_no_blood.h"

COMPONENT(DisableOnNoBlood)
