#include "presentation/camera/camera_frame.h"

namespace {
constexpr float kNarrow = 4 / 3.f;                     // the aspect that the limits count from
constexpr float kNearestEye = 10, kNarrowEye = 10.57f; // units before the room, on a wide and on a narrow screen
constexpr float kLookSpeed = 20, kLongestLook = 0.15f; // units a second, seconds: a hitch is no reason to jump
constexpr float kDashLook = 4;                         // times as fast
constexpr float kHigh = 4;                             // units above the middle

// Units between the feet of two heroes and the picture's edges. The HUD lies along the upper one.
constexpr float kBeside = 3, kBelow = 3, kAbove = 5.5f;
constexpr float kLeftBehind = 1.3f; // times as far as both fit in: there a friend no longer counts

// Returns 0 for a screen of 4:3 and 1 for one of 16:9.
float Wideness(float aspect) {
    return (aspect - 1.333f) / 0.444f;
}

// Keeps the value within two limits. When they leave no room, because the picture is too large, it lies between them.
float Between(float value, float low, float high) {
    return low < high ? std::clamp(value, low, high) : (low + high) / 2;
}
}

float camera_frame::EyeDepth(float aspect) {
    return -Lerp(kNarrowEye, kNearestEye, Wideness(aspect));
}

float camera_frame::FieldOfView(float distance, float aspect) {
    return Lerp(distance / 10 * 4 + 121, distance + 110, Wideness(aspect));
}

float camera_frame::IdleBlend(float timeNotMoving) {
    return std::clamp((timeNotMoving - 0.1f) * 2, 0.f, 1.f);
}

Vec2 camera_frame::LookAhead(Vec2 offset, Vec2 goal, float seconds, bool isDashing, float unit) {
    const float step = std::min(seconds, kLongestLook) * kLookSpeed * unit * (isDashing ? kDashLook : 1);
    const Vec2 way = goal - offset;
    return way.Length() <= step ? goal : offset + way.Unit() * step;
}

float camera_frame::PullUp(float followed, float camera, float unit) {
    return followed + std::max(0.f, followed - camera - kHigh * unit);
}

camera_frame::Hold camera_frame::HoldHero(Vec2 at, Vec2 hero, float aspect, float unit) {
    Hold hold{at};
    float& y = hold.at.y;
    y = std::min(y, hero.y + 12.5f * unit);
    hold.boost = std::max(hold.boost, (hero.y - 6 * unit - y) / (3 * unit) + 1);
    y = std::max(y, hero.y - 10.5f * unit);
    hold.boost = std::max(hold.boost, (y - hero.y - 6 * unit) / (3 * unit) + 1);
    const float side = (18.5f + 20 * (aspect - kNarrow)) * unit;
    hold.at.x = std::clamp(at.x, hero.x - side, hero.x + side);
    return hold;
}

float camera_frame::FriendsShare(Vec2 apart, Vec2 halfView) {
    const Vec2 room = halfView * 2 - Vec2(2 * kBeside, kBelow + kAbove);
    const float far = std::max(std::abs(apart.x) / room.x, std::abs(apart.y) / room.y);
    return std::clamp((kLeftBehind - far) / (kLeftBehind - 1), 0.f, 1.f);
}

Vec2 camera_frame::HoldBoth(Vec2 at, Vec2 middle, Vec2 aside, Vec2 halfView) {
    const Vec2 side{std::abs(aside.x), std::abs(aside.y)};
    const float free = halfView.x - kBeside - side.x;
    return {Between(at.x, middle.x - free, middle.x + free),
            Between(at.y, middle.y + side.y + kAbove - halfView.y, middle.y - side.y - kBelow + halfView.y)};
}

Vec2 camera_frame::KeepInside(Vec2 at, Vec2 lowest, Vec2 highest, float halfHeight, float aspect, float xOffset) {
    const float left = lowest.x + halfHeight * aspect + xOffset, right = highest.x - halfHeight * aspect + xOffset;
    const float bottom = lowest.y + halfHeight, top = highest.y - halfHeight;
    return {Between(at.x, left, right), Between(at.y, bottom, top)};
}

camera_frame::Borders camera_frame::BordersOf(const Rect& box, float distance, Vec2 edges, int baseDistance) {
    const float margin = distance / 10;
    Borders borders{box.Min() + Vec2(2.25f, 1.73f) * margin, box.Max() - Vec2(1.95f, 2) * margin};
    const Vec2 more{baseDistance == 15 ? 2 - 1.8f : 2.f, 2 / 3.f};
    (edges.x < 0 ? borders.lowest : borders.highest).x += more.x * edges.x;
    (edges.y < 0 ? borders.lowest : borders.highest).y += more.y * edges.y;
    return borders;
}

float camera_frame::EaseDistance(float from, float to, float timer, float length) {
    if (timer >= length) return to; // to the last digit: the borders are measured until it is there
    return Lerp(from, to, 0.5f - 0.5f * std::cos(kPi * std::max(timer / length, 0.f)));
}
