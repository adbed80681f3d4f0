#include "engine/audio/sound_event_emitter.h"

#include "engine/engine.h"
#include "engine/physics/collider.h"
#include "engine/time.h"

COMPONENT(SoundEventEmitter)

// Starts the sound from its beginning: once in each frame at most, and with `TriggerOnce` only once at all.
void SoundEventEmitter::Play() {
    const bool areFramesCounted = UpdateCounter > 0; // the game does that, once it has started
    const bool wasStartedInThisFrame = areFramesCounted && lastFramePlayed == UpdateCounter;
    if (wasStartedInThisFrame) return;
    lastFramePlayed = UpdateCounter;
    const bool isUsedUp = TriggerOnce && hasTriggered;
    if (isUsedUp || Event.empty()) return;

    PrepareInstance();
    instance->Start();
    hasTriggered = true;
    timePlaying = 0;
}

// Only a loop starts again in the same instance. Any other sound gets a new one, so that the last shot rings out.
void SoundEventEmitter::PrepareInstance() {
    const SoundEvent& event = *EventDescription();
    const bool canStartAgain = instance && event.loop && &instance->Event() == &event;
    if (!canStartAgain) instance = Sound::Make(event);
    instance->follows = Object();
    for (const SoundEmitterParameter& parameter : Params) instance->SetParameter(parameter.name, parameter.value);
    if (OverrideAttenuation && OverrideMinDistance >= 0) instance->distances.x = OverrideMinDistance;
    if (OverrideAttenuation && OverrideMaxDistance >= 0) instance->distances.y = OverrideMaxDistance;
    if (!isMusic) instance->volume = userSoundVolume * gameSoundVolume;
}

void SoundEventEmitter::KeepPlaying() {
    if (!IsPlaying() && !Time::IsPaused()) Play();
}

// Ends the sound. In a pause `Update` calls this whenever the sound plays, but only the first call counts: what
// somebody starts after that goes on, unless `reallyStop` is set.
void SoundEventEmitter::Stop(bool reallyStop) {
    if (reallyStop || !WasStoppedInThisPause()) EndSound();
}

bool SoundEventEmitter::WasStoppedInThisPause() const {
    return Time::IsPaused() && hasCalledStop;
}

void SoundEventEmitter::EndSound() {
    hasCalledStop = true; // until Update finds that time runs
    if (instance) instance->Stop(AllowFadeout);
    instance = nullptr;
}

bool SoundEventEmitter::IsPlaying() const {
    return instance && instance->IsPlaying();
}

void SoundEventEmitter::SetParameter(std::string_view name, float value) {
    if (instance) instance->SetParameter(name, value);
}

const SoundEvent* SoundEventEmitter::EventDescription() {
    if (!Event.empty() && (!description || description->name != Event)) description = SoundEvent::Find(Event);
    return description;
}

void SoundEventEmitter::SetEventDescription(const SoundEvent* newDescription) {
    description = newDescription;
    Event = description ? description->name : "";
}

void SoundEventEmitter::Created() {
    if (Preload && !Event.empty()) Sound::Preload(*EventDescription());
    React(SoundEmitterGameEvent::ObjectStart);
}

void SoundEventEmitter::Enabled() {
    React(SoundEmitterGameEvent::ObjectEnable);
}

void SoundEventEmitter::UpdatePlayedSounds() const {
    if (showPlayedSounds && (IsPlaying() || timePlaying < 1)) playedSounds += Event + "\n";
}

void SoundEventEmitter::Update() {
    timePlaying += Time::UnscaledDelta();
    UpdatePlayedSounds();
    if (!Time::IsPaused()) hasCalledStop = false; // the next pause may stop the sound again
    if (IsHeardWhileObjectIsOn()) {
        KeepPlaying(); // does nothing during a pause
        if (Time::IsPaused() && IsPlaying()) Stop();
    }
    if (!isMusic && instance) instance->volume = userSoundVolume * gameSoundVolume;
}

// Such a sound begins again whenever it has ended, but not during a pause.
bool SoundEventEmitter::IsHeardWhileObjectIsOn() const {
    return PlayEvent == SoundEmitterGameEvent::ObjectEnable &&
           StopEvent == SoundEmitterGameEvent::ObjectDisableOrDestroy;
}

void SoundEventEmitter::Disabled() {
    React(SoundEmitterGameEvent::ObjectDisable);
    if (showPlayedSounds && IsPlaying()) playedSoundsList.push_back(*this);
}

void SoundEventEmitter::Destroyed() {
    if (!Engine::IsQuitting()) React(SoundEmitterGameEvent::ObjectDestroy);
}

void SoundEventEmitter::TriggerEntered(const Ref<Collider>& other) {
    if (HasWantedTag(other)) React(SoundEmitterGameEvent::TriggerEnter2D);
}
void SoundEventEmitter::TriggerLeft(const Ref<Collider>& other) {
    if (HasWantedTag(other)) React(SoundEmitterGameEvent::TriggerExit2D);
}
void SoundEventEmitter::Collided(const Collision&) {
    React(SoundEmitterGameEvent::CollisionEnter2D);
}

bool SoundEventEmitter::HasWantedTag(const Ref<Collider>& other) const {
    return CollisionTag.empty() || other->Object().tag == CollisionTag;
}

// Starts or stops the sound if this is what content has set for that, in `PlayEvent` and `StopEvent`.
void SoundEventEmitter::React(SoundEmitterGameEvent event) {
    using enum SoundEmitterGameEvent;
    if (event == None) return;
    if (event == PlayEvent) Play();
    const bool isObjectGone = event == ObjectDisable || event == ObjectDestroy;
    const bool endsSound = event == StopEvent || (isObjectGone && StopEvent == ObjectDisableOrDestroy);
    if (endsSound) EndSound();
}
