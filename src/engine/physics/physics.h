#pragma once
#include "engine/physics/collider.h"

// What a ray met. A miss has no collider, distance 0 and point (0, 0).
struct RayHit {
    Ref<Collider> collider;
    Vec2 point, normal;
    float distance = 0;
    explicit operator bool() const { return bool(collider); }
};

// Queries on the current state of the world. They see triggers as well as solid colliders, on the given layers. A ray
// that starts inside a collider hits it at distance 0, with the normal against its direction. A ray without length or
// direction hits nothing.
namespace Physics {
constexpr float kGravity = 9.81f; // downward, times the body's gravity scale

RayHit Ray(Vec2 from, Vec2 direction, float length, LayerMask layers);
std::vector<RayHit> RayAll(Vec2 from, Vec2 direction, float length, LayerMask layers); // nearest first
// The same without allocating: fills the buffer with the nearest ones and says how many.
int RayAll(Vec2 from, Vec2 direction, float length, LayerMask layers, std::span<RayHit> hits);

std::vector<Ref<Collider>> InCircle(Vec2 center, float radius, LayerMask layers);
std::vector<Ref<Collider>> InBox(Vec2 center, Vec2 size, LayerMask layers, float degrees = 0);
int InCircle(Vec2 center, float radius, LayerMask layers, std::span<Ref<Collider>> found);
int InBox(Vec2 center, Vec2 size, LayerMask layers, std::span<Ref<Collider>> found, float degrees = 0);

// For the frame loop.
void Start();
void Stop();
void Step(float seconds);
}
