#include "engine/audio/sound.h"

#include "engine/audio/ogg.h"
#include "engine/data/bundle.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/time.h"
#include "engine/workers.h"

#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <fcntl.h>
#include <unistd.h>

#include <deque>
#include <map>
#include <memory_resource>
#include <nlohmann/json.hpp>

namespace {
constexpr float kHeadroom = 4;             // OpenAL caps a source at 1, and music may swell above its usual volume
constexpr float kMixGain = 3.6f;           // the usual setting takes 13 dB off; this brings a fight back to -20 dBFS
constexpr float kPanWidth = 60;            // a sound this far to the side comes from 45 degrees
constexpr int kChunk = 2048, kChunks = 16; // frames in a streamed buffer; buffers that bridge a hitch of 0.7 s
constexpr int kFirstChunks = 8;            // decoded at the start: enough for the longest frame
constexpr double kRetryAfter = 5;          // seconds until a lost device is looked for again

// The Ogg bytes of a streamed sound. They are kept, so that a change of music is quick.
struct Track {
    std::optional<std::string> ogg;
    bool wasAskedFor = false;
};

struct LoadedEvent : SoundEvent {
    std::vector<ALuint> buffers; // of the variants; 0 until first played
    std::vector<Track> tracks;   // the same of a streamed event
    int lastVariant = -1;
};
std::map<std::string, LoadedEvent, std::less<>> events;

ALCdevice* device = nullptr;
ALCcontext* context = nullptr;
LPALCRENDERSAMPLESSOFT render = nullptr; // set while there is no real device
bool deviceWanted = false, deviceLost = false;
double lastTry = 0;
float positionJump = 0; // seconds by which a real device's positions advance at once
double framesOwed = 0;  // sound that the frames so far were too short for
std::vector<float> lastFrame;

std::vector<Ref<SoundListener>> listeners;
std::pmr::unsynchronized_pool_resource voiceMemory; // a voice comes and goes with every shot and hit

std::string ReadVariant(const SoundEvent& event, int variant) {
    return Bundles::Read(SoundEvent::kKind, Join(event.name, "#", variant)).value_or("");
}

// Reading a tune takes longer than a frame, so a worker does it. Returns whether the track is there yet.
bool FetchTrack(LoadedEvent& event, int variant) {
    Track& track = event.tracks.at(size_t(variant));
    if (!std::exchange(track.wasAskedFor, true)) {
        const auto ogg = std::make_shared<std::string>();
        Workers::Run([ogg, &event, variant] { *ogg = ReadVariant(event, variant); },
                     [ogg, &track] { track.ogg = std::move(*ogg); });
    }
    return track.ogg.has_value();
}

ALenum Format(int channels) {
    return channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16;
}

// Effects lie in the bundle as plain samples: the first explosion of a fight must not cost a frame for decoding.
ALuint Loaded(LoadedEvent& event, int variant) {
    ALuint& buffer = event.buffers.at(size_t(variant));
    if (buffer) return buffer;
    std::string samples = ReadVariant(event, variant);
    if (samples.empty()) return 0;
    alGenBuffers(1, &buffer);
    alBufferData(buffer, AL_FORMAT_MONO16, samples.data(), ALsizei(samples.size()), Sound::kRate);
    return buffer;
}

// Keeps a queue of decoded buffers ahead of the place that is heard.
class Stream {
public:
    Stream(std::string_view ogg, bool loop) : ogg_(ogg), loop_(loop) {}

    bool IsGood() const { return ogg_.length > 0; }
    bool IsDone() const { return ended_ && starts_.empty(); }

