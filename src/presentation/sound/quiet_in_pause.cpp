#include "engine/audio/sound_event_emitter.h"
#include "engine/time.h"

// Beside the emitter of a loop in the world: a beam or a saw must not drone on behind a menu.
class QuietInPause : public Component {
public:
    void Update() override {
        if (SoundInstance* loop = GetComponent<SoundEventEmitter>()->EventInstance()) loop->paused = Time::Scale() == 0;
    }
};
COMPONENT(QuietInPause)
