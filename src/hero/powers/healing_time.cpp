/*
 * Holds only the power's COMPONENT entry, since TimedPower supplies its behaviour.
 */
#include "hero/powers/healing_time.h"

COMPONENT(HealingTime)
