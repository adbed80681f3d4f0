/*
 * Contains only the COMPONENT line, as the class has just fields.
 */
#include "enemies/dependent_on_objects_enemy_shield.h"

COMPONENT(DependentOnObjectsEnemyShield)
