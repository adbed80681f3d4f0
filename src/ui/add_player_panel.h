#pragma once
#include "ui/main_menu.h"

class Controller;

// Waits for a second player on this device: whoever presses a button on another pad than the one in use is in, or a key
// beside it.
class AddPlayerPanel : public Component, public MenuScreen {
public:
    float inputBlockTime = 0;            // seconds since it was opened: the press that did it doesn't count
    Ref<Controller> previouslyActivePad; // of who opened it; none for keyboard, mouse and touch
    Ref<SceneObject> controllerUsedText; // that pad is taken
    bool isGoingToContinue = false;      // with the stored run
    FIELDS(controllerUsedText)

    void Back();

    void Opened() override;
    void Update() override;

private:
    void Join(const Ref<Controller>& pad);
};
