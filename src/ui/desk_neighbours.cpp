/*
 * Contains just the COMPONENT line for the panel about beaten main bosses.
 */
#include "ui/desk_neighbours.h"

#include "engine/animation/animator.h"

COMPONENT(UIKilledBossesComicUnlocked)
