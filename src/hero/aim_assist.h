#pragma once
#include "core/game_options.h"

// How much the aim of pads and touch screens bends toward enemies, without a scene.
namespace aim_assist {
using Mode = GameOptions::AimAssistMode;

constexpr float kDeadZone = 0.3f;     // of the aiming stick
constexpr float kLockTime = 1.2f;     // seconds for which an enemy stays the one that is aimed at
constexpr float kDeadLockTime = 0.4f; // seconds for which the aim rests where it died

// Degrees on each side of the stick's direction. All around for who is aimed at already.
float Cone(Mode mode, bool isStickIdle, bool hasBoss, bool isLockFresh);
bool IsInReach(float distance, bool hasBoss); // from the hero's middle

struct Shot {
    float distance = 0, angle = 0; // units, and degrees off the stick's direction
    bool isCovered = false;        // something is in the way
    bool isLock = false, isDeadLock = false;
    bool isBreakable = false; // a thing, not an enemy
};
float Score(Mode mode, const Shot& shot); // the lowest one is aimed at

// Turns `from` toward `to` by at most so many radians, while its length changes by at most so much.
Vec2 Turn(Vec2 from, Vec2 to, float radians, float length);
inline float AngleBetween(Vec2 a, Vec2 b) { // degrees
    return std::abs(Rotation(a.Angle() - b.Angle()).Signed());
}
}
