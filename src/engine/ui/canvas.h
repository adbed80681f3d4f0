#pragma once
#include "engine/render/painter.h"
#include "engine/ui/ui_rect.h"

// The root of a screen. On an overlay canvas world units are screen pixels, origin bottom left. Switching the component
// off hides the screen, while its objects go on. Canvases with a higher order are in front.
class Canvas : public Drawable {
public:
    Vec2 referenceSize;    // the screen that the layout was drawn for; 0 means one unit is one pixel
    float matchHeight = 0; // what keeps its size on other shapes of screen: 0 the width, 1 the height, or between
    FIELDS(referenceSize, matchHeight)

    float ScaleFactor() const; // pixels in one unit of the layout
    // Arranges all groups now, for code that has just filled them and reads positions.
    void Arrange();
    // The foremost widget that stops a pointer at this point of the screen.
    Ref<SceneObject> HitAt(Vec2 screen) const;

    bool IsSeen() const; // switched on, with the canvases above it

    // Returns all enabled canvases, the foremost first.
    static const std::vector<Canvas*>& Shown();
    // Arranges the groups below any object, also on a canvas that is off.
    static void Arrange(SceneObject& object);

    void LateUpdate() override;
    void Draw(Painter& painter) override;
    bool IsOnScreen() const override;

protected:
    void GoLive() override;
    void GoDark() override;
    virtual void FitScreen();

private:
    const Canvas* Above() const; // the parent canvas; a nested canvas is a part that can be disabled
};

// Stands in the world among the sprites and keeps its own place and size.
class WorldCanvas : public Canvas {
public:
    bool IsOnScreen() const override { return false; }

protected:
    void FitScreen() override {}
};

// Fades and locks everything below it.
class CanvasGroup : public Component {
public:
    float alpha = 1;
    bool interactable = true;
    bool showsLock = true; // false: widgets that it locks keep their look, or a lock of a moment would make them blink
    bool blocksPointer = true;
    FIELDS(alpha, interactable, showsLock, blocksPointer)
};

// Cuts off what leaves this widget's rectangle.
class RectMask : public Component {};
