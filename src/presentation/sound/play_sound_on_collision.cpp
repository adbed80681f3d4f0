#include "engine/physics/body.h"
#include "engine/time.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kFaint = 1;    // units a second: slower than this it only rolls
constexpr float kPause = 0.1f; // seconds
}

// Plays a sound when its object hits something.
class PlaySoundOnCollision : public Component {
public:
    Ref<SoundTrigger> soundTrigger;
    Ref<SoundTrigger> createdSoundTrigger; // made for this object alone, and goes with it
    bool playOnlyOnce = false, hasPlayed = false;
    float soundCooldown = 0;
    Ref<Body> rigidbody2D;
    FIELDS(soundTrigger, createdSoundTrigger, playOnlyOnce)

    void Update() override { soundCooldown -= Time::UnscaledDelta(); }

    void Collided(const Collision&) override {
        if (soundTrigger->eventPath.empty() || (playOnlyOnce && hasPlayed) || soundCooldown >= 0) return;
        if (!rigidbody2D) rigidbody2D = GetComponent<Body>();
        if (rigidbody2D && rigidbody2D->velocity.Length() <= kFaint) return;
        soundCooldown = kPause;
        soundTrigger->Play(Object());
        hasPlayed = true;
    }

    void Destroyed() override {
        if (createdSoundTrigger) Destroy(createdSoundTrigger->Object());
    }
};
COMPONENT(PlaySoundOnCollision)
