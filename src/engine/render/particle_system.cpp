#include "engine/render/particle_system.h"

#include "engine/scratch.h"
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

// Returns the value at a part of a life, 0 to 1, from a list of values that are spread evenly over it.
template <class T> T OverLife(const std::vector<T>& values, float partOfLife, T none) {
    if (values.empty()) return none;
    float at = std::clamp(partOfLife, 0.f, 1.f) * float(values.size() - 1);
    size_t first = size_t(at);
    return Lerp(values[first], values[std::min(first + 1, values.size() - 1)], at - float(first));
}

// Returns where in the system's shape a new particle begins, as seen from its middle.
Vec2 PlaceInShape(const ParticleSystem& system) {
    const bool isRound = system.shape == ParticleShape::Circle || system.shape == ParticleShape::Rim;
    if (isRound) {
        const float radius = system.shape == ParticleShape::Rim ? 1 : std::sqrt(Between({0, 1}));
        return Rotation(Between({0, 360})) * Vec2(radius, 0) * system.shapeSize;
    }
    if (system.shape == ParticleShape::Box) return Vec2(Between({-1, 1}), Between({-1, 1})) * system.shapeSize;
    return {};
}

const Sprite* ChooseSprite(const std::vector<Asset<Sprite>>& sprites) {
    if (sprites.empty()) return nullptr;
    const auto choice = size_t(Between({0, float(sprites.size())}));
    return sprites[std::min(choice, sprites.size() - 1)].Get();
}

// Returns how many particles a burst gives off this time.
int ChooseCount(const ParticleBurst& burst) {
    const auto least = float(burst.count), most = float(std::max(burst.count, burst.countMost));
    return int(Between({least, most + 0.99f})); // rounded down, so that the highest number comes, too
}

// Returns a new particle, as seen from the system's object.
Particle MakeParticle(const ParticleSystem& system) {
    Particle particle;
    const float aim = system.direction + Between({-system.spread / 2, system.spread / 2});
    particle.position = PlaceInShape(system);
    particle.velocity = Rotation(aim) * Vec2(Between(system.speed), 0);
    particle.rotation = Between(system.rotation);
    particle.spin = Between(system.spin);
    particle.size = Between(system.size);
    particle.color = system.startColor;
    particle.lifetime = std::max(Between(system.lifetime), 0.001f);
    particle.sprite = ChooseSprite(system.sprites);
    return particle;
}

// From now on the particle doesn't follow the object that gave it off.
void PutIntoWorld(Particle& particle, const Placement& object) {
    particle.position = object.ToWorld(particle.position);
    particle.velocity = object.xAxis * particle.velocity.x + object.yAxis * particle.velocity.y;
    particle.size *= std::abs(object.scale.y);
}

// Returns how a particle lies, in the world or as seen from the system's object, at a part of its life from 0 to 1.
Placement PlacementOf(const Particle& particle, const ParticleSystem& system, float partOfLife) {
    const Vec2 flight = particle.velocity + system.drift;
    const float angle = system.facesMotion ? flight.Angle() + particle.rotation : particle.rotation;
    const float size = particle.size * OverLife(system.sizeOverLife, partOfLife, 1.f);
    Placement placement;
    placement.position = particle.position;
    placement.xAxis = Vec2(std::cos(angle * kDegrees), std::sin(angle * kDegrees)) * size;
    placement.yAxis = Vec2(-placement.xAxis.y, placement.xAxis.x);
    return placement;
}

// Returns a placement that was given as seen from an object as it is in the world.
Placement PlacementInWorld(const Placement& object, const Placement& inObject) {
    Placement placement;
    placement.position = object.ToWorld(inObject.position);
    placement.xAxis = object.xAxis * inObject.xAxis.x + object.yAxis * inObject.xAxis.y;
    placement.yAxis = object.xAxis * inObject.yAxis.x + object.yAxis * inObject.yAxis.y;
    return placement;
}

void DrawSquare(Painter& painter, const Placement& placement, Color color, const Material* material) {
    painter.Use(nullptr, material);
    const Vec3 x = placement.xAxis / 2, y = placement.yAxis / 2, middle = placement.position;
    painter.Quad({middle - x - y, middle - x + y, middle + x + y, middle + x - y}, color);
}

