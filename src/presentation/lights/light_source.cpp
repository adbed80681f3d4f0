#include "presentation/lights/light_source.h"

#include "common/common_tools.h"
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "common/prefab_reference.h"
#include "core/settings/game_options.h"
#include "engine/random.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "presentation/fade_out_if_owner_destroyed_or_disabled.h"

namespace {
constexpr float kStrength = 0.35f; // of its colour's alpha, so that several lights add up before all is white
constexpr int kLightsKept = 4;

bool AreLightsWanted() {
    const size_t element = Index(GameOptions::GraphicQualityElementsNames::DynamicLights);
    return GameOptions::FindInstance()->graphicQualities.at(element) == 1;
}
}

// Makes lights in stock and takes the first one. When the object appears again, `Enabled` does.
void LightSource::Start() {
    initialized = true;
    if (ObjectPool::Get() && PrefabReference::GetInstance())
        Effects::Prepare(PrefabReference::GetInstance()->lightSourcePrefab, kLightsKept);
    CreateLight();
}

void LightSource::Enabled() {
    if (initialized) CreateLight();
}

// Takes a light from the pool, unless it has one, and begins to pulse.
void LightSource::CreateLight() {
    const bool isPoolReady = ObjectPool::Get() && PrefabReference::GetInstance();
    if (OwnsLight() || !isPoolReady) return;
    int numberOfPool = -1; // which the next line finds out
    lightObject = CommonTools::CreateLightSource(Object(), size, additive, numberOfPool);
    lightObject->GetComponent<OnDisableReturnToPoolContainer>()->poolIdx = numberOfPool; // so it finds back
    DressLight(*ObjectPool::Get()->defaultPoolGroup.at(numberOfPool)->prefab);
    needsLight = true; // so it gets another one if it loses this
    BeginToPulse();
}

void LightSource::BeginToPulse() {
    initialScale = lightObject->LocalScale(); // around which it pulses
    time = lightCycleDuration; // as if a pulse had just ended, so that `AdvancePulse` begins the next one
}

// The light still looks as it did when it faded with its last owner. This gives it the look that this one wants.
void LightSource::DressLight(const SceneObject& original) {
    const Ref<SpriteRenderer> picture = lightObject->GetComponent<SpriteRenderer>();
    picture->sprite = sprite ? sprite : original.GetComponent<SpriteRenderer>()->sprite;
    picture->color = color.WithAlpha(kStrength * color.a);
    picture->SetEnabled(AreLightsWanted());
    lightObject->GetComponent<FadeOutIfOwnerDestroyedOrDisabled>()->BelongTo(Object());
}

// Without its owner the light fades by itself, and goes back to the pool.
void LightSource::DetachLightObject() {
    if (OwnsLight()) lightObject->GetComponent<FadeOutIfOwnerDestroyedOrDisabled>()->owner = nullptr;
    lightObject = nullptr;
    needsLight = false; // or `Update` would take another one
}

// A light stays behind in a room that its owner leaves, and may have been given to another since.
bool LightSource::OwnsLight() const {
    return lightObject && lightObject->IsActive() &&
           lightObject->GetComponent<FadeOutIfOwnerDestroyedOrDisabled>()->owner == &Object();
}

// Moves the light with its owner, and lets it pulse. One that has gone back to the pool is replaced.
void LightSource::Update() {
    const bool hasLostLight = needsLight && !OwnsLight();
    if (hasLostLight) CreateLight();
    const float swelling = AdvancePulse();
    if (!lightObject) return;
    // Only the picture is switched: the pool would take an inactive light for a free one.
    lightObject->GetComponent<SpriteRenderer>()->SetEnabled(AreLightsWanted());
    lightObject->SetLocalScale(initialScale * (1 + lightCycleAmplitude * swelling));
    lightObject->SetPosition(Position() + offset);
}

// Goes on with the pulse, and begins another one when it has ended. Returns 0 at its ends and 1 in its middle.
float LightSource::AdvancePulse() {
    time += Time::Delta(); // seconds since this pulse began
    const bool hasEnded = time >= thisLightCycleDuration;
    if (hasEnded) BeginNextPulse();
    return std::max(0.f, 1 - std::abs(2 * time / thisLightCycleDuration - 1));
}

// Each pulse has a length of its own.
void LightSource::BeginNextPulse() {
    time -= thisLightCycleDuration;
    thisLightCycleDuration = Random(1 - lightCycleRandomness, 1.f) * lightCycleDuration;
    if (thisLightCycleDuration <= 0) thisLightCycleDuration = 1;
}
COMPONENT(LightSource)
