#include "common/parts/effects.h"
#include "common/types/damage_callbacks.h"
#include "engine/render/particle_system.h"

// Leaves the particles of a projectile's trail to another effect, where they fade in their own time. With the
// projectile they would vanish at once.
class LingeringTrail : public Component, public IDetachOnDestroy {
public:
    Ref<ParticleSystem> heir; // a template that gives off nothing of its own
    FIELDS(heir)

    // The projectile ends: what is left of its trail moves over, with all that says how it fades.
    void OnDestroyCustom() override {
        ParticleSystem& trail = *GetComponent<ParticleSystem>();
        if (trail.particles.empty()) return;
        ParticleSystem& rest = *Effects::Show(heir, Position())->GetComponent<ParticleSystem>();
        rest.particles = trail.particles;
        rest.sizeOverLife = trail.sizeOverLife;
        rest.colorOverLife = trail.colorOverLife;
        rest.gravity = trail.gravity;
        rest.drift = trail.drift;
        rest.facesMotion = trail.facesMotion;
        trail.particles.clear();
    }
};
COMPONENT(LingeringTrail)
