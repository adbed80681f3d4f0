#include "common/prefab_reference.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kLoudest = 25; // units a second
}

// Lets a thrown thing fly flat to where it was aimed, and makes it heavy from its first bounce on.
class SetGravityOnCollision : public Component {
public:
    float gravityScale = 7;
    FIELDS(gravityScale)

    void Collided(const Collision&) override {
        GetComponent<Body>()->gravityScale = gravityScale;
        PlayBounce();
    }

private:
    // The harder it bounces, the louder it is.
    void PlayBounce() const {
        const Ref<PrefabReference> registry = PrefabReference::GetInstance();
        const Ref<SceneObject> played = registry ? registry->playerGrenadeBounce->Play(Object()) : nullptr;
        const Ref<SoundEventEmitter> sound = played ? played->GetComponent<SoundEventEmitter>() : nullptr;
        if (!sound) return;
        const float force = GetComponent<Body>()->velocity.LengthSquared() / (kLoudest * kLoudest);
        sound->SetParameter("Grenade_Bounce_ImpactForce_Mod", std::min(1.f, force));
    }
};
COMPONENT(SetGravityOnCollision)
