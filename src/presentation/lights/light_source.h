#pragma once
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

// Gives its object a pulsing light. The light is a picture from the pool that follows it, and fades when it is gone.
class LightSource : public Component {
public:
    float size = 15;      // units across
    Asset<Sprite> sprite; // empty means the default round light
    Vec3 offset;
    Color color;
    float lightCycleDuration = 2;     // seconds of the longest pulse
    float lightCycleRandomness = 0;   // by this part a pulse may be shorter
    float lightCycleAmplitude = 0.1f; // by this part it swells
    bool additive = false;            // it glows in the picture itself, instead of lighting what is there
    FIELDS(size, sprite, offset, color, lightCycleDuration, lightCycleRandomness, lightCycleAmplitude, additive)

    Ref<SceneObject> lightObject;

    void CreateLight(); // does nothing when the light exists
    void DetachLightObject();

    void Start() override;
    void Enabled() override;
    void Update() override;
    void Disabled() override { DetachLightObject(); }

private:
    bool OwnsLight() const;
    void DressLight(const SceneObject& original);
    void BeginToPulse();
    float AdvancePulse();
    void BeginNextPulse();

    Vec3 initialScale;
    float time = 0, thisLightCycleDuration = 0;
    bool initialized = false, needsLight = false;
};
