#pragma once
#include "ui/panels/main_menu.h"

class Controller;

// Waits for a second local player, who joins by pressing a button on a device that the first player is not using. Who
// has joined already changes to that device.
class AddPlayerPanel : public Component, public MenuScreen {
public:
    Ref<Controller> previouslyActivePad; // the first player's pad; none for keyboard, mouse and touch
    Ref<SceneObject> controllerUsedText; // says that the pad is already in use
    Ref<Text> titleText, taskText;
    bool isGoingToContinue = false; // the saved run will be continued
    FIELDS(controllerUsedText, titleText, taskText)

    void Back();

    void Opened() override;
    void Update() override;

private:
    // What the second player can't join with, because the first one has it in his hands. With Nothing they may swap:
    // the first one gets what the second one doesn't take.
    enum class Taken { Nothing, Keyboard, Pad };

    void DecideWhatIsTaken(const Ref<Controller>& opener);
    void FindPadAgain();
    bool IsFree(const Ref<Controller>& device) const;
    void AnswerPress(const Ref<Controller>& device);
    void Join(const Ref<Controller>& device);
    void GoOnAlone();
    void GoToRun();

    Taken taken = Taken::Nothing;
};
