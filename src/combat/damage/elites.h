#pragma once
#include "common/types/damage_source.h"

class World;

// Elites are rare and tough, one in a room at most. The host alone decides who is one.

int EliteChance(DamageSource kind); // percent
// Fewer times as much in the later comic books, whose enemies are tough anyway.
int EliteHealth(int health, float modifier, int worldIndex, bool isRhythmBased);
bool MayRollElite(const World& world); // in the room that is played

bool IsComboChallengeRunning(); // of any hero: its enemies are neither elites nor counted
