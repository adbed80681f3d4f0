#pragma once
#include "core/profile/game_data.h"

class Label;
class StoryTablet;

// The page of the handbook on which the story can be read again, as far as it has been seen. Its page p shows fragment
// p - 1.
class StoryHandbookPanel : public Component {
public:
    Ref<StoryTablet> tablet;
    Ref<SceneObject> frame; // behind the tablet
    Ref<SceneObject> arrowL, arrowR;
    Ref<Label> fragmentNumberText;
    std::vector<Ref<SceneObject>> storyFragmentsGroups; // by page
    FIELDS(tablet, frame, arrowL, arrowR, fragmentNumberText, storyFragmentsGroups)

    int currentlyDisplayedStory = -1; // the page; it is kept while the program runs

    void FormerStoryFragment() { Turn(-1); }
    void NextStoryFragment() { Turn(1); }
    OPERATIONS(FormerStoryFragment, NextStoryFragment)
    // With a pad the arrows show their labels, and otherwise their buttons.
    static void SetArrowsEnabled(const SceneObject& arrowL, const SceneObject& arrowR);

    void Enabled() override;
    void Start() override { Display(); } // after the tablet, which shows the current story when it is enabled
    void Update() override;

private:
    void Turn(int step);
    void Display();

    int heldStep_ = 0;
};
