#pragma once
#include "engine/objects/component.h"

class SoundEventEmitter;
class SpriteRenderer;

// The clock of the rhythm mode, in which heroes shoot and strike only on the beat. It follows the music, and lets the
// game crawl between two beats and leap on each.
class RhythmBasedTime : public Component {
public:
    int currentBeat = 0;     // the one that is coming or sounding
    float beatProximity = 0; // 1 on the beat, 0 between two
    float baseSpeed = 0.6f, beatExtraSpeed = 1.4f;
    int beatLength = 300;           // milliseconds around a beat that count for it
    Ref<SpriteRenderer> gridSprite; // a checkerboard behind the room, whose squares change places on each beat
    float gridIntensity = 0.5f, gridBaseIntensity = 0.1f; // during a combo, and without one
    FIELDS(baseSpeed, beatExtraSpeed, beatLength, gridSprite, gridIntensity, gridBaseIntensity)

    // Returns the times of all beats of a track. Times and `length` are milliseconds.
    static std::vector<int> SetBPM(int length, int bpm);

    void Start() override;
    void Update() override;

private:
    void SwitchMode(bool isOn);
    void FollowBeat(const SoundEventEmitter& music);
    void GoToBeatAt(int position);
    const std::vector<int>& BeatsOfPage() const;
    int FindBeat(int position, const std::vector<int>& beats, int first) const;
    float ProximityOf(int sinceBeat) const;
    void ShowGrid(int soundedBeats) const;

    std::vector<std::vector<int>> beatsByPage_;
    int lastPosition_ = 0;
    bool wasRhythmBased_ = false;
};
