#pragma once
#include "common/types/modifier.h"
#include "core/profile/game_data.h"

class PlatformerCharacter2D;

// Shortcuts to a hero's bonuses: the items that it carries, and the skills that the player has bought.

float ItemValue(const PlatformerCharacter2D& hero, Modifier modifier);
// 0 when `hero` is empty, as for an enemy's shot.
float ItemValue(const Ref<PlatformerCharacter2D>& hero, Modifier modifier);

using Skill = GameData::PlayerParameterType;
int SkillLevel(Skill skill);    // 0 until it is bought
float SkillFactor(Skill skill); // the factor that the bought level gives

bool RollsCritical(const Ref<PlatformerCharacter2D>& hero, int morePercent = 0);
