#include "presentation/camera/camera_frame.h"

namespace {
constexpr float kNarrow = 4 / 3.f;                     // the aspect that the limits count from
constexpr float kNearestEye = 10, kNarrowEye = 10.57f; // units before the room, on a wide and on a narrow screen
constexpr float kLookSpeed = 20, kLongestLook = 0.15f; // units a second, seconds: a hitch is no reason to jump
constexpr float kDashLook = 4;                         // times as fast
constexpr float kHigh = 4;                             // units above the middle

// Units from the picture's middle to a hero. Beyond the calm zone the camera hurries after him, and past the limits it
// doesn't let him get.
constexpr float kCalmZone = 6, kHurryRange = 3, kMostBelow = 12.5f, kMostAbove = 10.5f;
constexpr float kMostAside = 18.5f, kMoreOnWideScreen = 20;

// How much of the border around a room is left out, for each unit of margin, and how much more of the page is seen
// where the room touches its edge.
constexpr Vec2 kOffLowerLeft{2.25f, 1.73f}, kOffUpperRight{1.95f, 2}, kSeenOfPage{0.2f, 2 / 3.f};

// Units between the feet of two heroes and the picture's edges. The HUD lies along the upper one.
constexpr float kMarginBeside = 3, kMarginBelow = 3, kMarginAbove = 5.5f;
constexpr float kLeftBehind = 1.3f; // times as far as both fit in: there a friend no longer counts

// Returns 0 for a screen of 4:3 and 1 for one of 16:9.
float Wideness(float aspect) {
    return (aspect - 1.333f) / 0.444f;
}

// Keeps the value within two limits. When they cross, because the picture is too large, it is their middle.
float ClampOrMiddle(float value, float low, float high) {
    return low < high ? std::clamp(value, low, high) : (low + high) / 2;
}

// Returns the place near the wanted one from which the hero is in the picture.
Vec2 PlaceToSeeHero(Vec2 wanted, Vec2 hero, float aspect, float scale) {
    const float mostAside = (kMostAside + kMoreOnWideScreen * (aspect - kNarrow)) * scale;
    return {std::clamp(wanted.x, hero.x - mostAside, hero.x + mostAside),
            std::clamp(wanted.y, hero.y - kMostAbove * scale, hero.y + kMostBelow * scale)};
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

// Returns how far the picture looks ahead after a step from `offset` toward `goal`. During a dash the step is longer.
Vec2 camera_frame::LookAhead(Vec2 offset, Vec2 goal, float seconds, bool isDashing, float scale) {
    const float step = std::min(seconds, kLongestLook) * kLookSpeed * scale * (isDashing ? kDashLook : 1);
    return Toward(offset, goal, step);
}

// Returns the height to follow: the target's own, or more when that is far above the camera.
float camera_frame::PullUp(float followed, float camera, float scale) {
    return followed + std::max(0.f, followed - camera - kHigh * scale);
}

// Keeps the hero in the picture. When he is above or below its calm middle, the camera hurries in the next frame.
camera_frame::Step camera_frame::HoldHero(Vec2 wanted, Vec2 hero, float aspect, float scale) {
    const Vec2 place = PlaceToSeeHero(wanted, hero, aspect, scale);
    const float calmZone = kCalmZone * scale;
    const float aboveCalmZone = hero.y - calmZone - wanted.y; // from the wanted place, which may be far too low
    const float belowCalmZone = place.y - hero.y - calmZone;  // from the real one, so it hurries less downwards
    const float outsideCalmZone = std::max({0.f, aboveCalmZone, belowCalmZone});
    return {place, /*nextBoost=*/1 + outsideCalmZone / (kHurryRange * scale)};
}

// Returns how much a friend counts who is so far away: 1 while both fit into the picture, 0 once he is left behind.
float camera_frame::WeightOfFriendAt(Vec2 apart, Vec2 halfView) {
    const Vec2 margins(2 * kMarginBeside, kMarginBelow + kMarginAbove);
    const Vec2 farthestApart = halfView * 2 - margins; // at which both just fit in
    const float timesAsFar = std::max(std::abs(apart.x) / farthestApart.x, std::abs(apart.y) / farthestApart.y);
    return std::clamp((kLeftBehind - timesAsFar) / (kLeftBehind - 1), 0.f, 1.f);
}

// Returns the place near the wanted one from which two heroes are seen, at `middle` plus and minus `aside`.
Vec2 camera_frame::HoldBoth(Vec2 wanted, Vec2 middle, Vec2 aside, Vec2 halfView) {
    const Vec2 halfApart{std::abs(aside.x), std::abs(aside.y)};
    const float freeSideways = halfView.x - kMarginBeside - halfApart.x;
    const float lowest = middle.y + halfApart.y + kMarginAbove - halfView.y; // the upper hero is still below the HUD
    const float highest = middle.y - halfApart.y - kMarginBelow + halfView.y;
    return {ClampOrMiddle(wanted.x, middle.x - freeSideways, middle.x + freeSideways),
            ClampOrMiddle(wanted.y, lowest, highest)};
}

// Returns the place near the wanted one from which nothing beyond the room's borders is seen.
Vec2 camera_frame::KeepInside(Vec2 wanted, Vec2 lowest, Vec2 highest, float halfHeight, float aspect, float xOffset) {
    const float left = lowest.x + halfHeight * aspect + xOffset, right = highest.x - halfHeight * aspect + xOffset;
    const float bottom = lowest.y + halfHeight, top = highest.y - halfHeight;
    return {ClampOrMiddle(wanted.x, left, right), ClampOrMiddle(wanted.y, bottom, top)};
}

// Returns how far the picture of a room may reach. `edges` says at which edges of the page it lies, as -1, 0 or 1.
camera_frame::Borders camera_frame::BordersOf(const Rect& box, float distance, Vec2 edges) {
    const float margin = distance / 10; // the farther the camera, the more of the frame around the room is left out
    Borders borders{box.Min() + kOffLowerLeft * margin, box.Max() - kOffUpperRight * margin};
    if (edges.x < 0) borders.lowest.x -= kSeenOfPage.x;
    if (edges.x > 0) borders.highest.x += kSeenOfPage.x;
    if (edges.y < 0) borders.lowest.y -= kSeenOfPage.y;
    if (edges.y > 0) borders.highest.y += kSeenOfPage.y;
    return borders;
}

float camera_frame::EaseDistance(float from, float to, float timer, float length) {
    if (timer >= length) return to; // to the last digit: the borders are measured until it is there
    return Lerp(from, to, 0.5f - 0.5f * std::cos(kPi * std::max(timer / length, 0.f)));
}
