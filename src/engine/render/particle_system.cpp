#include "engine/render/particle_system.h"

#include "engine/time.h"

COMPONENT(ParticleSystem)

namespace {
constexpr float kGravity = 9.81f;
constexpr float kPrewarmStep = 0.1f;

// Particles have chance of their own: more or fewer of them must not change what happens in the game.
uint64_t particleChance = 1;

float Between(Vec2 range) {
    particleChance = particleChance * 6364136223846793005u + 1442695040888963407u;
    return range.x + (range.y - range.x) * float(particleChance >> 40) / float((1 << 24) - 1);
}

// Returns the value at `age` from a list of values that are spread evenly over a life.
template <class T> T OverLife(const std::vector<T>& values, float age, T none) {
    if (values.empty()) return none;
    float at = std::clamp(age, 0.f, 1.f) * float(values.size() - 1);
    size_t first = size_t(at);
    return Lerp(values[first], values[std::min(first + 1, values.size() - 1)], at - float(first));
}

std::vector<Ref<ParticleSystem>> systemsFound; // kept, because some ask every frame

// Calls for the system and, with `withChildren`, for all others on its object and below. What is being destroyed is
// left out. The call must not lead here again, where the list would change under it.
template <class Call> void ForEachSystem(const ParticleSystem& system, bool withChildren, Call call) {
    systemsFound.clear();
    system.Object().CollectBelow(systemsFound, kInactiveToo);
    for (const Ref<ParticleSystem>& each : systemsFound)
        if (withChildren || each == &system) call(*each);
}
}

void SeedParticles(uint64_t seed) {
    particleChance = seed;
}

void ParticleSystem::Enabled() {
    if (playsAtOnce) Play(false);
}

void ParticleSystem::Disabled() {
    isPlaying_ = false;
    particles.clear();
}

void ParticleSystem::Play(bool withChildren) {
    ForEachSystem(*this, withChildren, [](ParticleSystem& system) {
        if (system.isPlaying_) return;
        system.isPlaying_ = true;
        system.time_ = -system.delay;
        system.owed_ = 0;
        if (!system.prewarm || !system.loop || !system.Object().IsActive()) return;
        system.time_ = 0;
        for (float t = 0; t < system.duration; t += kPrewarmStep) system.Run(kPrewarmStep);
    });
}

void ParticleSystem::Stop(bool withChildren) {
    ForEachSystem(*this, withChildren, [](ParticleSystem& system) { system.isPlaying_ = false; });
}

void ParticleSystem::Clear(bool withChildren) {
    ForEachSystem(*this, withChildren, [](ParticleSystem& system) {
        system.particles.clear();
        system.time_ = -system.delay;
        system.owed_ = 0;
    });
}

bool ParticleSystem::IsAlive(bool withChildren) const {
    bool isAlive = false;
    ForEachSystem(*this, withChildren, [&](const ParticleSystem& system) {
        isAlive = isAlive || system.isPlaying_ || !system.particles.empty();
    });
    return isAlive;
}

void ParticleSystem::LateUpdate() {
    if (!Time::IsPaused()) Run(Time::Delta());
}

// Moves the particles and gives off new ones. In a loop one round follows the other.
void ParticleSystem::Run(float seconds) {
    Move(seconds);
    const float roundEnd = std::max(duration, 0.01f);
    while (isPlaying_ && seconds > 0) {
        const bool isRoundOver = time_ + seconds >= roundEnd;
        if (!isRoundOver) {
            GiveOffUntil(time_ + seconds);
            return;
        }
        const float left = seconds - (roundEnd - time_); // for the next round
        GiveOffUntil(roundEnd);
        seconds = left;
        time_ = 0;
        isPlaying_ = loop;
    }
}

