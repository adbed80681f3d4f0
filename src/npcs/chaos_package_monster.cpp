/*
 * Holds only the COMPONENT line of a class without members.
 */
#include "npcs/chaos_package_monster.h"

COMPONENT(ChaosPackageMonster)
