#include "engine/audio/sound_event_emitter.h"
#include "engine/time.h"

// Silences a loop of the world in a pause: a beam or a saw must not drone on behind a menu.
class QuietInPause : public Component {
public:
    void Enabled() override { Update(); } // the loops of a page appear while it is loaded, and the game stands still
    void Update() override {
        if (SoundInstance* loop = GetComponent<SoundEventEmitter>()->EventInstance()) loop->paused = Time::Scale() == 0;
    }
};
COMPONENT(QuietInPause)
