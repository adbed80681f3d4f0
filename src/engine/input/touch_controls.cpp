#include "engine/input/touch_controls.h"

#include "engine/input/input.h"
#include "engine/scenes/scene.h"

namespace {
std::vector<std::pair<int64_t, Ref<TouchRegion>>> fingers; // who holds what

// A thumb that slides up as well goes on running at full speed.
Vec2 LimitEachAxis(Vec2 push) {
    return {std::clamp(push.x, -1.f, 1.f), std::clamp(push.y, -1.f, 1.f)};
}
Vec2 LimitLength(Vec2 push) {
    return push.Length() > 1 ? push.Unit() : push;
}
}

bool TouchRegion::Contains(Vec2 point) const {
    const Vec3 scale = Object().WorldScale();
    const float halfWidth = size.x * std::abs(scale.x) / 2, halfHeight = size.y * std::abs(scale.y) / 2;
    const Vec2 offset = point - Vec2(Position());
    return std::abs(offset.x) <= halfWidth && std::abs(offset.y) <= halfHeight;
}

// Lets go of the finger. Also called when the region is switched off while it has one.
void TouchRegion::Release() {
    if (!isHeld_) return;
    isHeld_ = false;
    std::erase_if(fingers, [this](const auto& finger) { return finger.second == this; });
    LetGo();
    whenReleased.Call();
}

// Gives the finger to the region in which it came down; of several on top of each other to the one drawn last.
void TouchRegion::Take(const Touch& touch) {
    const std::vector<Ref<TouchRegion>> regions = FindAll<TouchRegion>();
    const auto found = std::find_if(regions.rbegin(), regions.rend(), [&](const Ref<TouchRegion>& region) {
        return region->IsEnabled() && region->Contains(touch.start);
    });
    if (found == regions.rend()) return;
    TouchRegion& region = **found;
    if (region.isHeld_) return; // a second finger doesn't tear at it
    const bool isAccepted = touch.began || region.TakesLateFingers();
    if (!isAccepted) return;

    region.isHeld_ = true;
    fingers.push_back({touch.finger, region});
    region.whenPressed.Call();
    region.Moved(touch.start); // a quick thumb has moved on within the frame
}

// Called in each frame: finds a region for each new finger, and tells the regions what their fingers do.
void TouchRegion::ReadAll() {
    for (const Touch& touch : Input::Touches()) {
        const bool isTaken =
            std::ranges::any_of(fingers, [&](const auto& finger) { return finger.first == touch.finger; });
        const bool isLate = !isTaken && !touch.ended; // it was down before there was a region for it
        if (touch.began || isLate) Take(touch);
        PassOn(touch);
    }
    std::erase_if(fingers, [](const auto& finger) { return !finger.second; }); // the region was destroyed
}

// Tells the region that has the finger where it is, and whether it is gone.
void TouchRegion::PassOn(const Touch& touch) {
    const bool isThere = touch.began || !touch.ended;           // also one that only tapped within the frame
    for (const auto& [finger, region] : std::vector(fingers)) { // a copy, because a region that lets go leaves the list
        if (finger != touch.finger || !region) continue;
        if (isThere) region->Moved(touch.position);
        if (touch.ended) region->Release();
    }
}

void TouchButton::Moved(Vec2) {
    Input::TouchControls().Set(element, 1);
}
void TouchButton::LetGo() {
    Input::TouchControls().Set(element, 0);
}

// The ring comes to where a finger comes down.
void TouchStick::BringRingTo(Vec2 point) {
    ringHome_ = ring->LocalPosition(); // to which LetGo takes it back
    ring->SetPosition(point);
}

// A thumb that slides aside to run also rises or sinks a little. So does the ring, or the stick would go up or down.
void TouchStick::RiseWithThumb(Vec2 slid) {
    const bool isSlidAside = std::abs(slid.x) > std::abs(slid.y);
    if (isSlidAside) ring->SetPosition(Middle() + Vec2(0, slid.y));
}

// Called for a finger that has come down or moved on.
void TouchStick::Moved(Vec2 point) {
    const bool hasJustComeDown = ring && !ringHome_;
    if (hasJustComeDown)
        BringRingTo(point);
    else if (isForRunning)
        RiseWithThumb(point - last_);
    last_ = point;
    PushToward(point);
}

// Pushes the stick towards the finger. One that leaves the ring drags it along.
void TouchStick::PushToward(Vec2 point) {
    const float reachInPixels = reach * std::abs(Object().WorldScale().x);
    const Vec2 offset = (point - Middle()) / reachInPixels;
    const Vec2 push = isForRunning ? LimitEachAxis(offset) : LimitLength(offset);
    if (ring) ring->SetPosition(point - push * reachInPixels); // first, because it is the middle for the knob
    if (knob) knob->SetPosition(Middle() + push * reachInPixels);
    Input::TouchControls().Set(horizontal, push.x);
    Input::TouchControls().Set(vertical, push.y);
}
// The stick springs back to the middle, and its ring to where it was before the finger came.
void TouchStick::LetGo() {
    Input::TouchControls().Set(horizontal, 0);
    Input::TouchControls().Set(vertical, 0);
    if (ringHome_) ring->SetLocalPosition(*ringHome_);
    ringHome_.reset();
    if (knob) knob->SetPosition(Middle());
}

COMPONENT(TouchRegion)
COMPONENT(TouchButton)
COMPONENT(TouchStick)
