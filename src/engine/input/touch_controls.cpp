#include "engine/input/touch_controls.h"

#include "engine/input/input.h"
#include "engine/scenes/scene.h"

namespace {
std::vector<std::pair<int64_t, Ref<TouchRegion>>> fingers; // who holds what
}

bool TouchRegion::Contains(Vec2 point) const {
    const Vec3 scale = Object().WorldScale();
    const Vec2 offset = point - Vec2(Position());
    return std::abs(offset.x) <= size.x * std::abs(scale.x) / 2 && std::abs(offset.y) <= size.y * std::abs(scale.y) / 2;
}

void TouchRegion::Release() {
    if (!std::exchange(isHeld_, false)) return;
    std::erase_if(fingers, [this](const auto& finger) { return finger.second == this; });
    LetGo();
    whenReleased.Call();
}

void TouchRegion::Take(const Touch& touch) {
    std::vector<Ref<TouchRegion>> regions = FindAll<TouchRegion>();
    for (size_t i = regions.size(); i-- > 0;) {
        TouchRegion& region = *regions[i];
        if (!region.IsEnabled() || !region.Contains(touch.start)) continue;
        if (region.isHeld_ || !(touch.began || region.TakesLateFingers())) return; // a second one doesn't tear at it
        region.isHeld_ = true;
        fingers.push_back({touch.finger, region});
        region.whenPressed.Call();
        return region.Moved(touch.start); // a quick thumb has moved on within the frame
    }
}

void TouchRegion::ReadAll() {
    for (const Touch& touch : Input::Touches()) {
        const auto isIt = [&](const auto& finger) { return finger.first == touch.finger; };
        if (touch.began || (!touch.ended && std::ranges::none_of(fingers, isIt))) Take(touch);
        for (const auto& [finger, region] : std::vector(fingers)) {
            if (finger != touch.finger || !region) continue;
            if (touch.began || !touch.ended) region->Moved(touch.position);
            if (touch.ended) region->Release();
        }
    }
    std::erase_if(fingers, [](const auto& finger) { return !finger.second; });
}

void TouchButton::Moved(Vec2) {
    Input::TouchControls().Set(element, 1);
}
void TouchButton::LetGo() {
    Input::TouchControls().Set(element, 0);
}

void TouchStick::Moved(Vec2 point) {
    if (ring && !ringHome_) {
        ringHome_ = ring->LocalPosition();
        ring->SetPosition(point);
    } else if (isForRunning) {
        const Vec2 way = point - last_;
        if (std::abs(way.x) > std::abs(way.y)) ring->SetPosition(Middle() + Vec2(0, way.y));
    }
    last_ = point;
    const float pixels = reach * std::abs(Object().WorldScale().x);
    Vec2 push = (point - Middle()) / pixels;
    if (isForRunning) // a thumb that slides up as well goes on running
        push = {std::clamp(push.x, -1.f, 1.f), std::clamp(push.y, -1.f, 1.f)};
    else if (push.Length() > 1)
        push = push.Unit();
    if (ring) ring->SetPosition(point - push * pixels);
    Input::TouchControls().Set(horizontal, push.x);
    Input::TouchControls().Set(vertical, push.y);
    if (knob) knob->SetPosition(Middle() + push * pixels);
}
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
