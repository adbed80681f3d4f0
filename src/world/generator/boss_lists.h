#pragma once
#include "common/types/damage_info.h"

#include <vector>

std::vector<DamageSource> MiniBossesOfBook(int worldIndex);
std::vector<DamageSource>
AllBosses(); // book by book: its mini-bosses, then its main bosses; last those of the epilogue
