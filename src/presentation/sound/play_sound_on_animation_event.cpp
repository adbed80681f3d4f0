#include "common/parts/forwarders.h"
#include "presentation/sound/sound_trigger.h"

// Plays a sound at a certain moment of an animation.
class PlaySoundOnAnimationEvent : public Component, public IAnimationEventListener {
public:
    std::string nameOfEvent;
    Ref<SoundTrigger> soundTrigger;
    FIELDS(nameOfEvent, soundTrigger)

    void ReceiveEvent(const std::string& eventName) override {
        if (eventName == nameOfEvent) soundTrigger->Play(Object());
    }
};
COMPONENT(PlaySoundOnAnimationEvent)
