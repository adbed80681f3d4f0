#pragma once
#include "engine/objects/component.h"

class SoundEventEmitter;

struct ListSoundEmitterWrapper {
    std::vector<Ref<SoundEventEmitter>> list;
    FIELDS(list)
};

// Wind, birds and machines behind everything. Each run hears the next of its world's.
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
