#pragma once
#include "engine/math.h"

// Where the main camera looks from and how far it may go. The lengths were found for a picture that shows 38 units from
// top to bottom; `scale` is how much longer or shorter they are in the picture that is really shown.
namespace camera_frame {
float EyeDepth(float aspect); // z of the eye
float FieldOfView(float distance, float aspect);

// Returns up to 1 as the idle time grows; at 1 the camera stands still.
float IdleBlend(float timeNotMoving);
// Moves the look-ahead offset of a hero who aims with a stick one step toward `goal`.
Vec2 LookAhead(Vec2 offset, Vec2 goal, float seconds, bool isDashing, float scale = 1);
// Returns the height to follow. A target far above the middle of the picture pulls twice as strongly.
float PullUp(float followed, float camera, float scale = 1);

struct Step {
    Vec2 place;          // where the camera goes in this frame
    float nextBoost = 1; // how many times faster it follows in the next one
};
Step HoldHero(Vec2 wanted, Vec2 hero, float aspect, float scale = 1); // keeps the hero in the picture

// Two heroes share a picture that shows `halfView` to each side of its middle. Returns how much a friend counts who is
// so far away: 1 as long as both fit in, and less and less when he is left farther behind.
float WeightOfFriendAt(Vec2 apart, Vec2 halfView);
// Keeps both in it, who are `aside` from `middle`, one to each side.
Vec2 HoldBoth(Vec2 wanted, Vec2 middle, Vec2 aside, Vec2 halfView);

Vec2 KeepInside(Vec2 wanted, Vec2 lowest, Vec2 highest, float halfHeight, float aspect, float xOffset);

struct Borders {
    Vec2 lowest, highest;
};
// `edges` says which edges of the page a room touches, as -1, 0 or 1: there a little more of the paper is seen.
Borders BordersOf(const Rect& box, float distance, Vec2 edges);
float EaseDistance(float from, float to, float timer, float length);
}
