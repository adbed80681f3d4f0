#include "presentation/particle_system_auto_destroy.h"

#include "engine/render/particle_system.h"
#include "engine/time.h"

namespace {
constexpr int kFramesToBegin = 11; // some effects give off their first particle late
}

void ParticleSystemAutoDestroy::Update() {
    actualLifeTime += Time::Delta();
    if (framesActive < kFramesToBegin) {
        ++framesActive;
        return;
    }
    if (GetComponent<ParticleSystem>()->Count() > 0) return;
    if (disableInstead)
        Object().SetActive(false);
    else
        Destroy(Object());
}
COMPONENT(ParticleSystemAutoDestroy)
