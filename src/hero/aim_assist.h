#pragma once
#include "core/settings/game_options.h"

// The formulas that bend the aim of pads and touch screens toward enemies.
namespace aim_assist {
using Mode = GameOptions::AimAssistMode;

constexpr float kNearest = 5;         // units from the hero's middle to the nearest target
constexpr float kDeadZone = 0.3f;     // of the aiming stick
constexpr float kLockTime = 1.2f;     // seconds for which an enemy stays locked on
constexpr float kDeadLockTime = 0.4f; // seconds for which the aim stays where the target died

float Cone(Mode mode, bool isStickIdle, bool hasBoss, bool isLockFresh); // degrees to each side of the stick's
bool IsInReach(float distance, bool hasBoss);                            // from the hero's middle

struct Shot {
    float distance = 0, angle = 0; // units, and degrees off the stick's direction
    bool cantBeHit = false;        // something is in the way, or it is dead
    bool isLock = false, isDeadLock = false;
    bool isBreakable = false; // a breakable object, not an enemy
};
float Score(Mode mode, const Shot& shot); // the target with the lowest score is chosen

// Distances in units: one way counts up to the first, the other from the second on.
struct Change {
    float begins, ends;
};
// Returns the way that counts at this distance. Between the two ends of the change `near` turns into `far`.
inline Vec2 ChooseByDistance(float distance, Change change, Vec2 near, Vec2 far) {
    return Lerp(near, far, (distance - change.begins) / (change.ends - change.begins));
}

Vec2 Turn(Vec2 from, Vec2 to, float radians, float length); // by at most so much
inline float AngleBetween(Vec2 a, Vec2 b) {                 // degrees
    return std::abs(Rotation(a.Angle() - b.Angle()).Signed());
}
}
