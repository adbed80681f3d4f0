#pragma once
#include "engine/objects/component.h"

// A widget's rectangle. It hangs on its parent's at the anchor, a part of the parent's size from the lower left corner,
// and the object's local position counts from there:
//     at: [20, -10]
//     UiRect: {anchor: [0, 1], size: [200, 50]}      20 and 10 away from the upper left corner
//     UiRect: {anchor: [0, 0], anchorMax: [1, 0], size: [-40, 50]}   along the lower edge, 20 free on both sides
// The pivot is the point of the widget that stands there; it is the same part of the widget unless it is given. Scale
// and rotation act about it. Reading is right at once after any change.
class UiRect : public Component, public PlaceInParent {
public:
    FIELDS(anchor, anchorMax, size, pivot)

    Vec2 AnchorMin() const { return anchor; }
    Vec2 AnchorMax() const { return IsSet(anchorMax) ? anchorMax : anchor; }
    Vec2 Pivot() const { return IsSet(pivot) ? pivot : (AnchorMin() + AnchorMax()) / 2; }
    Vec2 SizeDelta() const { return size; } // what is added to the span of the anchors
    void SetAnchors(Vec2 min, Vec2 max);    // the pivot stays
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
    // Called by the canvas once a frame, because animators write the fields directly.
    void Apply();

private:
    static bool IsSet(Vec2 v) { return v.x == v.x; }
    Vec2 anchor{0.5f, 0.5f}, anchorMax{NAN, NAN}, size{100, 100}, pivot{NAN, NAN};
    std::array<Vec2, 4> applied{Vec2{NAN, NAN}};
};

// The rectangle of a widget; one is added to an object that has none.
UiRect& RectOf(const Component& widget);
