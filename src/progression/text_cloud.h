#pragma once
#include "engine/objects/component.h"

class WorldText;

// A speech bubble beside a hero's head.
class TextCloud : public Component {
public:
    Ref<WorldText> text;
    bool autoDestroy = false;
    float activeTime = 2; // seconds left
    FIELDS(text, autoDestroy, activeTime)

    void DisplayText(const std::string& texttoDisplay); // takes a text key under "TextCloud."

    void Update() override;
    void LateUpdate() override;
};
