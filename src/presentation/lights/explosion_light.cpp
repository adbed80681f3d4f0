#include "presentation/lights/explosion_light.h"

#include "engine/render/sprite_renderer.h"
#include "engine/time.h"

namespace {
constexpr float kGrowTime = 0.2f;  // seconds
constexpr float kFirstSize = 0.3f; // of its largest

// Returns the part of its largest size that the light has so long after the explosion.
float PartOfSizeAt(float seconds) {
    return seconds < kGrowTime ? Lerp(kFirstSize, 1, seconds / kGrowTime) : 1 - (seconds - kGrowTime);
}
}

void ExplosionLight::Created() {
    defaultLightColor = spriteRenderer->color;
}

void ExplosionLight::Explode() {
    lifeTime = 0;
    SetSizeAndColor();
}

void ExplosionLight::Update() {
    SetSizeAndColor();
    lifeTime += Time::Delta();
    if (lifeTime > timeToFade) Object().SetActive(false);
}

// Its size and strength depend on how long ago the explosion was.
void ExplosionLight::SetSizeAndColor() {
    const float largestScale = radius / 2 + 4;
    const float scale = largestScale * PartOfSizeAt(lifeTime);
    Object().SetLocalScale({scale, scale, scale});
    spriteRenderer->color = lightColor.WithAlpha(lightColor.a * (1 - lifeTime / timeToFade));
}
COMPONENT(ExplosionLight)
