#pragma once
#include "engine/objects/component.h"

// A sound that can be played, placed on the object that makes it or on a template. All triggers of one sound share
// their emitters; when all are busy, the oldest is reused.
class SoundTrigger : public Component {
public:
    std::string eventPath;
    float eventVolume = 1;
    int limit = -1;          // emitters that may play this sound at once; below 1 stands for 6
    bool isWIPSound = false; // heard by developers only
    // Settings for plain clips. A sound with an `eventPath` ignores them and takes its own from content.
    std::vector<std::string> effects;
    float pitch = 1, volume = 1;
    bool isLooped = false;
    float fadeIn = 0.5f, fadeOut = 0.5f, chance = 1;
    float delayMin = 0, delayMax = 0, pitchMin = 0, pitchMax = 0;
    FIELDS(eventPath, eventVolume, limit, isWIPSound, effects, pitch, volume, isLooped, fadeIn, fadeOut, chance,
           delayMin, delayMax, pitchMin, pitchMax)

    struct EventEmitterType {
        std::vector<Ref<SceneObject>> list; // an inactive one is free
        int lastObjectUsed = 0;
    };
    static inline std::map<std::string, EventEmitterType, std::less<>> emitterPools; // by path
    static inline int totalEventEmittersCount = 0;

    // Plays the sound at `source`. Returns its emitter, or none when the sound may not play.
    Ref<SceneObject> Play(const Ref<SceneObject>& source = {});
    // The same: a sound stays where it began, also when it is asked to go along with its source.
    Ref<SceneObject> Play(const Ref<SceneObject>& source, bool /*attach*/) { return Play(source); }
    static void PlayUISound(const std::string& eventPath, float volume = 1);
    static void ResetToInitialValues();
    void CopyParametersFrom(const SoundTrigger& otherTrigger);

private:
    bool IsHeard() const;
    float VolumeInGame() const;
};
