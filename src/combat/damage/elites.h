#pragma once
// Elites are rare, tougher enemies, at most one in a room. The host decides which enemy is an elite.

// Returns an elite's health. The factor is smaller in later comic books, whose enemies are tough anyway.
int EliteHealth(int health, float modifier, int worldIndex, bool isRhythmBased);
bool IsComboChallengeRunning(); // for any hero; its enemies are never elites and are not counted
