#pragma once
#include "engine/objects/component.h"

// A widget's rectangle. The object stands at the pivot, and its local position counts from the anchors: `at: [20, -10]`
// below anchors (0, 1) is 20 to the right of and 10 below the parent's upper left corner, however large that is.
// Scale and rotation act about the pivot. Reading is right at once after any change.
class UiRect : public Component, public PlaceInParent {
public:
    FIELDS(anchorMin, anchorMax, size, pivot)

    Vec2 AnchorMin() const { return anchorMin; } // parts of the parent's rectangle; (0, 0) is its lower left corner
    Vec2 AnchorMax() const { return anchorMax; }
    Vec2 Pivot() const { return pivot; }
    Vec2 SizeDelta() const { return size; } // what is added to the span of the anchors
    void SetAnchors(Vec2 min, Vec2 max);
    void SetPivot(Vec2 newPivot);
    void SetSizeDelta(Vec2 delta);
    void SetSize(Vec2 total); // whatever the anchors span

    Vec2 AnchoredPosition() const { return Object().LocalPosition(); }
    void SetAnchoredPosition(Vec2 position);

    Vec2 Size() const;                   // in the widget's own units
    Rect Local() const;                  // about the pivot
    std::array<Vec2, 4> Corners() const; // in the world: lower left, upper left, upper right, lower right
    Rect Bounds() const;                 // in the world: the upright rectangle around it
    bool Contains(Vec2 world) const;

    Vec2 Origin() const override;
    void Changed(); // for whoever changed the parent's size: places everything below anew

protected:
    void GoLive() override;

private:
    Vec2 anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f}, size{100, 100}, pivot{0.5f, 0.5f};
    friend class Canvas;
};

// The rectangle of a widget; one is added to an object that has none.
UiRect& RectOf(const Component& widget);
