#pragma once
#include "engine/objects/component.h"

class SoundEventEmitter;

struct ListSoundEmitterWrapper {
    std::vector<Ref<SoundEventEmitter>> list;
    FIELDS(list)
};

// Plays the background ambience: wind, birds, machines. Each run uses the next ambience of its world.
class AmbientPlayer : public Component {
public:
    std::vector<ListSoundEmitterWrapper> ambientEmitters; // of each world, at least one
    static inline int ambientIndex = 1;
    Ref<SoundEventEmitter> currentlyPlayedEmitter;
    FIELDS(ambientEmitters)

    static void NextAmbient() { ++ambientIndex; }
    void PauseAmbient(bool pauseStatus);

    void Created() override { KeepAcrossScenes(Object()); }
    void Update() override;

private:
    Ref<SoundEventEmitter> Wanted() const;
};
