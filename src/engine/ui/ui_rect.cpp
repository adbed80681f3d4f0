#include "engine/ui/ui_rect.h"

COMPONENT(UiRect)

namespace {
const UiRect* ParentRect(const UiRect& rect) {
    SceneObject* parent = rect.HasObject() ? rect.Object().Parent().Get() : nullptr;
    return parent ? parent->GetComponent<UiRect>().Get() : nullptr;
}
Vec2 Mix(Vec2 a, Vec2 b, Vec2 part) {
    return a + (b - a) * part;
}
}

UiRect& RectOf(const Component& widget) {
    Ref<UiRect> rect = widget.GetComponent<UiRect>();
    return rect ? *rect : *widget.Object().AddComponent<UiRect>();
}

// Between two anchors the parent's size counts, and the field `size` is only what is added to it.
Vec2 UiRect::Size() const {
    const Vec2 partOfParent = AnchorMax() - AnchorMin();
    const UiRect* parent = partOfParent == Vec2() ? nullptr : ParentRect(*this);
    return parent ? size + parent->Size() * partOfParent : size;
}

Rect UiRect::Local() const {
    Vec2 total = Size(), low = -(total * Pivot());
    return {low.x, low.y, total.x, total.y};
}

Vec2 UiRect::Origin() const {
    const UiRect* parent = ParentRect(*this);
    return parent ? (Mix(AnchorMin(), AnchorMax(), Pivot()) - parent->Pivot()) * parent->Size() : Vec2();
}

// Returns the corners in the world, clockwise from the lower left one.
std::array<Vec2, 4> UiRect::Corners() const {
    Rect r = Local();
    const Placement& place = Object().World();
    return {place.ToWorld(r.Min()), place.ToWorld(Vec2{r.x, r.Max().y}), place.ToWorld(r.Max()),
            place.ToWorld(Vec2{r.Max().x, r.y})};
}

// Returns the smallest upright rectangle of the world that holds the widget, which may be turned.
Rect UiRect::Bounds() const {
    std::array<Vec2, 4> corners = Corners();
    Vec2 low = corners[0], high = corners[0];
    for (Vec2 corner : corners) {
        low = {std::min(low.x, corner.x), std::min(low.y, corner.y)};
        high = {std::max(high.x, corner.x), std::max(high.y, corner.y)};
    }
    return {low.x, low.y, high.x - low.x, high.y - low.y};
}

bool UiRect::Contains(Vec2 world) const {
    const Placement& place = Object().World();
    return place.xAxis.Cross(place.yAxis) != 0 && Local().Contains(place.ToLocal(world));
}

void UiRect::SetAnchors(Vec2 min, Vec2 max) {
    pivot = Pivot(); // one that isn't given follows from the anchors, and would move with them
    anchor = min;
    anchorMax = max;
    Object().PlaceAnew();
}
void UiRect::SetPivot(Vec2 newPivot) {
    pivot = newPivot;
    Object().PlaceAnew();
}
void UiRect::SetSizeDelta(Vec2 delta) {
    size = delta;
    Object().PlaceAnew();
}
void UiRect::SetSize(Vec2 total) {
    SetSizeDelta(total - (Size() - size));
}
void UiRect::SetAnchoredPosition(Vec2 position) {
    Object().SetLocalPosition({position, Object().LocalPosition().z});
}

// Lets the fields act that an animator has written since the last call.
void UiRect::Apply() {
    const std::array<Vec2, 4> now{AnchorMin(), AnchorMax(), size, Pivot()};
    const bool isAsBefore = applied == now;
    applied = now;
    if (!isAsBefore) Object().PlaceAnew();
}
