/*
 * Gives SuperPowerParameters its COMPONENT line; the header holds the rest.
 */
#include "hero/super_power_parameters.h"

COMPONENT(SuperPowerParameters)