    void Open(ALuint source, int64_t frame) {
        source_ = source;
        ogg_.Seek(frame);
        next_ = frame;
        ended_ = false;
        alGenBuffers(kChunks, buffers_);
        free_.assign(buffers_, buffers_ + kChunks);
        for (int i = 0; i < kFirstChunks; ++i) Queue();
    }
    void Close() {
        if (!source_) return;
        alSourcei(source_, AL_BUFFER, 0);
        alDeleteBuffers(kChunks, buffers_);
        starts_.clear();
        source_ = 0;
    }
    void Refill() {
        ALint heard = 0;
        for (alGetSourcei(source_, AL_BUFFERS_PROCESSED, &heard); heard > 0; --heard) {
            ALuint buffer = 0;
            alSourceUnqueueBuffers(source_, 1, &buffer);
            free_.push_back(buffer);
            starts_.pop_front();
        }
        for (int i = 0; i < 2 && !free_.empty(); ++i) Queue();
    }
    // OpenAL counts from the first buffer that is still queued.
    int64_t FrameAt(int offset) const { return (starts_.empty() ? next_ : starts_.front() + offset) % ogg_.length; }

private:
    void Queue() {
        int16_t samples[kChunk * 2];
        int frames = 0;
        int64_t start = next_;
        while (frames < kChunk && !ended_) {
            int read = ogg_.Read(samples + frames * ogg_.channels, kChunk - frames);
            frames += read;
            next_ += read;
            if (frames == kChunk) break;
            ended_ = !loop_ || (read == 0 && next_ == 0); // the latter: nothing in it can be read
            ogg_.Seek(0);
            next_ = 0;
        }
        if (!frames) return;
        alBufferData(free_.back(), Format(ogg_.channels), samples, frames * ogg_.channels * 2, Sound::kRate);
        alSourceQueueBuffers(source_, 1, &free_.back());
        free_.pop_back();
        starts_.push_back(start);
    }

    OggReader ogg_;
    bool loop_, ended_ = false;
    int64_t next_ = 0;
    ALuint source_ = 0, buffers_[kChunks];
    std::vector<ALuint> free_;
    std::deque<int64_t> starts_; // where in the track each queued buffer begins
};

// Starts, stops and moves are only noted here; Advance carries them out at the end of the frame, when parameters, place
// and position are set as well. A lost device loses nothing but the source, which the next Advance makes again.
class Voice final : public SoundInstance, public std::enable_shared_from_this<Voice> {
public:
    explicit Voice(LoadedEvent& event) : event_(event), values_(event.parameters.size(), &voiceMemory) {
        distances = event.distances;
    }
    ~Voice() override { Silence(); }

    void Start() override;
    void Stop(bool fade) override;
    bool IsPlaying() const override { return playing_ && fadeLeft_ != 0; }
    void SetParameter(std::string_view name, float value) override;
    int Position() const override { return Round(position_ * 1000); }
    void SetPosition(int milliseconds) override;
    const SoundEvent& Event() const override { return event_; }

    bool HasEnded() const { return !playing_; }
    void Silence(); // gives its source back
    void Advance(float seconds);
    void Refill();
    void ReadPosition(float seconds);

private:
    void ChooseVariant();
    bool OpenSource();
    void Shape(float seconds);
    float Length() const { return event_.lengths.at(size_t(variant_)); }
    void End() {
        Silence();
        stream_ = nullptr;
        playing_ = false;
        position_ = 0;
    }

