#pragma once
#include "core/profile/game_data.h"

// The epilogue has begun, and its last boss still lives.
constexpr bool IsEpilogueUnderWay(GameData::StoryVariant story) {
    return story >= GameData::StoryVariant::EpilogueEntered && story <= GameData::StoryVariant::EpilogueBossSecondTime;
}

// The author, who is the last boss, has beaten the heroes at least once.
constexpr bool HasLostToAuthor(GameData::StoryVariant story) {
    return story >= GameData::StoryVariant::EpilogueMainBossFightLost;
}