// Calls for the system or, with `withChildren`, for all on its object and below, without what is being destroyed.
template <class Call> void ForEachSystem(const ParticleSystem& system, bool withChildren, Call call) {
    Scratch<Ref<ParticleSystem>> found;
    system.Object().CollectBelow(found, kInactiveToo);
    for (const Ref<ParticleSystem>& each : found)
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
        const bool beginsInFullSwing = system.prewarm && system.loop && system.Object().IsActive();
        if (!beginsInFullSwing) return;
        system.time_ = 0;
        for (float t = 0; t < system.duration; t += kPrewarmStep) system.Run(kPrewarmStep);
    });
}

void ParticleSystem::Stop(bool withChildren) {
    ForEachSystem(*this, withChildren, [](ParticleSystem& system) { system.isPlaying_ = false; });
}

// Removes all particles, and begins the system's time anew.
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

// Moves the particles and gives off new ones. Without a loop that ends after the first round.
void ParticleSystem::Run(float seconds) {
    Move(seconds);
    const float roundEnd = std::max(duration, 0.01f);
    float secondsLeft = seconds;
    while (isPlaying_ && secondsLeft > 0) {
        const float timeLeftInRound = roundEnd - time_;
        const bool isRoundOver = time_ + secondsLeft >= roundEnd;
        GiveOffUntil(isRoundOver ? roundEnd : time_ + secondsLeft);
        if (!isRoundOver) return;
        secondsLeft -= timeLeftInRound;
        time_ = 0;
        isPlaying_ = loop;
    }
}

// Gives off what is due from now until a later time of this round.
void ParticleSystem::GiveOffUntil(float time) {
    for (const ParticleBurst& burst : bursts) {
        const bool isDue = burst.time >= time_ && burst.time < time;
        if (isDue) Emit(ChooseCount(burst));
    }

    // Before its first round the system waits: its time is below 0 then, and doesn't count.
    const float seconds = std::max(time - std::max(time_, 0.f), 0.f);
    owed_ += rate * seconds;
    const int wholeOnes = int(owed_);
    owed_ -= float(wholeOnes); // the fraction is given off later
    Emit(wholeOnes);
    time_ = time;
}

// Gives off so many particles, or as many as there is still room for.
void ParticleSystem::Emit(int count) {
    particles.reserve(size_t(std::clamp(maxParticles, 0, 32))); // few effects need more
    const Placement& placement = Object().World();
    for (int i = 0; i < count && int(particles.size()) < maxParticles; ++i) {
        Particle particle = MakeParticle(*this);
        if (inWorld) PutIntoWorld(particle, placement);
        particles.push_back(particle);
    }
}

// Lets the particles grow older, removes those whose life is over and moves the others.
void ParticleSystem::Move(float seconds) {
    for (Particle& particle : particles) particle.age += seconds;
    std::erase_if(particles, [](const Particle& particle) { return particle.age >= particle.lifetime; });
    for (Particle& particle : particles) {
        particle.velocity.y -= kGravity * gravity * seconds;
        const bool isTooFast = speedLimit > 0 && particle.velocity.LengthSquared() > speedLimit * speedLimit;
        if (isTooFast) particle.velocity = particle.velocity.Unit() * speedLimit;
        particle.position += Vec3((particle.velocity + drift) * seconds);
        particle.rotation += particle.spin * seconds;
    }
}

void ParticleSystem::Draw(Painter& painter) {
    const Placement& own = Object().World();
    for (const Particle& particle : particles) {
        const float partOfLife = particle.age / particle.lifetime;
        const Color color = particle.color * OverLife(colorOverLife, partOfLife, Color());
        Placement placement = PlacementOf(particle, *this, partOfLife);
        if (!inWorld) placement = PlacementInWorld(own, placement);
        if (particle.sprite)
            painter.Draw(*particle.sprite, placement, color, material.Get());
        else
            DrawSquare(painter, placement, color, material.Get());
    }
}
