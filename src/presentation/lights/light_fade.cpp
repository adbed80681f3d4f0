#include "presentation/lights/light_fade.h"

#include "engine/render/light2d.h"
#include "engine/time.h"

void LightFade::Update() {
    if (const Ref<Light2D> light = GetComponent<Light2D>()) {
        light->color.a = fadeTime > 0 ? std::clamp(fadeTime - timeSinceHit, 0.f, 1.f) / fadeTime : 0;
        if (timeSinceHit > fadeTime) Object().SetActive(false);
    }
    timeSinceHit += Time::Delta();
}
COMPONENT(LightFade)
