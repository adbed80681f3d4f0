#pragma once
#include "engine/objects/component.h"

class WorldText;

// What a hero says, beside its head.
class TextCloud : public Component {
public:
    Ref<WorldText> text;
    bool autoDestroy = false;
    float activeTime = 2; // seconds left
    FIELDS(text, autoDestroy, activeTime)

    void DisplayText(const std::string& texttoDisplay); // a key below TextCloud

    void Update() override;
    void LateUpdate() override;
};
