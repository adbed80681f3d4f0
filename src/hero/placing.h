#pragma once
#include "engine/math.h"

class PlatformerCharacter2D;

// Puts the hero somewhere else, in this room or the next. What he was doing is over: a dash, a fall, the lift through a
// floor, and the speed that the end of a pause would give back. With `aside` he stands so far beside the place, unless
// a wall is in the way: then two heroes share it, and move apart later. Set alignWithGround afterwards for who shall
// stand on the ground below at once.
void PlaceHero(PlatformerCharacter2D& hero, Vec2 place, float aside = 0);

// Returns whether a trap is so close that it touches a hero who stands there, or soon will. A trap that pauses counts,
// too, like a vent between two flames.
bool IsBesideTrap(Vec2 place);
