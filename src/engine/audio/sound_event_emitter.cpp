#include "engine/audio/sound_event_emitter.h"

#include "engine/engine.h"
#include "engine/physics/collider.h"
#include "engine/time.h"

COMPONENT(SoundEventEmitter)

void SoundEventEmitter::Play() {
    if (UpdateCounter >= 1 && lastFramePlayed == UpdateCounter) return;
    lastFramePlayed = UpdateCounter;
    if ((TriggerOnce && hasTriggered) || Event.empty()) return;
    const SoundEvent& event = *EventDescription();
    if (!event.loop || (instance && &instance->Event() != &event)) instance = nullptr; // the last shot rings out
    if (!instance) instance = Sound::Make(event);
    instance->follows = Object();
    for (const SoundEmitterParameter& parameter : Params) instance->SetParameter(parameter.name, parameter.value);
    if (OverrideAttenuation && OverrideMinDistance >= 0) instance->distances.x = OverrideMinDistance;
    if (OverrideAttenuation && OverrideMaxDistance >= 0) instance->distances.y = OverrideMaxDistance;
    if (!isMusic) instance->volume = userSoundVolume * gameSoundVolume;
    instance->Start();
    hasTriggered = true;
    timePlaying = 0;
}

void SoundEventEmitter::KeepPlaying() {
    if (!IsPlaying() && !Time::IsPaused()) Play();
}

void SoundEventEmitter::Stop(bool reallyStop) {
    if (hasCalledStop && Time::IsPaused() && !reallyStop) return;
    hasCalledStop = true;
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
    bool timeRuns = !Time::IsPaused();
    if (timeRuns) hasCalledStop = false;
    if (PlayEvent == SoundEmitterGameEvent::ObjectEnable &&
        StopEvent == SoundEmitterGameEvent::ObjectDisableOrDestroy) {
        KeepPlaying();
        if (IsPlaying() && !timeRuns) Stop();
    }
    if (!isMusic && instance) instance->volume = userSoundVolume * gameSoundVolume;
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

void SoundEventEmitter::React(SoundEmitterGameEvent event) {
    using enum SoundEmitterGameEvent;
    if (event == None) return;
    if (event == PlayEvent) Play();
    if (event == StopEvent ||
        (StopEvent == ObjectDisableOrDestroy && (event == ObjectDisable || event == ObjectDestroy))) {
        hasCalledStop = false;
        Stop();
    }
}
