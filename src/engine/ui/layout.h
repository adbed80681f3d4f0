#pragma once
#include "engine/ui/ui_rect.h"

// Groups arrange their active children in order, once a frame and on Canvas::Arrange().
class LayoutGroup : public Component {
public:
    Rect padding; // left, bottom, right, top
    Vec2 spacing;
    Vec2 align{0, 1};     // where the children stand in what is left over: (0, 1) is the upper left corner
    bool fitSize = false; // the group's own rectangle grows and shrinks with its children
    FIELDS(padding, spacing, align, fitSize)

    virtual void Arrange() = 0;

protected:
    Rect Inside() const;
    void Put(UiRect& child, Vec2 corner) const;
    void Fit(Vec2 content) const;
};

class LineLayout : public LayoutGroup {
public:
    bool childSize = false; // children get the size that their text or picture asks for
    bool stretch = false;   // children fill the group across the line
    FIELDS(childSize, stretch)
    void Arrange() override;

private:
    virtual int Axis() const = 0; // 0 to the right, 1 downward
    Vec2 SizeChildren() const;
    void PlaceChildren(Vec2 content) const;
    Vec2 WishOf(const UiRect& child) const;
};
class HorizontalLayout : public LineLayout {
    int Axis() const override { return 0; }
};
class VerticalLayout : public LineLayout {
    int Axis() const override { return 1; }
};

class GridLayout : public LayoutGroup {
public:
    Vec2 cellSize{100, 100};
    int columns = 0; // 0: as many as fit
    FIELDS(cellSize, columns)
    void Arrange() override;
};

// Leaves this widget out of its group.
class IgnoreLayout : public Component {};
