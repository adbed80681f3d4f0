#include "engine/render/light2d.h"
#include "engine/time.h"

// Dims the Light2D beside it and then switches the object off: the flash of a blow. Each use begins bright.
class LightFade : public Component {
public:
    float fadeTime = 0.3f; // seconds
    FIELDS(fadeTime)

    void Enabled() override { timeSinceHit = 0; }
    void Update() override {
        if (const Ref<Light2D> light = GetComponent<Light2D>()) {
            light->color.a = fadeTime > 0 ? std::clamp(fadeTime - timeSinceHit, 0.f, 1.f) / fadeTime : 0;
            if (timeSinceHit > fadeTime) Object().SetActive(false);
        }
        timeSinceHit += Time::Delta();
    }

private:
    float timeSinceHit = 0;
};
COMPONENT(LightFade)
