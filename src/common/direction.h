/*
 * Lists the four directions ahead of NumDirections, which thereby counts them.
 */
#pragma once
#include "engine/data/fields.h"

ENUM(Direction, Up, Right, Down, Left, NumDirections, None)
