#include "engine/input/touch_controls.h"

#include "engine/input/input.h"
#include "engine/scenes/scene.h"

namespace {
std::vector<std::pair<int64_t, Ref<TouchRegion>>> fingers; // who holds what
}

Vec2 TouchRegion::OffsetOf(Vec2 point) const {
    Vec3 scale = Object().WorldScale();
    Vec2 offset = point - Vec2(Position());
    return {offset.x / std::max(size.x * std::abs(scale.x) / 2, 1.f),
            offset.y / std::max(size.y * std::abs(scale.y) / 2, 1.f)};
}
bool TouchRegion::Contains(Vec2 point) const {
    Vec2 offset = OffsetOf(point);
    return std::abs(offset.x) <= 1 && std::abs(offset.y) <= 1;
}

void TouchRegion::Release() {
    if (!std::exchange(isHeld_, false)) return;
    std::erase_if(fingers, [this](const auto& finger) { return finger.second == this; });
    LetGo();
    whenReleased.Call();
}

void TouchRegion::ReadAll() {
    for (const Touch& touch : Input::Touches()) {
        if (touch.began) {
            std::vector<Ref<TouchRegion>> regions = FindAll<TouchRegion>();
            for (size_t i = regions.size(); i-- > 0;)
                if (regions[i]->IsEnabled() && regions[i]->Contains(touch.position)) {
                    fingers.push_back({touch.finger, regions[i]});
                    if (!std::exchange(regions[i]->isHeld_, true)) regions[i]->whenPressed.Call();
                    break;
                }
        }
        for (const auto& [finger, region] : std::vector(fingers)) {
            if (finger != touch.finger || !region) continue;
            if (touch.began || !touch.ended) region->Moved(region->OffsetOf(touch.position));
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

void TouchStick::Moved(Vec2 offset) {
    if (offset.Length() > 1) offset = offset.Unit();
    Input::TouchControls().Set(horizontal, offset.x);
    Input::TouchControls().Set(vertical, offset.y);
    Vec3 scale = Object().WorldScale();
    if (knob) knob->SetPosition(Position() + Vec3(offset * size * Vec2(scale) / 2));
}
void TouchStick::LetGo() {
    Input::TouchControls().Set(horizontal, 0);
    Input::TouchControls().Set(vertical, 0);
    if (knob) knob->SetPosition(Position());
}

COMPONENT(TouchRegion)
COMPONENT(TouchButton)
COMPONENT(TouchStick)
