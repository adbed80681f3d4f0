/*
 * Turns a direction into a vector of length one, with y pointing up.
 */
#include "common/geometry.h"

Vec3 CommonTools::DirectionToVector3(Direction direction) {
    switch (direction) {
    case Direction::Up: return {0, 1};
    case Direction::Right: return {1, 0};
    case Direction::Left: return {-1, 0};
    default: return {0, -1};
    }
}
