/*
 * Derives the pause between attacks: at Calm() 1, 0.4 seconds plus additionalTimeBetweenAttacks.
 */
#include "bosses/epilogue/epilogue_boss.h"

bool EpilogueBoss::HasPaused() const {
    return canShoot && HasWaited(float(additionalTimeBetweenAttacks) + 0.3f * Calm() + 0.1f);
}
COMPONENT(EpilogueBoss)
