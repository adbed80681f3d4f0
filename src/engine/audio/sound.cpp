#include "engine/audio/sound.h"

#include "engine/audio/voice.h"
#include "engine/data/bundle.h"
#include "engine/log.h"
#include "engine/time.h"

#include <AL/alc.h>
#include <AL/alext.h>
#include <fcntl.h>
#include <unistd.h>

#include <map>
#include <nlohmann/json.hpp>

namespace {
constexpr float kMixGain = 3.6f;  // the usual setting takes 13 dB off; this brings a fight back to -20 dBFS
constexpr double kRetryAfter = 5; // seconds until a lost device is looked for again

std::map<std::string, LoadedEvent, std::less<>> events;

ALCdevice* device = nullptr;
ALCcontext* context = nullptr;
LPALCRENDERSAMPLESSOFT render = nullptr; // set while there is no real device
bool deviceWanted = false, deviceLost = false;
double lastTry = 0;
double framesOwed = 0; // sound that the frames so far were too short for
std::vector<float> lastFrame;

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
    alListenerf(AL_GAIN, Voice::kHeadroom * kMixGain);
    ALCint jumpsPerSecond = 0;
    if (!render) alcGetIntegerv(device, ALC_REFRESH, 1, &jumpsPerSecond);
    Voice::positionJump = jumpsPerSecond > 0 ? 1 / float(jumpsPerSecond) : 0;
    lastTry = Time::Now();
}

void CloseDevice() {
    for (const auto& voice : Voice::playing) voice->Silence();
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
        size_t piece = std::min<size_t>(frames - done, SoundStream::kChunk);
        render(device, lastFrame.data() + done * 2, ALCsizei(piece));
        done += piece;
        for (const auto& voice : Voice::playing) voice->Refill();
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

std::shared_ptr<SoundInstance> Sound::Make(const SoundEvent& event) {
    return std::allocate_shared<Voice>(std::pmr::polymorphic_allocator<Voice>(&Voice::memory), events.at(event.name));
}

void Sound::Preload(const SoundEvent& event) {
    LoadedEvent& loaded = events.at(event.name);
    for (int i = 0; i < int(event.lengths.size()); ++i)
        if (event.streamed)
            loaded.FetchTrack(i);
        else
            loaded.Load(i);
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
    Voice::playing.clear();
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
    for (const auto& voice : Voice::playing) {
        voice->Advance(seconds);
        voice->Refill();
    }
    if (render) Mix(seconds);
    for (const auto& voice : Voice::playing) voice->ReadPosition(seconds);
    std::erase_if(Voice::playing, [](const auto& voice) { return voice->HasEnded(); });
}
