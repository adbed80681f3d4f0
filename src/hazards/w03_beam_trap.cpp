/*
 * Registers W03BeamTrap, which here holds just its list of balls.
 */
#include "hazards/w03_beam_trap.h"

COMPONENT(W03BeamTrap)
