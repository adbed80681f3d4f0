#pragma once
#include "engine/objects/component.h"

class Label;

// A pooled number that rises from a hit or a pick-up, beside the numbers already there. Set the fields, then call
// UpdateTxt.
class HitNumber : public Component {
public:
    Color color;
    std::string txt;
    float size = 0.6f;
    float lifeTime = 0.8f; // seconds
    Ref<Label> text;
    FIELDS(color, txt, size, lifeTime, text)
    float randSpeed = 0;   // the upward speed, rolled for each use
    Ref<HitNumber> beside; // of the same hit, if it has two numbers

    void UpdateTxt();     // shows the fields above
    void Raise(int more); // for further hits in quick succession

    void Enabled() override;
    void Update() override;

private:
    void MoveAsideOfOthers();
    bool IsCovering() const;

    float actualTime = 0, randX = 0;
};
