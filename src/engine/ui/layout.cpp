#include "engine/ui/layout.h"

#include "engine/ui/graphic.h"

COMPONENT(LayoutGroup)
COMPONENT(LineLayout)
COMPONENT(HorizontalLayout)
COMPONENT(VerticalLayout)
COMPONENT(GridLayout)
COMPONENT(IgnoreLayout)

namespace {
float& On(Vec2& v, int axis) {
    return axis == 0 ? v.x : v.y;
}
float On(const Vec2& v, int axis) {
    return axis == 0 ? v.x : v.y;
}

// Visits the children that take part, without making a list of them.
template <class Call> void EachMember(const LayoutGroup& group, const Call& call) {
    group.Object().EachChild([&](SceneObject& child) {
        if (!child.IsActiveSelf() || child.GetComponent<IgnoreLayout>()) return;
        if (UiRect* rect = child.GetComponent<UiRect>().Get()) call(*rect);
    });
}

Vec2 Scaled(const UiRect& rect, Vec2 size) {
    Vec3 scale = rect.Object().LocalScale();
    return size * Vec2{std::abs(scale.x), std::abs(scale.y)};
}

int ColumnsThatFit(float width, float cellWidth, float gap) {
    constexpr float kSlack = 0.01f; // units, or rounding could cost a column
    return std::max(1, int((width + gap + kSlack) / (cellWidth + gap)));
}

void SetSizeOf(UiRect& rect, Vec2 size) {
    if (rect.Size() != size) rect.SetSize(size);
}
}

// Returns the group's inside, from its lower left corner, in its own units.
Rect LayoutGroup::Inside() const {
    Vec2 size = RectOf(*this).Size();
    return {padding.x, padding.y, size.x - padding.x - padding.width, size.y - padding.y - padding.height};
}

// Puts a child's lower left corner there, wherever its pivot is. Its scale counts.
void LayoutGroup::Put(UiRect& child, Vec2 corner) const {
    constexpr Vec2 kOrigin; // the group's own lower left corner, from which the child's place is to count
    const bool countsFromOrigin = child.AnchorMin() == kOrigin && child.AnchorMax() == kOrigin;
    if (!countsFromOrigin) {
        const Vec2 size = child.Size();
        child.SetAnchors(kOrigin, kOrigin);
        child.SetSize(size); // which may have depended on the anchors
    }
    child.SetAnchoredPosition(corner + Scaled(child, child.Size()) * child.Pivot());
}

void LayoutGroup::Fit(Vec2 content) const {
    if (fitSize) SetSizeOf(RectOf(*this), content + Vec2{padding.x + padding.width, padding.y + padding.height});
}

void LineLayout::Arrange() {
    const Vec2 content = SizeChildren();
    Fit(content);
    PlaceChildren(content);
}

// Gives each child its size. Returns the room that all of them take, one behind the other.
Vec2 LineLayout::SizeChildren() const {
    const int along = Axis(), across = 1 - along;
    Vec2 content;
    float gapBefore = 0; // none before the first child
    EachMember(*this, [&](UiRect& child) {
        SetSizeOf(child, WishOf(child));
        if (childSize) SetSizeOf(child, WishOf(child)); // a text's height depends on the width that it has just got
        const Vec2 size = Scaled(child, child.Size());
        On(content, along) += On(size, along) + gapBefore;
        On(content, across) = std::max(On(content, across), On(size, across));
        gapBefore = On(spacing, along);
    });
    return content;
}

// Places the children one behind the other, to the right or downward. `content` is the room that they take.
void LineLayout::PlaceChildren(Vec2 content) const {
    const bool isColumn = Axis() == 1;
    const Rect inside = Inside();
    const Vec2 room{inside.width, inside.height};
    const Vec2 start = inside.Min() + (room - content) * align; // the lower left corner of all children together
    float next = isColumn ? start.y + content.y : start.x;      // where the next child begins: in a column at the top
    EachMember(*this, [&](UiRect& child) {
        const Vec2 size = Scaled(child, child.Size());
        Vec2 corner = inside.Min() + (room - size) * align; // the lower left one, as if the child were alone
        if (isColumn) {
            corner.y = next - size.y;
            next -= size.y + spacing.y;
        } else {
            corner.x = next;
            next += size.x + spacing.x;
        }
        Put(child, corner);
    });
}

// Returns a child's own size, unless its text or picture (`childSize`) or the group's size (`stretch`) counts.
Vec2 LineLayout::WishOf(const UiRect& child) const {
    Vec2 size = child.Size();
    const Graphic* graphic = childSize ? child.GetComponent<Graphic>().Get() : nullptr;
    if (graphic) {
        const Vec2 wish = graphic->PreferredSize();
        if (wish.x > 0) size.x = wish.x;
        if (wish.y > 0) size.y = wish.y;
    }
    if (stretch) {
        const int across = 1 - Axis();
        const Rect inside = Inside();
        On(size, across) = across == 0 ? inside.width : inside.height;
    }
    return size;
}

// Gives all children the same size and places them row by row, the first row at the top.
void GridLayout::Arrange() {
    int count = 0;
    EachMember(*this, [&](UiRect&) { ++count; });
    if (count == 0) return Fit({});
    const int perRow = columns > 0 ? columns : ColumnsThatFit(Inside().width, cellSize.x, spacing.x);
    const int rows = (count + perRow - 1) / perRow;
    const Vec2 step = cellSize + spacing;
    const Vec2 content = step * Vec2{float(std::min(perRow, count)), float(rows)} - spacing;
    Fit(content);

    const Rect inside = Inside(); // only now, because Fit may have changed it
    const Vec2 corner = inside.Min() + (Vec2{inside.width, inside.height} - content) * align; // the lower left one
    int number = 0;
    EachMember(*this, [&](UiRect& child) {
        const int column = number % perRow, rowFromBelow = rows - 1 - number / perRow;
        SetSizeOf(child, cellSize);
        Put(child, corner + Vec2{float(column) * step.x, float(rowFromBelow) * step.y});
        ++number;
    });
}
