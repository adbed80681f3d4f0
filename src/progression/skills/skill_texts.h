#pragma once
#include "core/profile/game_data.h"

// What a skill does at its level and at the next, as the player reads it.
struct SkillEffects {
    std::string current, next;
};
SkillEffects DescribeEffects(const GameData::PlayerParameter& skill, GameData::PlayerParameterType type);
