#pragma once
#include "engine/ui/ui_rect.h"

class Material;
class Painter;

// Base of the visible parts of widgets.
class Graphic : public Component {
public:
    Color color;
    bool blocksPointer = true; // false lets clicks through
    Asset<Material> material;
    FIELDS(color, blocksPointer, material)

    UiRect& GetRect() const { return RectOf(*this); }
    // These set an alpha factor that is separate from `color`. The fade also runs during a pause.
    void FadeTo(float alpha, float seconds);
    void SetFade(float alpha);

    // In the widget's own units, placed by `place`; `alpha` comes from the groups above it.
    virtual void Paint(Painter& painter, const Placement& place, float alpha) = 0;
    virtual Vec2 PreferredSize() const { return {}; } // for groups that ask their children; 0 means no wish

    Color tint; // set by the button that it belongs to

protected:
    Color FinalColor() const { return color * tint * Color{1, 1, 1, fade_}; }

private:
    Routine Fade(float alpha, float seconds);
    float fade_ = 1;
    RoutineId fading_;
};
