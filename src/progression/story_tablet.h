#pragma once
#include "core/profile/game_data.h"

// Shows a written piece of the story. It is made of widgets, so the same one stands in rooms and on screens.
class StoryTablet : public Component {
public:
    std::vector<Ref<SceneObject>> storyFragments; // by story variant
    bool epilogueLetter = false;                  // it shows a boss's letter in place of the current story
    GameData::StoryVariant epilogueLetterStoryFragment = GameData::StoryVariant::EpilogueKilledVampire;
    FIELDS(storyFragments, epilogueLetter, epilogueLetterStoryFragment)

    void EnableStoryFragment(int storyFragmentIdx); // ignores an index that it doesn't have

    void AdvanceStory() const; // the player has got as far as what it shows

    void Enabled() override;
    void Disabled() override { epilogueLetter = false; }
};
