#pragma once
#include "engine/render/painter.h"

ENUM(ParticleShape, Point, Circle, Rim, Box)

struct ParticleBurst {
    float time = 0;                // seconds after the start
    int count = 10, countMost = 0; // between these two when the second is higher
    FIELDS(time, count, countMost)
};

struct Particle {
    Vec3 position; // in the world, or from the object when `inWorld` is off
    Vec2 velocity;
    float rotation = 0, spin = 0; // degrees, degrees a second
    float size = 1;               // world units; what changes over its life comes on top of size and colour
    Color color;
    float age = 0, lifetime = 1; // seconds
    const Sprite* sprite = nullptr;
};

// A particle system. It runs the same with and without a window. Where a field has two numbers, each particle gets a
// random value between them. ParticleTouch lets a stream deal damage.
class ParticleSystem final : public Drawable {
public:
    std::vector<Asset<Sprite>> sprites; // each particle takes one of them
    Asset<Material> material;
    bool playsAtOnce = true; // whenever its object is switched on
    float duration = 1;      // seconds of giving off particles
    bool loop = false;
    bool prewarm = false; // begins as if it had already run for one duration
    float delay = 0;      // seconds before the first particle
    float rate = 0;       // particles a second
    std::vector<ParticleBurst> bursts;
    int maxParticles = 1000;
    ParticleShape shape = ParticleShape::Point;
    Vec2 shapeSize{1, 1}; // radius, or half width and height
    float direction = 90; // degrees, turned with the object
    float spread = 360;   // degrees
    Vec2 lifetime{1, 1}, speed{1, 1}, size{1, 1}, rotation, spin;
    Color startColor;
    std::vector<Color> colorOverLife; // evenly spaced, multiplied with the start colour
    std::vector<float> sizeOverLife;  // evenly spaced, multiplied with the start size
    float gravity = 0;                // times 9.81 downward
    Vec2 drift;                       // world units a second on top of the particle's own speed
    float speedLimit = 0;             // faster ones are braked to it; 0: none
    bool facesMotion = false;         // turned along the way it flies
    bool inWorld = true;              // false: particles move with the object
    FIELDS(sprites, material, playsAtOnce, duration, loop, prewarm, delay, rate, bursts, maxParticles, shape, shapeSize,
           direction, spread, lifetime, speed, size, rotation, spin, startColor, colorOverLife, sizeOverLife, gravity,
           drift, speedLimit, facesMotion, inWorld)

    void Play(bool withChildren = true);  // does nothing while it plays
    void Stop(bool withChildren = true);  // gives off no more; the living ones finish
    void Clear(bool withChildren = true); // removes the particles; a playing system restarts
    bool IsPlaying() const { return isPlaying_; }
    // Still giving off particles, or some are left.
    bool IsAlive(bool withChildren = true) const;
    int Count() const { return int(particles.size()); }

    std::vector<Particle> particles; // the living ones, to read and to change

    void Draw(Painter& painter) override;
    void Enabled() override;
    void Disabled() override;
    void LateUpdate() override;

private:
    void Run(float seconds);
    void GiveOffUntil(float time);
    void Emit(int count);
    void Move(float seconds);

    bool isPlaying_ = false;
    float time_ = 0; // since the start or the last loop; below 0 during the delay
    float owed_ = 0; // the part of the next particle that is due
};

// For the renderer.
void SeedParticles(uint64_t seed);
