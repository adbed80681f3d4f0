#include "core/game_master.h"
#include "engine/audio/sound_event_emitter.h"
#include "presentation/sound/music_manager.h"

// Beside the emitter of a tune: keeps it as loud as the player wants music to be.
class TuneVolume : public Component {
public:
    void Enabled() override { Update(); }
    void Update() override {
        constexpr float kOverSounds = 1.4f;
        SoundInstance* tune = GetComponent<SoundEventEmitter>()->EventInstance();
        Ref<MusicManager> music = GameMaster::gm ? GameMaster::gm->musicManager : nullptr;
        if (tune && music)
            tune->volume =
                GameMaster::getExpSoundVolume(music->userMusicVolume) * music->globalMusicVolume * kOverSounds;
    }
};
COMPONENT(TuneVolume)
