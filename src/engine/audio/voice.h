#pragma once
#include "engine/audio/sound.h"
#include "engine/audio/sound_stream.h"

#include <memory_resource>
#include <optional>

// A sound event with what has been read of it. Only for this folder.
struct LoadedEvent : SoundEvent {
    // The Ogg bytes of a streamed sound. They are kept, so that a change of music is quick.
    struct Track {
        std::optional<std::string> ogg;
        bool wasAskedFor = false;
    };
    std::vector<ALuint> buffers;      // of the variants; 0 until first played
    std::vector<std::string> samples; // for these buffers, if they were read ahead
    std::vector<Track> tracks;        // the same of a streamed event
    int lastVariant = -1;

    static LoadedEvent Read(std::string_view path); // only its description; from any thread
    void ReadSamples();                             // from any thread, before others know this event
    ALuint Load(int variant);
    bool FetchTrack(int variant); // returns whether the track is there yet
};

// Starts, stops and moves are only noted here; Advance carries them out at the end of the frame, when parameters, place
// and position are set as well. A lost device loses nothing but the source, which the next Advance makes again.
class Voice final : public SoundInstance, public std::enable_shared_from_this<Voice> {
public:
    static constexpr float kHeadroom = 4; // OpenAL caps a source at 1, and music may swell above its usual volume
    static inline std::pmr::unsynchronized_pool_resource memory; // a voice comes and goes with every shot and hit
    static inline std::vector<std::shared_ptr<Voice>> playing;
    static inline float positionJump = 0; // seconds by which a real device's positions advance at once

    explicit Voice(LoadedEvent& event) : event_(event), values_(event.parameters.size(), &memory) {
        distances = event.distances;
    }
    ~Voice() override { GiveBackSource(); }

    void Start() override;
    void Stop(bool fade) override;
    bool IsPlaying() const override { return isStarted_ && fadeLeft_ != 0; }
    void SetParameter(std::string_view name, float value) override;
    int Position() const override { return Round(position_ * 1000); }
    void SetPosition(int milliseconds) override;
    void JoinIn(const SoundInstance& other) override;
    const SoundEvent& Event() const override { return event_; }

    bool HasEnded() const { return !isStarted_; }
    void GiveBackSource(); // the voice stays, and gets a new one if it plays on
    void Advance(float seconds);
    void Refill();
    void ReadPosition(float seconds);

private:
    static constexpr int kNotChosen = -1;
    static constexpr float kNotStopping = -1;
    bool IsStopping() const { return fadeLeft_ >= 0; }
    bool IsToEnd() const { return fadeLeft_ == 0 || (IsStopping() && paused); }
    bool IsForgotten() const { return weak_from_this().use_count() == 1; } // nobody is left to stop it
    void ChooseVariant();
    bool OpenSource();
    bool MakeSource();
    bool OpenStream();
    void FillSourceFromStream();
    bool OpenSamples();
    void GiveBackMisplacedSource();
    void PlayForFrame(float seconds);
    float OwnLoudness() const;
    float PitchNow() const;
    void SetLoudnessPitchAndSide();
    ALint SourceState() const;
    // A frame is one sample for each ear. These count from the beginning of the track.
    int64_t FrameHeard() const;
    int64_t FrameToStartFrom() const;
    std::shared_ptr<Voice> HeardLeader() const;
    double PositionHeard(float seconds) const;
    float Length() const { return event_.lengths.at(size_t(variant_)); }
    void End() {
        GiveBackSource();
        stream_ = nullptr;
        isStarted_ = false;
        position_ = 0;
    }

    LoadedEvent& event_;
    std::pmr::vector<float> values_; // of the event's parameters
    bool isStarted_ = false;
    bool hasJumped_ = false; // the game has set another position
    bool wasMute_ = false;   // in the last frame
    int variant_ = kNotChosen;
    float fadeLeft_ = kNotStopping; // seconds until it is silent
    float ownPitch_ = 1, heardPitch_ = 1;
    double position_ = 0;         // seconds
    std::weak_ptr<Voice> joined_; // while that voice plays, its place counts, not `position_`
    ALuint source_ = 0;
    std::unique_ptr<SoundStream> stream_;
};
