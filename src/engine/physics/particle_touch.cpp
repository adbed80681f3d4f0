#include "engine/physics/particle_touch.h"

#include "engine/physics/physics.h"
#include "engine/scratch.h"
#include "engine/time.h"

namespace {
constexpr int kPuffs = 5;           // in the air at a time
constexpr size_t kMostTouched = 16; // by one puff in a frame
}

// Moves the puffs that stand for the stream, and tells of all that they touch.
void ParticleTouch::Update() {
    const float delta = Time::Delta();
    if (delta == 0) return;
    untilNext_ -= delta;
    if (isEmitting && untilNext_ <= 0) Emit();

    Scratch<Ref<Collider>> touched;
    for (Puff& puff : puffs_) {
        Move(puff, delta);
        AddTouched(puff, touched);
    }
    std::erase_if(puffs_, [&](const Puff& puff) { return puff.age >= lifetime; });
    Tell(touched);
}

// Sends off the next puff, so early that about kPuffs of them are always on their way.
void ParticleTouch::Emit() {
    untilNext_ = lifetime / kPuffs;
    const Vec2 ahead = Object().World().xAxis.Unit();
    puffs_.push_back({Position(), ahead * speed});
}

// Moves a puff on. Whatever stops it also ends it there.
void ParticleTouch::Move(Puff& puff, float seconds) const {
    const Vec2 way = puff.velocity * seconds;
    const RayHit wall = Physics::Ray(puff.position, way, way.Length(), kWalls & layers);
    puff.position += way.Unit() * (wall ? wall.distance : way.Length());
    puff.age = wall ? lifetime : puff.age + seconds;
}

// Adds the solid colliders in a puff to the list, unless another puff has touched them in this frame.
void ParticleTouch::AddTouched(const Puff& puff, std::vector<Ref<Collider>>& touched) const {
    const float grownRadius = radius * std::min(puff.age / lifetime, 1.f);
    std::array<Ref<Collider>, kMostTouched> found;
    const int count = Physics::InCircle(puff.position, grownRadius, layers, found);
    for (const Ref<Collider>& collider : std::span(found).first(size_t(count))) {
        const bool isNew = std::ranges::count(touched, collider) == 0;
        if (isNew && !collider->isTrigger) touched.push_back(collider);
    }
}

// Tells all components of the object what the stream has touched. Each of them may destroy components and colliders.
void ParticleTouch::Tell(const std::vector<Ref<Collider>>& touched) const {
    Scratch<Ref<Component>> listeners;
    Object().VisitComponents<Component>([&](Component& component) { listeners.emplace_back(component); });
    for (const Ref<Collider>& collider : touched)
        for (const Ref<Component>& listener : listeners)
            if (listener && collider) listener->ParticlesTouched(collider);
}

void ParticleTouch::Disabled() {
    puffs_.clear();
    untilNext_ = 0;
}

COMPONENT(ParticleTouch)
