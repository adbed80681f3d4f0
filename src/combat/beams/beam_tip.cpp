#include "engine/objects/component.h"

// On what sits at the end of a beam: it keeps its own size however far the beam is stretched.
class BeamTip : public Component {
public:
    void LateUpdate() override {
        const float length = Object().Parent()->LocalScale().y;
        if (length > 0) Object().SetLocalScale({1, 1 / length, 1});
    }
};
COMPONENT(BeamTip, Order{-1}) // before its sparks fly
