#pragma once

// Writes the statistic EnemiesInRoom on the HUD. Call it after changing that number.
void ShowEnemiesInRoom();
