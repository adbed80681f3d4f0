#pragma once
#include "engine/objects/ref.h"

#include <vector>

class DamageableObjectEnemy;

// Writes the statistic EnemiesInRoom on the HUD. Call it after changing that number.
void ShowEnemiesInRoom();
// Call this before taking away an enemy that nobody could kill: the page then counts as cleared without it.
void ForgetMeeting(DamageableObjectEnemy& enemy);
// Lists an enemy, unless it is listed or there is none.
void AddOnce(std::vector<Ref<DamageableObjectEnemy>>& enemies, const Ref<DamageableObjectEnemy>& enemy);
