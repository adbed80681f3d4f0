#pragma once
#include "engine/objects/component.h"

// For a screen that opens unasked, or asks about a loss: until it could be read, Submit and clicks are dropped
// everywhere, and while it opens, no other button is selected either. Whoever presses that early means what was there
// before.
class ReadingTime : public Component {
public:
    float seconds = 0.6f;     // real time since the screen was shown, however often it is pressed meanwhile
    bool needsAPause = false; // each early press begins it anew: for a loss, which nobody may mash his way into
    FIELDS(seconds, needsAPause)

    void Begin(float time);      // anew, as what a press does there has changed
    static bool IsRunning();     // on any screen that is shown
    static bool IsOpening();     // the same, without what was begun anew
    static bool IsPauseNeeded(); // before the next press can answer

    void Update() override;

protected:
    void GoLive() override;
    void GoDark() override;

private:
    double ends_ = 0, opensUntil_ = 0;
};
