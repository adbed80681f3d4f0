#pragma once
#include <algorithm>
#include <cmath>
#include <limits>

constexpr float kPi = 3.14159265f;
constexpr float kDegrees = kPi / 180; // an angle in degrees times this is the angle in radians

// A sum that stops at the largest or smallest int. For counters that come from a save file, which may hold any number.
constexpr int CappedSum(int a, int b) {
    return int(std::clamp<long long>(0LL + a + b, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

struct Vec2 {
    float x = 0, y = 0;

    constexpr Vec2 operator+(Vec2 b) const { return {x + b.x, y + b.y}; }
    constexpr Vec2 operator-(Vec2 b) const { return {x - b.x, y - b.y}; }
    constexpr Vec2 operator*(float f) const { return {x * f, y * f}; }
    constexpr Vec2 operator*(Vec2 b) const { return {x * b.x, y * b.y}; }
    constexpr Vec2 operator/(float f) const { return {x / f, y / f}; }
    constexpr Vec2 operator-() const { return {-x, -y}; }
    constexpr Vec2& operator+=(Vec2 b) { return *this = *this + b; }
    constexpr Vec2& operator-=(Vec2 b) { return *this = *this - b; }
    constexpr Vec2& operator*=(float f) { return *this = *this * f; }
    constexpr bool operator==(const Vec2&) const = default;

    constexpr float Dot(Vec2 b) const { return x * b.x + y * b.y; }
    constexpr float Cross(Vec2 b) const { return x * b.y - y * b.x; }
    constexpr float LengthSquared() const { return Dot(*this); }
    float Length() const { return std::sqrt(LengthSquared()); }
    // Length 1, or zero when there is no direction.
    Vec2 Unit() const {
        float length = Length();
        return length > 1e-5f ? *this / length : Vec2();
    }
    // Degrees from the x axis, counter-clockwise, in (-180, 180].
    float Angle() const { return std::atan2(y, x) / kDegrees; }
};

struct Vec3 {
    float x = 0, y = 0, z = 0;

    constexpr Vec3() = default;
    constexpr Vec3(float x_, float y_, float z_ = 0) : x(x_), y(y_), z(z_) {}
    constexpr Vec3(Vec2 v, float z_ = 0) : x(v.x), y(v.y), z(z_) {}
    constexpr operator Vec2() const { return {x, y}; }
    constexpr Vec3 operator+(Vec3 b) const { return {x + b.x, y + b.y, z + b.z}; }
    constexpr Vec3 operator-(Vec3 b) const { return {x - b.x, y - b.y, z - b.z}; }
    constexpr Vec3 operator*(float f) const { return {x * f, y * f, z * f}; }
    constexpr Vec3 operator/(float f) const { return {x / f, y / f, z / f}; }
    constexpr Vec3 operator-() const { return {-x, -y, -z}; }
    constexpr Vec3& operator+=(Vec3 b) { return *this = *this + b; }
    constexpr Vec3& operator-=(Vec3 b) { return *this = *this - b; }
    constexpr bool operator==(const Vec3&) const = default;
    float Length() const { return std::sqrt(x * x + y * y + z * z); }
    Vec3 Unit() const {
        float length = Length();
        return length > 1e-5f ? *this / length : Vec3();
    }
};

struct Color {
    float r = 1, g = 1, b = 1, a = 1;

    constexpr Color operator*(const Color& c) const { return {r * c.r, g * c.g, b * c.b, a * c.a}; }
    constexpr bool operator==(const Color&) const = default;
    constexpr Color WithAlpha(float alpha) const { return {r, g, b, alpha}; }
};

struct Rect {
    float x = 0, y = 0, width = 0, height = 0;

    constexpr Vec2 Min() const { return {x, y}; }
    constexpr Vec2 Max() const { return {x + width, y + height}; }
    constexpr Vec2 Center() const { return {x + width / 2, y + height / 2}; }
    constexpr bool Contains(Vec2 p) const { return p.x >= x && p.y >= y && p.x < x + width && p.y < y + height; }
    constexpr bool operator==(const Rect&) const = default;
};

constexpr float Lerp(float a, float b, float t) {
    return a + (b - a) * std::clamp(t, 0.f, 1.f);
}
constexpr Vec2 Lerp(Vec2 a, Vec2 b, float t) {
    return a + (b - a) * std::clamp(t, 0.f, 1.f);
}
constexpr Vec3 Lerp(Vec3 a, Vec3 b, float t) {
    return a + (b - a) * std::clamp(t, 0.f, 1.f);
}
constexpr Color Lerp(const Color& a, const Color& b, float t) {
    return {Lerp(a.r, b.r, t), Lerp(a.g, b.g, t), Lerp(a.b, b.b, t), Lerp(a.a, b.a, t)};
}

// Goes from a toward b by at most `step` and lands on b exactly.
constexpr float Toward(float a, float b, float step) {
    return a < b ? std::min(a + step, b) : std::max(a - step, b);
}
inline Vec2 Toward(Vec2 a, Vec2 b, float step) {
    const Vec2 way = b - a;
    return way.Length() <= step ? b : a + way.Unit() * step;
}

// To the nearest whole number, halves to the even one.
inline int Round(float value) {
    return static_cast<int>(std::nearbyint(value));
}
inline int Round(double value) {
    return static_cast<int>(std::nearbyint(value));
}

// An angle about the view axis, kept in 0 <= degrees < 360. Made without an angle it equals nothing, itself included.
class Rotation {
public:
    constexpr Rotation() = default;
    explicit Rotation(float degrees) : degrees_(std::fmod(degrees, 360.f)) {
        if (degrees_ < 0) degrees_ += 360;
        if (degrees_ >= 360) degrees_ = 0; // a tiny negative angle rounds up to the full turn
    }

    float Degrees() const { return IsSet() ? degrees_ : 0; }
    // The same angle in (-180, 180].
    float Signed() const { return Degrees() > 180 ? Degrees() - 360 : Degrees(); }
    bool IsSet() const { return degrees_ == degrees_; }
    bool operator==(const Rotation&) const = default;

    // Turns the short way by at most `most` degrees and lands on the target exactly.
    Rotation Toward(Rotation target, float most) const {
        float way = Rotation(target.Degrees() - Degrees()).Signed();
        return std::abs(way) <= most ? Rotation(target.Degrees()) : Rotation(Degrees() + std::copysign(most, way));
    }
    Vec2 operator*(Vec2 v) const {
        float c = std::cos(Degrees() * kDegrees), s = std::sin(Degrees() * kDegrees);
        return {v.x * c - v.y * s, v.x * s + v.y * c};
    }

private:
    float degrees_ = std::numeric_limits<float>::quiet_NaN();
};
