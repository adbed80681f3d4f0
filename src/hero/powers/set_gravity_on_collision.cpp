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
        Body& body = *GetComponent<Body>();
        body.gravityScale = gravityScale;
        const Ref<PrefabReference> registry = PrefabReference::GetInstance();
        const Ref<SceneObject> played = registry ? registry->playerGrenadeBounce->Play(Object()) : nullptr;
        if (const Ref<SoundEventEmitter> sound = played ? played->GetComponent<SoundEventEmitter>() : nullptr)
            sound->SetParameter("Grenade_Bounce_ImpactForce_Mod",
                                std::min(1.f, body.velocity.LengthSquared() / (kLoudest * kLoudest)));
    }
};
COMPONENT(SetGravityOnCollision)
