#pragma once
#include "engine/objects/component.h"

class WorldText;

// A speech bubble beside a hero's head. It is smaller when the words fit on one line.
class TextCloud : public Component {
public:
    Ref<WorldText> text, textBig; // each on its bubble
    bool autoDestroy = false;
    float activeTime = 2; // seconds left
    FIELDS(text, textBig, autoDestroy, activeTime)

    void DisplayText(const std::string& texttoDisplay); // takes a text key under "TextCloud."

    void Update() override;
    void LateUpdate() override;
};
