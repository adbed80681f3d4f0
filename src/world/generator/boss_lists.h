#pragma once
#include "common/types/damage_info.h"

#include <vector>

std::vector<DamageSource> MiniBossesOfBook(int worldIndex);

// Book by book: its mini-bosses, then its main bosses; last those of the epilogue.
std::vector<DamageSource> AllBosses();
