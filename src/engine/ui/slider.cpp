#include "engine/ui/slider.h"

#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"

COMPONENT(Slider)
COMPONENT(Scrollbar)
COMPONENT(ScrollView)

namespace {
constexpr int kSteps = 10; // by pad or key, through the whole range

// Returns how far along a track the pointer is: from 0 to 1, and less or more beyond its ends.
float PartAlong(const UiRect& track, Vec2 point, bool isVertical) {
    Rect rect = track.Local();
    Vec2 local = track.Object().World().ToLocal(point);
    float length = isVertical ? rect.height : rect.width;
    float from = isVertical ? local.y - rect.y : local.x - rect.x;
    return length > 0 ? from / length : 0;
}

// Stretches a rectangle from one part of its parent's length to another, both from 0 to 1.
void Span(UiRect& rect, float from, float to, bool isVertical) {
    Vec2 min = rect.AnchorMin(), max = rect.AnchorMax();
    (isVertical ? min.y : min.x) = from;
    (isVertical ? max.y : max.x) = to;
    if (min != rect.AnchorMin() || max != rect.AnchorMax()) rect.SetAnchors(min, max);
}

bool IsAlong(Direction4 direction, bool isVertical) {
    return (direction == Direction4::Up || direction == Direction4::Down) == isVertical;
}
bool IsForward(Direction4 direction) {
    return direction == Direction4::Right || direction == Direction4::Up;
}

// Shows on a scrollbar how much of the content's length is seen, and which part of it. The bar's Update shows its size.
void ShowSeenPart(Scrollbar& bar, float seen, float hidden, float part) {
    const float whole = seen + hidden;
    bar.size = whole > 0 ? seen / whole : 1;
    bar.SetValue(part);
}
}

void Slider::SetValue(float newValue) {
    if (wholeSteps) newValue = float(Round(newValue));
    newValue = std::clamp(newValue, std::min(min, max), std::max(min, max)); // `max` is the smaller one if it runs down
    if (newValue == value) return;
    value = newValue;
    ShowValue();
    CallAll(whenChanged, *this);
    changed.Call(value);
}

float Slider::Part() const {
    return max == min ? 0 : std::clamp((value - min) / (max - min), 0.f, 1.f);
}
void Slider::SetPart(float part) {
    SetValue(min + (max - min) * std::clamp(part, 0.f, 1.f));
}

void Slider::GoLive() {
    Selectable::GoLive();
    ShowValue();
}

void Slider::Update() {
    Selectable::Update();
    ShowValue(); // the range is a plain field
}

void Slider::ShowValue() {
    if (fill) Span(*fill, 0, Part(), isVertical);
    if (handle) Span(*handle, Part(), Part(), isVertical);
}

// A player pushes a stick or key. Returns false when that isn't meant for the slider, but leads to another widget.
bool Slider::Moved(Direction4 direction) {
    if (!IsAlong(direction, isVertical)) return false;
    const float step = wholeSteps ? 1 : (max - min) / kSteps;
    if (IsInteractable()) SetValue(IsForward(direction) ? value + step : value - step);
    return true;
}

void Slider::PointerDown(const Pointer& pointer) {
    Selectable::PointerDown(pointer);
    Follow(pointer);
}
void Slider::Dragged(const Pointer& pointer) {
    Follow(pointer);
}

// Sets the value that belongs to the pointer's place on the track. The handle runs along its parent, so that is the
// track; without a handle it is the whole slider.
void Slider::Follow(const Pointer& pointer) {
    const Ref<SceneObject> parent = handle ? handle->Object().Parent() : nullptr;
    const Ref<UiRect> area = parent ? parent->GetComponent<UiRect>() : nullptr;
    const UiRect& track = area ? *area : RectOf(*this);
    if (IsInteractable()) SetPart(PartAlong(track, pointer.position, isVertical));
}

void Scrollbar::SetValue(float newValue) {
    newValue = std::clamp(newValue, 0.f, 1.f);
    if (newValue == value) return;
    value = newValue;
    ShowValue();
    CallAll(whenChanged, *this);
    changed.Call(value);
}

void Scrollbar::Update() {
    Selectable::Update();
    ShowValue();
}

void Scrollbar::ShowValue() {
    float from = value * (1 - size);
    if (handle) Span(*handle, from, from + size, isVertical);
}

// A player pushes a stick or key. Returns false when that isn't meant for the scrollbar, but leads to another widget.
bool Scrollbar::Moved(Direction4 direction) {
    if (!IsAlong(direction, isVertical)) return false;
    constexpr float kStep = 1.f / kSteps;
    if (IsInteractable()) SetValue(IsForward(direction) ? value + kStep : value - kStep);
    return true;
}

// Takes hold of the handle where the pointer is. Beside the handle its middle jumps there.
void Scrollbar::PointerDown(const Pointer& pointer) {
    Selectable::PointerDown(pointer);
    const float at = PartAlong(RectOf(*this), pointer.position, isVertical);
    const float handleStart = value * (1 - size);
    const bool isOnHandle = at >= handleStart && at <= handleStart + size;
    grip = isOnHandle ? at - handleStart : size / 2;
    Dragged(pointer);
}
void Scrollbar::Dragged(const Pointer& pointer) {
    float at = PartAlong(RectOf(*this), pointer.position, isVertical);
    if (IsInteractable() && size < 1) SetValue((at - grip) / (1 - size));
}

