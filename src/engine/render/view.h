#pragma once
#include "engine/math.h"

// How a camera, or the plain screen, turns positions into places in its picture. It looks along +z.
struct View {
    Vec3 eye;
    float rotation = 0; // degrees
    bool isPerspective = false;
    Vec2 half{1, 1};           // half of what it shows: at distance 1 in perspective, else everywhere
    int width = 1, height = 1; // pixels of its picture

    float Distance(float depth) const { return isPerspective ? std::max(depth - eye.z, 0.001f) : 1; }
    Vec2 HalfAt(float depth) const { return half * Distance(depth); }
    // Viewport points run from (0, 0) at the bottom left to (1, 1).
    Vec2 ToViewport(Vec3 world) const {
        Vec2 seen = Rotation(-rotation) * (Vec2(world) - Vec2(eye)), size = HalfAt(world.z);
        return {0.5f + 0.5f * seen.x / size.x, 0.5f + 0.5f * seen.y / size.y};
    }
    Vec3 ToWorld(Vec2 viewport, float depth) const {
        Vec2 size = HalfAt(depth);
        Vec2 seen{(viewport.x * 2 - 1) * size.x, (viewport.y * 2 - 1) * size.y};
        return {Vec2(eye) + Rotation(rotation) * seen, depth};
    }
    // The upright rectangle around all that is seen at a depth.
    Rect Visible(float depth) const {
        Vec2 size = HalfAt(depth);
        if (rotation != 0) size.x = size.y = size.Length();
        return {eye.x - size.x, eye.y - size.y, size.x * 2, size.y * 2};
    }
};
