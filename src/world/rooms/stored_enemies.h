#pragma once

struct Level;

// Takes the enemies out of a room that has just been set up, and puts those of its record there. With `withAlienGear`
// they get their teleports and shields back.
void RestoreStoredEnemies(Level& room, bool withAlienGear);
