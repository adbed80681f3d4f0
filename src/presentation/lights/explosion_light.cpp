#include "presentation/lights/explosion_light.h"

#include "engine/render/sprite_renderer.h"
#include "engine/time.h"

namespace {
constexpr float kGrowTime = 0.2f;  // seconds
constexpr float kFirstSize = 0.3f; // of its largest

float SizeAt(float seconds) {
    return seconds < kGrowTime ? Lerp(kFirstSize, 1, seconds / kGrowTime) : 1 - (seconds - kGrowTime);
}
}

void ExplosionLight::Created() {
    defaultLightColor = spriteRenderer->color;
}

void ExplosionLight::Explode() {
    lifeTime = 0;
    Show();
}

void ExplosionLight::Update() {
    Show();
    lifeTime += Time::Delta();
    if (lifeTime > timeToFade) Object().SetActive(false);
}

// Its size and strength depend on how long ago the explosion was.
void ExplosionLight::Show() {
    const float scale = (radius / 2 + 4) * SizeAt(lifeTime);
    Object().SetLocalScale({scale, scale, scale});
    spriteRenderer->color = lightColor.WithAlpha(lightColor.a * (1 - lifeTime / timeToFade));
}
COMPONENT(ExplosionLight)
