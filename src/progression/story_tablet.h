#pragma once
#include "core/game_data.h"

// Shows a written piece of the story in a story room.
// TODO: showing it; only what the epilogue's bosses set exists.
class StoryTablet : public Component {
public:
    bool epilogueLetter = false; // it shows a boss's letter in place of the current story
    GameData::StoryVariant epilogueLetterStoryFragment = GameData::StoryVariant::EpilogueKilledVampire;
    FIELDS(epilogueLetter, epilogueLetterStoryFragment)
};
