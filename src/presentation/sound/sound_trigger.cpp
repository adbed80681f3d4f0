#include "presentation/sound/sound_trigger.h"

#include "common/object_pool.h"
#include "common/parts/lifetimes.h"
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/start/build_version.h"
#include "devtools/developer_tools.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/objects/event.h"

COMPONENT(SoundTrigger)

namespace {
constexpr int kUsualLimit = 6;
constexpr std::string_view kDrownsOthers = "TriggerBoss_WarMech_ShotSmall_Impact";
constexpr std::string_view kSoldiersPain = "TriggerHumanoidPain"; // they scream a lot
constexpr float kPainVolume = 0.1f;

// Makes an object that can play a sound. When the sound has ended, it switches itself off, which means that it is free.
Ref<SceneObject> MakeEmitter() {
    Ref<ObjectPool> pool = ObjectPool::Get();
    Ref<SceneObject> emitter = SceneObject::Make("SoundEmitter", pool ? pool->soundEmitters : nullptr);
    if (!pool) KeepAcrossScenes(emitter);
    Ref<SoundEventEmitter> sound = emitter->AddComponent<SoundEventEmitter>();
    emitter->AddComponent<DestroyAfterEventSoundPlayed>()->eventEmitter = sound;
    return emitter;
}

// Returns the number of a free emitter, or of a new one. Where no more are allowed, the busy ones begin anew in turn.
int ChooseEmitter(SoundTrigger::EventEmitterType& pool, int limit) {
    const int count = int(pool.list.size());
    for (int i = 0; i < count; ++i)
        if (!pool.list[size_t(i)]->IsActiveSelf()) return i;
    const bool mustShare = count >= limit;
    if (mustShare) return (pool.lastObjectUsed + 1) % count;
    pool.list.push_back(MakeEmitter());
    ++SoundTrigger::totalEventEmittersCount;
    return count;
}

Ref<SceneObject> TakeEmitter(SoundTrigger::EventEmitterType& pool, int limit) {
    std::erase(pool.list, nullptr); // some may have been destroyed
    pool.lastObjectUsed = ChooseEmitter(pool, limit);
    const Ref<SceneObject> emitter = pool.list[size_t(pool.lastObjectUsed)];
    emitter->SetActive(true);
    return emitter;
}

SoundTrigger& SharedTrigger() {
    static Ref<SoundTrigger> shared;
    if (!shared) {
        shared = SceneObject::Make("SoundTriggerUI")->AddComponent<SoundTrigger>();
        KeepAcrossScenes(shared->Object());
    }
    return *shared;
}

// A build for mixing sounds leaves their volume alone.
bool IsMixingBuild() {
    const Ref<GameData> profile = GameData::FindInstance();
    return profile && profile->BuildVersion()->isAudioWIPBuild;
}
}

// Plays the sound where its source is now. Returns the object that plays it, or null if nobody is to hear it.
Ref<SceneObject> SoundTrigger::Play(const Ref<SceneObject>& source) {
    if (!IsHeard()) return {};
    const bool isLimitGiven = limit >= 1;
    Ref<SceneObject> emitter = TakeEmitter(emitterPools[eventPath], isLimitGiven ? limit : kUsualLimit);
    emitter->name = Name();
    if (source) emitter->SetPosition(source->Position()); // else it sounds from where the emitter was last

    Ref<SoundEventEmitter> sound = emitter->GetComponent<SoundEventEmitter>();
    sound->Event = eventPath;
    if (!IsMixingBuild()) sound->gameSoundVolume = VolumeInGame();
    Guard(sound.Get(), "a sound", [&] { sound->Play(); }); // if it fails, whoever asked for it still goes on
    return emitter;
}

float SoundTrigger::VolumeInGame() const {
    const bool screamsTooOften = Name() == kSoldiersPain;
    return screamsTooOften ? kPainVolume : eventVolume;
}

// One sound is never heard, because it would drown all others. Unfinished ones are heard by developers only.
bool SoundTrigger::IsHeard() const {
    const bool hasSound = GameMaster::useAudioMiddleware && !eventPath.empty();
    const bool wouldDrownOthers = Name() == kDrownsOthers;
    const bool areUnfinishedHeard = DeveloperTools::disableNonEventSounds; // which lets them be heard, despite its name
    return hasSound && !wouldDrownOthers && (!isWIPSound || areUnfinishedHeard);
}

// Plays a sound that has no trigger of its own in the content.
void SoundTrigger::PlayUISound(const std::string& eventPath, float volume) {
    SoundTrigger& trigger = SharedTrigger();
    trigger.eventPath = eventPath;
    trigger.eventVolume = volume;
    trigger.Play();
}

// Destroys all emitters, also those that still play. Those that are needed are made anew.
void SoundTrigger::ResetToInitialValues() {
    for (auto& [path, pool] : emitterPools)
        for (const Ref<SceneObject>& emitter : pool.list)
            if (emitter) Destroy(emitter);
    emitterPools.clear();
}

// Takes over how the other trigger sounds, but not which sound it is.
void SoundTrigger::CopyParametersFrom(const SoundTrigger& other) {
    pitch = other.pitch;
    volume = other.volume;
    isLooped = other.isLooped;
    fadeIn = other.fadeIn;
    fadeOut = other.fadeOut;
    limit = other.limit;
    chance = other.chance;
    delayMin = other.delayMin;
    delayMax = other.delayMax;
    pitchMin = other.pitchMin;
    pitchMax = other.pitchMax;
    eventVolume = other.eventVolume;
}