    LoadedEvent& event_;
    std::pmr::vector<float> values_; // of the event's parameters
    bool playing_ = false, moved_ = false, isMute_ = false;
    int variant_ = -1;
    float fadeLeft_ = -1; // seconds; below 0 nobody asked it to stop
    float ownPitch_ = 1, heardPitch_ = 1;
    double position_ = 0; // seconds
    ALuint source_ = 0;
    std::unique_ptr<Stream> stream_;
};
std::vector<std::shared_ptr<Voice>> voices; // those that play

void Voice::Start() {
    if (event_.lengths.empty()) return;
    if (!playing_) voices.push_back(shared_from_this());
    playing_ = moved_ = true;
    isMute_ = false;
    variant_ = -1;
    fadeLeft_ = -1;
    position_ = 0;
}

void Voice::Stop(bool fade) {
    if (IsPlaying() && fadeLeft_ < 0) fadeLeft_ = event_.fade;
    if (!fade) fadeLeft_ = 0;
}

void Voice::SetParameter(std::string_view name, float value) {
    for (size_t i = 0; i < values_.size(); ++i)
        if (event_.parameters[i].name == name) values_[i] = value;
}

void Voice::SetPosition(int milliseconds) {
    if (!playing_) return;
    position_ = std::max(milliseconds, 0) / 1000.0;
    moved_ = true;
}

void Voice::Silence() {
    if (!source_) return;
    alSourceStop(source_);
    if (stream_) stream_->Close();
    alDeleteSources(1, &source_);
    source_ = 0;
}

// How far a parameter is through its range, 0 to 1.
float Share(const SoundParameter& parameter, float value) {
    float width = parameter.range.y - parameter.range.x;
    return width == 0 ? 0 : std::clamp((value - parameter.range.x) / width, 0.f, 1.f);
}

// Any of them but the last one that was heard, so that steps and shots don't drum.
void Voice::ChooseVariant() {
    int first = 0, count = int(event_.lengths.size());
    for (size_t i = 0; i < values_.size(); ++i) {
        const SoundParameter& parameter = event_.parameters[i];
        if (parameter.groups < 2) continue;
        count = std::max(1, count / parameter.groups);
        first = count * std::min(int(Share(parameter, values_[i]) * float(parameter.groups)), parameter.groups - 1);
    }
    bool lastIsAmongThem = event_.lastVariant >= first && event_.lastVariant < first + count;
    if (count > 1 && lastIsAmongThem) {
        variant_ = Random(first, first + count - 1);
        if (variant_ >= event_.lastVariant) ++variant_;
    } else {
        variant_ = Random(first, first + count);
    }
    event_.lastVariant = variant_;
    stream_ = nullptr;
    ownPitch_ = Random(event_.pitch.x, event_.pitch.y);
}

bool Voice::OpenSource() {
    if (position_ >= Length()) {
        if (!event_.loop) return false;
        position_ = std::fmod(position_, double(Length()));
    }
    auto frame = std::llround(position_ * Sound::kRate);
    alGetError();
    alGenSources(1, &source_);
    if (alGetError() != AL_NO_ERROR) { // hundreds play already: nobody will miss this one
        source_ = 0;
        return false;
    }
    alSourcei(source_, AL_SOURCE_RELATIVE, AL_TRUE);
    if (event_.streamed) {
        if (!stream_) stream_ = std::make_unique<Stream>(*event_.tracks[size_t(variant_)].ogg, event_.loop);
        if (stream_->IsGood())
            stream_->Open(source_, frame);
        else
            event_.tracks[size_t(variant_)] = {}; // its bundle may have been closed: the next start asks again
        return stream_->IsGood();
    }
    ALuint buffer = Loaded(event_, variant_);
    alSourcei(source_, AL_BUFFER, ALint(buffer));
    alSourcei(source_, AL_LOOPING, event_.loop);
    alSourcei(source_, AL_SAMPLE_OFFSET, ALint(frame));
    return buffer != 0;
}

// Sets how loud, how high and from which side it is heard.
void Voice::Shape(float seconds) {
    float gain = volume * event_.volume, side = 0;
    heardPitch_ = pitch * ownPitch_;
    for (size_t i = 0; i < values_.size(); ++i) {
        const SoundParameter& parameter = event_.parameters[i];
        float share = Share(parameter, values_[i]);
        gain *= Lerp(parameter.volume.x, parameter.volume.y, share);
        heardPitch_ *= Lerp(parameter.pitch.x, parameter.pitch.y, share);
    }
    if (fadeLeft_ >= 0) {
        fadeLeft_ = std::max(0.f, fadeLeft_ - seconds);
        gain *= event_.fade > 0 ? fadeLeft_ / event_.fade : 0;
    }
    if (follows) place = follows->Position();
    if (event_.placed && !listeners.empty()) {
        Vec2 way(1e9f, 0);
        for (const Ref<SoundListener>& listener : listeners) {
            Vec2 other = Vec2(place) - Vec2(listener->Position());
            if (other.LengthSquared() < way.LengthSquared()) way = other;
        }
        float near = distances.x, far = std::max(distances.y, near + 0.01f);
        float closeness = std::clamp((far - way.Length()) / (far - near), 0.f, 1.f);
        gain *= closeness * closeness;
        side = way.x / kPanWidth;
    }
    alSourcef(source_, AL_GAIN, std::clamp(gain / kHeadroom, 0.f, 1.f));
    alSourcef(source_, AL_PITCH, std::clamp(heardPitch_, 0.05f, 20.f));
    alSource3f(source_, AL_POSITION, side, 0, -1);
}

void Voice::Advance(float seconds) {
    if (isMute_) return End(); // a frame after the last fade step, so that nothing clicks
    if (event_.loop && weak_from_this().use_count() == 1 && fadeLeft_ < 0) Stop(true); // nobody is left to stop it
    if (std::exchange(moved_, false)) Silence();
    if (variant_ < 0) ChooseVariant();
    if (event_.streamed && !FetchTrack(event_, variant_)) {
        if (fadeLeft_ >= 0) return End();
        if (!paused) position_ += seconds * pitch * ownPitch_; // it joins in where it would be by then
        return;
    }
    if (!source_ && !OpenSource()) return End();
    Shape(seconds);
    isMute_ = fadeLeft_ == 0;
    ALint state = AL_INITIAL;
    alGetSourcei(source_, AL_SOURCE_STATE, &state);
    if (paused && state == AL_PLAYING) alSourcePause(source_);
    if (!paused && (state == AL_INITIAL || state == AL_PAUSED)) alSourcePlay(source_);
}

void Voice::Refill() {
    if (!stream_) return;
    stream_->Refill();
    ALint state = AL_PLAYING;
    alGetSourcei(source_, AL_SOURCE_STATE, &state);
    if (state == AL_STOPPED && !stream_->IsDone()) alSourcePlay(source_); // a long hitch had emptied the queue
}

void Voice::ReadPosition(float seconds) {
    if (!source_) return;
    ALint state = AL_PLAYING, offset = 0;
    alGetSourcei(source_, AL_SOURCE_STATE, &state);
    if (state == AL_STOPPED && (!stream_ || stream_->IsDone())) return End();
    alGetSourcei(source_, AL_SAMPLE_OFFSET, &offset);
    double reading = double(stream_ ? stream_->FrameAt(offset) : offset) / Sound::kRate;
    // A device moves on in jumps, so between them our own clock counts.
    double ahead = position_ + (paused ? 0 : seconds * heardPitch_) - reading;
    if (event_.loop && std::abs(ahead) > Length() / 2) ahead += ahead < 0 ? Length() : -Length();
    position_ = reading + std::clamp(ahead, 0.0, double(positionJump));
}

// Throws away what is written to the terminal's error stream while it exists.
class MutedErrorStream {
public:
    MutedErrorStream() {
        const int nowhere = open("/dev/null", O_WRONLY);
        if (saved_ >= 0) dup2(nowhere, STDERR_FILENO);
        close(nowhere);
    }
    MutedErrorStream(const MutedErrorStream&) = delete;
    ~MutedErrorStream() {
        dup2(saved_, STDERR_FILENO);
        close(saved_);
    }

private:
    const int saved_ = dup(STDERR_FILENO);
};

// Without a sound card each of the system's sound libraries complains at length; one line of ours says it all.
ALCdevice* OpenSoundCard() {
    ALCdevice* card = nullptr;
    {
        const MutedErrorStream muted;
        card = alcOpenDevice(nullptr);
    }
    if (!card && FirstTime("no sound card")) Log("There is no sound device: the game plays without sound.");
    return card;
}

void OpenDevice() {
    // The limiter: a blast in a crowd starts dozens of sounds at once, which would crackle at a high volume.
    std::vector<ALCint> settings{ALC_FREQUENCY,           Sound::kRate, ALC_HRTF_SOFT, ALC_FALSE,
                                 ALC_OUTPUT_LIMITER_SOFT, ALC_TRUE};
    device = deviceWanted ? OpenSoundCard() : nullptr;
    render = nullptr;
    if (!device) {
        auto open = LPALCLOOPBACKOPENDEVICESOFT(alcGetProcAddress(nullptr, "alcLoopbackOpenDeviceSOFT"));
        render = LPALCRENDERSAMPLESSOFT(alcGetProcAddress(nullptr, "alcRenderSamplesSOFT"));
        device = open(nullptr);
        settings.insert(settings.end(),
                        {ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT});
    }
    settings.push_back(0); // ends the list
    context = alcCreateContext(device, settings.data());
    alcMakeContextCurrent(context);
    alDistanceModel(AL_NONE);
    alListenerf(AL_GAIN, kHeadroom * kMixGain);
    ALCint jumpsPerSecond = 0;
    if (!render) alcGetIntegerv(device, ALC_REFRESH, 1, &jumpsPerSecond);
    positionJump = jumpsPerSecond > 0 ? 1 / float(jumpsPerSecond) : 0;
    lastTry = Time::Now();
}

void CloseDevice() {
    for (const auto& voice : voices) voice->Silence();
    for (auto& [path, event] : events)
        for (ALuint& buffer : event.buffers) {
            if (buffer) alDeleteBuffers(1, &buffer);
            buffer = 0;
        }
    alcMakeContextCurrent(nullptr);
    if (context) alcDestroyContext(context);
    if (device) alcCloseDevice(device);
    context = nullptr;
    device = nullptr;
}

void KeepDevice() {
    ALCint connected = ALC_TRUE;
    if (!render) alcGetIntegerv(device, ALC_CONNECTED, 1, &connected);
    if (!connected) {
        LogWarning("The sound device has gone.");
        Sound::ReopenDevice();
        deviceLost = render != nullptr;
    } else if (deviceLost && Time::Now() - lastTry > kRetryAfter) {
        Sound::ReopenDevice();
        deviceLost = render != nullptr;
    }
}

// Mixes what the frame sounded like, in pieces short enough for the streams to keep up.
void Mix(float seconds) {
    framesOwed += double(seconds) * Sound::kRate;
    auto frames = size_t(framesOwed);
    framesOwed -= double(frames);
    lastFrame.resize(frames * 2);
    for (size_t done = 0; done < frames;) {
        size_t piece = std::min<size_t>(frames - done, kChunk);
        render(device, lastFrame.data() + done * 2, ALCsizei(piece));
        done += piece;
        for (const auto& voice : voices) voice->Refill();
    }
}
}

