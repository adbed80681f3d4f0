#pragma once
#include "engine/render/painter.h"
#include "engine/ui/ui_rect.h"

// The root of a screen. On an overlay canvas world units are screen pixels, origin bottom left. Switching the component
// off hides the screen, while its objects go on. Canvases with a higher order are in front.
class Canvas : public Drawable {
public:
    CLASS_ENUM(Space, Overlay, World)

    Space space = Space::Overlay;
    Vec2 referenceSize;    // the screen that the layout was drawn for; 0 means one unit is one pixel
    float matchHeight = 0; // what keeps its size on other shapes of screen: 0 the width, 1 the height, or between
    FIELDS(space, referenceSize, matchHeight)

    float ScaleFactor() const; // pixels in one unit of the layout
    // Arranges all groups now, for code that has just filled them and reads positions.
    void Arrange();

    void LateUpdate() override;
    void Draw(Painter& painter) override;
    bool IsOnScreen() const override { return space == Space::Overlay; }

protected:
    void GoLive() override;
    void GoDark() override;

private:
    void FitScreen();
};

// Fades and locks everything below it.
class CanvasGroup : public Component {
public:
    float alpha = 1;
    bool interactable = true;
    bool blocksPointer = true;
    FIELDS(alpha, interactable, blocksPointer)
};

// Cuts off what leaves this widget's rectangle.
class RectMask : public Component {};
