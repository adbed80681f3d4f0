#pragma once

// A screen on which an online client follows what the host chooses.
class ActionableUI {
public:
    virtual ~ActionableUI() = default;
    virtual void RemoteActionTaken(int actionIndex) = 0;
};
