#pragma once
#include "engine/input/input.h"
#include "engine/objects/component.h"

class Image;
class Text;

// Switches a prompt between a button icon beside its label and a large touch button.
class UIButtonAndroidLayout : public Component {
public:
    std::vector<Ref<SceneObject>> androidSpecificObjects; // shown for touch input
    std::vector<Ref<SceneObject>> replacedtoBeDestroyed;  // shown for all other input
    int actionId = 0, imageIdx = 0;
    Ref<Text> touchButtonText;
    Ref<Image> backgroundImage;
    FIELDS(androidSpecificObjects, replacedtoBeDestroyed, touchButtonText, backgroundImage)

    void Enabled() override { shownOn = {}; }
    void Update() override;

private:
    void ShowFor(InputKind device);

    std::optional<InputKind> shownOn;
    Ref<Controller> shownFor;
    int timesRebound = 0;
};
