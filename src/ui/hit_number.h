#pragma once
#include "engine/objects/component.h"

class Label;

// A number that jumps off whatever was hit and fades. It comes from the pool.
class HitNumber : public Component {
public:
    std::string txt;
    Color color;
    float size = 0.6f;
    Ref<Label> label;
    Vec2 way; // where it jumps; drawn anew each time
    FIELDS(txt, color, size, label)

    void UpdateTxt(); // shows the fields above

    void Enabled() override;
    void Update() override;

private:
    float age_ = 0;
    Vec3 from_;
};
