#pragma once
#include "common/types/modifier.h"
#include "core/game_data.h"

class PlatformerCharacter2D;

// What makes heroes stronger: the items that each one carries, and the skills that the player has bought for all.

float ItemValue(const PlatformerCharacter2D& hero, Modifier modifier);
float ItemValue(const Ref<PlatformerCharacter2D>& hero, Modifier modifier); // 0 without one, as for an enemy's shot

using Skill = GameData::PlayerParameterType;
int SkillLevel(Skill skill);    // 0 until it is bought
float SkillFactor(Skill skill); // what that level makes of the number that it improves

bool RollsCritical(const Ref<PlatformerCharacter2D>& hero, int morePercent = 0);