// Returns how much wider and higher the content is than the view. So far it can move.
Vec2 ScrollView::HiddenSize() const {
    Vec2 scale = content->Object().LocalScale();
    Vec2 more = content->Size() * scale - RectOf(*this).Size();
    return {std::max(0.f, more.x), std::max(0.f, more.y)};
}

// Returns how far the view has been scrolled: from 0 to 1 on each axis, from the lower left corner of the content.
Vec2 ScrollView::Part() const {
    const Rect view = RectOf(*this).Local(), inside = ContentArea();
    const Vec2 hidden = HiddenSize();
    Vec2 part{0, 1}; // content that fits the view stays at its upper left corner
    if (hidden.x > 0) part.x = std::clamp((view.x - inside.x) / hidden.x, 0.f, 1.f);
    if (hidden.y > 0) part.y = std::clamp((view.y - inside.y) / hidden.y, 0.f, 1.f);
    return part;
}

// Returns the content's area in the units of this widget.
Rect ScrollView::ContentArea() const {
    const Placement& place = Object().World();
    std::array<Vec2, 4> corners = content->Corners();
    Vec2 low = place.ToLocal(corners[0]), high = place.ToLocal(corners[2]);
    return {low.x, low.y, high.x - low.x, high.y - low.y};
}

// Moves the content's lower left corner there, in units of this widget, but no farther than its edges reach.
void ScrollView::MoveTo(Vec2 lowerLeft) {
    const Rect view = RectOf(*this).Local(), contentNow = ContentArea();
    const Vec2 hidden = HiddenSize();
    Vec2 target{std::clamp(lowerLeft.x, view.x - hidden.x, view.x), std::clamp(lowerLeft.y, view.y - hidden.y, view.y)};
    const bool isHigherThanView = hidden.y > 0;
    if (!isHigherThanView) target.y = view.Max().y - contentNow.height; // it stays at the top

    Vec2 way = target - contentNow.Min();
    if (!horizontal) way.x = 0;
    if (!vertical) way.y = 0;
    const bool isElsewhere = std::abs(way.x) + std::abs(way.y) > 0.001f;
    if (isElsewhere) content->SetAnchoredPosition(content->AnchoredPosition() + way);
}

void ScrollView::SetPart(Vec2 part) {
    Rect view = RectOf(*this).Local();
    MoveTo(view.Min() - part * HiddenSize());
}

// Scrolls only as far as it takes to show a widget. Of one larger than the view the upper left corner is shown.
void ScrollView::Reveal(const UiRect& widget) {
    const Placement& place = Object().World();
    const Rect view = RectOf(*this).Local(), bounds = widget.Bounds();
    const Vec2 low = place.ToLocal(bounds.Min()), high = place.ToLocal(bounds.Max());
    Vec2 way;
    if (low.x < view.x)
        way.x = view.x - low.x;
    else if (high.x > view.Max().x)
        way.x = view.Max().x - high.x;
    if (high.y > view.Max().y)
        way.y = view.Max().y - high.y;
    else if (low.y < view.y)
        way.y = view.y - low.y;
    if (way != Vec2()) MoveTo(ContentArea().Min() + way);
}

void ScrollView::Start() {
    if (horizontalBar) horizontalBar->changed.Add(*this, [this](float value) { SetPart({value, Part().y}); });
    if (verticalBar) verticalBar->changed.Add(*this, [this](float value) { SetPart({Part().x, value}); });
}

// Keeps view and scrollbars right, whatever has changed in this frame: the selection, the content or its size.
void ScrollView::LateUpdate() {
    if (!content) return;
    RevealSelected();
    const Vec2 present = ContentArea().Min();
    MoveTo(present); // which goes no farther than its edges, and so corrects it when the content has shrunk
    const Vec2 view = RectOf(*this).Size(), hidden = HiddenSize(), part = Part();
    if (horizontalBar) ShowSeenPart(*horizontalBar, view.x, hidden.x, part.x);
    if (verticalBar) ShowSeenPart(*verticalBar, view.y, hidden.y, part.y);
}

// Scrolls to a widget of the content once when it gets selected. After that the player may scroll away from it.
void ScrollView::RevealSelected() {
    const Ref<EventSystem> events = EventSystem::Current();
    const Ref<SceneObject> selected = events ? events->Selected() : nullptr;
    if (selected == revealed_) return;
    revealed_ = selected;
    const bool isInContent = selected && selected->IsBelow(content->Object());
    const Ref<UiRect> rect = isInContent ? selected->GetComponent<UiRect>() : nullptr;
    if (!rect) return;
    // A list that was filled in this frame has not given its rows their places yet.
    if (const Ref<Canvas> canvas = GetComponentInParent<Canvas>()) canvas->Arrange();
    Reveal(*rect);
}

// The content moves along with the pointer.
void ScrollView::Dragged(const Pointer& pointer) {
    if (!content) return;
    const Placement& place = Object().World();
    const Vec2 before = place.ToLocal(pointer.position - pointer.moved), now = place.ToLocal(pointer.position);
    MoveTo(ContentArea().Min() + (now - before));
}

// The wheel was turned. It moves the content up and down, or sideways where it can't move up and down.
void ScrollView::Scrolled(float steps) {
    if (!content) return;
    const Vec2 way = vertical ? Vec2{0, -steps * wheelStep} : Vec2{steps * wheelStep, 0};
    MoveTo(ContentArea().Min() + way);
}
