/*
 * The shared base defines its members inline, leaving just its COMPONENT line here.
 */
#include "hero/super_power.h"

COMPONENT(SuperPower)
