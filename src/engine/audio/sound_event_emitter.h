#pragma once
#include "engine/audio/sound.h"

// The events that can start or stop an emitter. Of the contact events only those that end in 2D occur.
ENUM(SoundEmitterGameEvent, None, ObjectStart, ObjectDestroy, TriggerEnter, TriggerExit, TriggerEnter2D, TriggerExit2D,
     CollisionEnter, CollisionExit, CollisionEnter2D, CollisionExit2D, ObjectEnable, ObjectDisable,
     ObjectDisableOrDestroy)

struct SoundEmitterParameter {
    std::string name;
    float value = 0;
    FIELDS(name, value)
};

// Owns at most one playing instance of one sound: loops, footsteps, music, and whatever is steered while it plays.
class SoundEventEmitter : public Component {
public:
    std::string Event; // the path; nothing plays while it is empty
    SoundEmitterGameEvent PlayEvent = SoundEmitterGameEvent::None;
    SoundEmitterGameEvent StopEvent = SoundEmitterGameEvent::None;
    std::string CollisionTag; // contacts count only with colliders that bear it
    bool AllowFadeout = true;
    bool TriggerOnce = false;
    bool Preload = false;
    std::vector<SoundEmitterParameter> Params; // set at every start
    bool OverrideAttenuation = false;
    float OverrideMinDistance = -1, OverrideMaxDistance = -1; // below 0: as the sound has it
    bool isMusic = false;                                     // music's volume is set by the code that plays it
    float gameSoundVolume = 1;
    FIELDS(Event, PlayEvent, StopEvent, CollisionTag, AllowFadeout, TriggerOnce, Preload, Params, OverrideAttenuation,
           OverrideMinDistance, OverrideMaxDistance, isMusic, gameSoundVolume)

    float timePlaying = 0; // unscaled seconds since the last start

    static inline float userSoundVolume = 0.216f;
    static inline int UpdateCounter = 0; // counts frames: an emitter starts once in each at most
    static inline bool showPlayedSounds = false;
    static inline std::string playedSounds;
    static inline std::vector<Ref<SoundEventEmitter>> playedSoundsList; // disabled while they played

    void Play();
    void KeepPlaying();                 // in each frame: begins again what has ended, but not during a pause
    void Stop(bool reallyStop = false); // during a pause only the first call acts, unless `reallyStop` is set
    bool IsPlaying() const;
    void UpdatePlayedSounds() const; // adds its sound to playedSounds, while that is shown
    void SetParameter(std::string_view name, float value);
    OPERATIONS(Play)
    const SoundEvent* EventDescription();
    void SetEventDescription(const SoundEvent* description);
    SoundInstance* EventInstance() const { return instance.get(); } // nullptr before the first start and after a stop

    void Created() override;
    void Enabled() override;
    void Update() override;
    void Disabled() override;
    void Destroyed() override;
    void TriggerEntered(const Ref<Collider>& other) override;
    void TriggerLeft(const Ref<Collider>& other) override;
    void Collided(const Collision& collision) override;

private:
    void React(SoundEmitterGameEvent event);
    void PrepareInstance();
    bool WasStoppedInThisPause() const;
    void EndSound();
    bool IsHeardWhileObjectIsOn() const;
    bool HasWantedTag(const Ref<Collider>& other) const;

    const SoundEvent* description = nullptr;
    std::shared_ptr<SoundInstance> instance;
    bool hasTriggered = false, hasCalledStop = false;
    int lastFramePlayed = 0;
};
