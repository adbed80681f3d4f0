#include "engine/physics/particle_touch.h"

#include "engine/physics/physics.h"
#include "engine/scratch.h"
#include "engine/time.h"

namespace {
constexpr int kPuffs = 5; // in the air at a time
}

void ParticleTouch::Update() {
    float delta = Time::Delta();
    if (delta == 0) return;
    untilNext_ -= delta;
    if (isEmitting && untilNext_ <= 0) {
        untilNext_ = lifetime / kPuffs;
        Vec2 ahead = Object().World().xAxis.Unit();
        puffs_.push_back({Position(), ahead * speed});
    }

    Scratch<Ref<Collider>> touched;
    std::array<Ref<Collider>, 16> found;
    for (Puff& puff : puffs_) {
        puff.age += delta;
        Vec2 way = puff.velocity * delta;
        // Whatever stops a flame also ends it there.
        RayHit wall = Physics::Ray(puff.position, way, way.Length(), kWalls & layers);
        puff.position += way.Unit() * (wall ? wall.distance : way.Length());
        if (wall) puff.age = lifetime;
        int count = Physics::InCircle(puff.position, radius * std::min(puff.age / lifetime, 1.f), layers, found);
        for (int i = 0; i < count; ++i)
            if (!found[i]->isTrigger && std::find(touched.begin(), touched.end(), found[i]) == touched.end())
                touched.push_back(found[i]);
    }
    std::erase_if(puffs_, [&](const Puff& puff) { return puff.age >= lifetime; });

    Scratch<Ref<Component>> listeners;
    Object().VisitComponents<Component>([&](Component& component) { listeners.emplace_back(component); });
    for (const Ref<Collider>& collider : touched)
        for (const Ref<Component>& component : listeners)
            if (component && collider) component->ParticlesTouched(collider);
}

void ParticleTouch::Disabled() {
    puffs_.clear();
    untilNext_ = 0;
}

COMPONENT(ParticleTouch)