// Gives off what is due from now until a later time of this round.
void ParticleSystem::GiveOffUntil(float time) {
    const float from = time_;
    time_ = time;
    for (const ParticleBurst& burst : bursts) {
        const bool isDue = burst.time >= from && burst.time < time;
        const auto most = float(std::max(burst.count, burst.countMost));
        if (isDue) Emit(int(Between({float(burst.count), most + 0.99f}))); // so that the highest number comes, too
    }
    owed_ += rate * std::max(time - std::max(from, 0.f), 0.f); // none during the delay, which is below 0
    const int due = int(owed_);
    owed_ -= float(due);
    Emit(due);
}

void ParticleSystem::Emit(int count) {
    const Placement& placement = Object().World();
    float scale = inWorld ? std::abs(placement.scale.y) : 1;
    particles.reserve(size_t(std::clamp(maxParticles, 0, 32))); // few effects need more
    for (; count > 0 && int(particles.size()) < maxParticles; --count) {
        Vec2 from;
        float aim = direction + Between({-spread / 2, spread / 2});
        if (shape == ParticleShape::Circle || shape == ParticleShape::Rim) {
            float radius = shape == ParticleShape::Rim ? 1 : std::sqrt(Between({0, 1}));
            from = Rotation(Between({0, 360})) * Vec2(radius, 0) * shapeSize;
        } else if (shape == ParticleShape::Box) {
            from = Vec2(Between({-1, 1}), Between({-1, 1})) * shapeSize;
        }
        Particle particle;
        particle.position = from;
        particle.velocity = Rotation(aim) * Vec2(Between(speed), 0);
        if (inWorld) {
            particle.position = placement.ToWorld(from);
            particle.velocity = placement.xAxis * particle.velocity.x + placement.yAxis * particle.velocity.y;
        }
        particle.rotation = Between(rotation);
        particle.spin = Between(spin);
        particle.size = Between(size) * scale;
        particle.color = startColor;
        particle.lifetime = std::max(Between(lifetime), 0.001f);
        if (!sprites.empty()) {
            size_t choice = size_t(Between({0, float(sprites.size())}));
            particle.sprite = sprites[std::min(choice, sprites.size() - 1)].Get();
        }
        particles.push_back(particle);
    }
}

void ParticleSystem::Move(float seconds) {
    std::erase_if(particles, [&](Particle& particle) { return (particle.age += seconds) >= particle.lifetime; });
    for (Particle& particle : particles) {
        particle.velocity.y -= kGravity * gravity * seconds;
        if (speedLimit > 0 && particle.velocity.LengthSquared() > speedLimit * speedLimit)
            particle.velocity = particle.velocity.Unit() * speedLimit;
        particle.position += Vec3((particle.velocity + drift) * seconds);
        particle.rotation += particle.spin * seconds;
    }
}

void ParticleSystem::Draw(Painter& painter) {
    const Placement& own = Object().World();
    for (const Particle& particle : particles) {
        float part = particle.age / particle.lifetime;
        Color color = particle.color * OverLife(colorOverLife, part, Color());
        float angle = facesMotion ? (particle.velocity + drift).Angle() + particle.rotation : particle.rotation;
        Vec2 along = Vec2(std::cos(angle * kDegrees), std::sin(angle * kDegrees)) *
                     (particle.size * OverLife(sizeOverLife, part, 1.f));
        const Vec2 across(-along.y, along.x);
        Placement placement;
        if (inWorld) {
            placement.position = particle.position;
            placement.xAxis = along;
            placement.yAxis = across;
        } else { // it is turned and scaled with the object
            placement.position = own.ToWorld(particle.position);
            placement.xAxis = own.xAxis * along.x + own.yAxis * along.y;
            placement.yAxis = own.xAxis * across.x + own.yAxis * across.y;
        }
        if (particle.sprite) {
            painter.Draw(*particle.sprite, placement, color, material.Get());
            continue;
        }
        painter.Use(nullptr, material.Get());
        Vec3 x = placement.xAxis / 2, y = placement.yAxis / 2, at = placement.position;
        painter.Quad({at - x - y, at - x + y, at + x + y, at + x - y}, color);
    }
}
