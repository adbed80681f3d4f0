#pragma once

// What the hero of a new profile can do: one jump, one dash in the air, no items. The content builder has no hero to
// ask, so the numbers stand here, and tests/world/reach holds them to the real one.
namespace hero_measures {
constexpr float kWidth = 1.84f, kHeight = 2.88f; // units, the last 0.04 of which physics keeps free
constexpr float kRunSpeed = 15;                  // units a second, also in the air
constexpr float kJumpSpeed = 29.9f;              // units a second; letting go of the button halves what is left
constexpr float kGravity = 68.67f;               // units a second, each second
constexpr float kDashSpeed = 22.5f;              // units a second
constexpr float kDashTime = 0.1333f;             // seconds of level flight
constexpr float kDropSpeed = 15;                 // units a second, down through a floor
constexpr float kDropRoom = 2.6f;                // units of air that a floor needs below it to let the hero drop

// Openings.
constexpr float kLeavesBeyond = 3.2f; // units past an opening in a wall
constexpr float kLeavesBelow = 1.5f;  // units below an opening in the ceiling
constexpr float kPulledFrom = 7;      // units below an opening in the ceiling, from where a jump is helped
constexpr float kSlowestPulled = 10;  // units a second that such a jump must still have
constexpr float kPulledSpeed = 21;    // units a second that it is given
}
