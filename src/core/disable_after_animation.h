#pragma once
#include "engine/objects/component.h"

// The end of a page turn: it lets the rooms load, waits for a key, and dives into the new page.
class DisableAfterAnimation : public Component {
public:
    OPERATIONS(ClickContinue)
    NEEDS("states: NextPage_NextPage_Idle NextPage_NextPage_Zoom", "parameters: Ready Ready_02", "children: Gfx")
    void ClickContinue() { waitingForKeyPress = false; }

    void Update() override;
    void Disabled() override { MoveDrawings(true); } // the game may have gone to the title while they stood still

private:
    void BeginLoading();
    void GoOnWhenAsked();
    void MoveDrawings(bool isMoving) const;

    float doneLoadingTime = 0; // real seconds
    bool waitingForKeyPress = false;
};
