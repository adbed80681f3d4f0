/*
 * Gives SuperPowerShield its COMPONENT line; its one field is inline.
 */
#include "hero/super_power_shield.h"
COMPONENT(SuperPowerShield)
