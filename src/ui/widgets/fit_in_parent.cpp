#include "engine/ui/ui_rect.h"

// Shrinks a layout of a fixed size until all of it is seen, on screens that are wider than it was drawn for.
class FitInParent : public Component {
public:
    void LateUpdate() override {
        const Vec2 room = Object().Parent()->GetComponent<UiRect>()->Size(), own = RectOf(*this).Size();
        const float scale = std::min({1.f, room.x / own.x, room.y / own.y});
        if (Object().LocalScale().x != scale) Object().SetLocalScale({scale, scale, 1});
    }
};
COMPONENT(FitInParent)
