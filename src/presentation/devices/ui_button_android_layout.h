#pragma once
#include "engine/input/input.h"
#include "engine/objects/component.h"

class Image;
class Text;

// How a prompt looks: a picture of its button beside the label, or something large for a finger to touch.
class UIButtonAndroidLayout : public Component {
public:
    std::vector<Ref<SceneObject>> androidSpecificObjects; // for fingers
    std::vector<Ref<SceneObject>> replacedtoBeDestroyed;  // for everybody else
    int actionId = 0, imageIdx = 0;
    Ref<Text> touchButtonText;
    Ref<Image> backgroundImage;
    FIELDS(androidSpecificObjects, replacedtoBeDestroyed, touchButtonText, backgroundImage)

    void Enabled() override { shownOn = {}; }
    void Update() override;

private:
    std::optional<InputKind> shownOn;
    Ref<Controller> shownFor;
};