const SoundEvent* SoundEvent::Find(std::string_view path) {
    if (auto known = events.find(path); known != events.end()) return &known->second;
    LoadedEvent& event = events[std::string(path)];
    event.name = path;
    if (std::optional<Json> content = Bundles::ReadJson(kKind, path))
        FromJson<SoundEvent>(event, *content);
    else if (FirstTime("sound " + event.name))
        LogWarning("There is no sound '", path, "'.");
    event.buffers.resize(event.lengths.size());
    event.tracks.resize(event.lengths.size());
    return &event;
}

void SoundListener::Enabled() {
    listeners.push_back(*this);
}
void SoundListener::Disabled() {
    std::erase(listeners, Ref<SoundListener>(*this));
}
COMPONENT(SoundListener)

std::shared_ptr<SoundInstance> Sound::Make(const SoundEvent& event) {
    return std::allocate_shared<Voice>(std::pmr::polymorphic_allocator<Voice>(&voiceMemory), events.at(event.name));
}

void Sound::Preload(const SoundEvent& event) {
    LoadedEvent& loaded = events.at(event.name);
    for (int i = 0; i < int(event.lengths.size()); ++i)
        if (event.streamed)
            FetchTrack(loaded, i);
        else
            Loaded(loaded, i);
}

const std::vector<float>& Sound::LastFrame() {
    return lastFrame;
}

void Sound::Start(bool realDevice) {
    deviceWanted = realDevice;
    deviceLost = false;
    framesOwed = 0;
    OpenDevice();
}

void Sound::Stop() {
    CloseDevice();
    voices.clear();
    events.clear();
    lastFrame.clear();
}

void Sound::ReopenDevice() {
    CloseDevice();
    OpenDevice();
}

void Sound::Update() {
    KeepDevice();
    float seconds = Time::UnscaledDelta();
    for (const auto& voice : voices) {
        voice->Advance(seconds);
        voice->Refill();
    }
    if (render) Mix(seconds);
    for (const auto& voice : voices) voice->ReadPosition(seconds);
    std::erase_if(voices, [](const auto& voice) { return voice->HasEnded(); });
}
