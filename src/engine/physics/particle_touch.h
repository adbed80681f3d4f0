#pragma once
#include "engine/objects/component.h"
#include "engine/physics/layers.h"

// Lets a stream of particles (flames, acid, steam) touch things. A few moving circles stand for the stream, whether or
// not it is drawn. Its object's components get ParticlesTouched, at most once a frame for each solid collider.
class ParticleTouch : public Component {
public:
    bool isEmitting = true; // set it together with the picture's switch
    float speed = 15;       // along the object's x axis
    float lifetime = 0.5f;  // seconds a circle flies
    float radius = 0.5f;    // grows from nothing to this
    LayerMask layers = kAllLayers;
    FIELDS(isEmitting, speed, lifetime, radius, layers)

    void Update() override;
    void Disabled() override;

private:
    struct Puff {
        Vec2 position, velocity;
        float age = 0;
    };
    void Emit();
    void Move(Puff& puff, float seconds) const;
    void AddTouched(const Puff& puff, std::vector<Ref<Collider>>& touched) const;
    void Tell(const std::vector<Ref<Collider>>& touched) const;
    std::vector<Puff> puffs_;
    float untilNext_ = 0;
};
