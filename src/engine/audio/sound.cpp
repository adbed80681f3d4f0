#include "engine/audio/sound.h"

#include "engine/audio/voice.h"
#include "engine/data/bundle.h"
#include "engine/log.h"
#include "engine/time.h"
#include "engine/workers.h"

#include <AL/alc.h>
#include <AL/alext.h>
#include <alsa/asoundlib.h>

#include <map>
#include <nlohmann/json.hpp>

namespace {
// The usual setting takes 13 dB off, and this brings some back. More would flatten a fight at full volume.
constexpr float kMixGain = 2.8f;
constexpr double kLookAgainAfter = 5; // seconds, while there is no sound device

std::map<std::string, LoadedEvent, std::less<>> events;

struct Output {
    ALCdevice* device = nullptr;
    ALCcontext* context = nullptr;
};
const Output kNoSoundCard;
Output output;
LPALCRENDERSAMPLESSOFT render = nullptr; // gets the sound of each frame from a device that nobody hears; else not set
bool deviceWanted = false, isLooking = false;
double nextLook = 0;
double framesOwed = 0; // sound that the frames so far were too short for
std::vector<float> lastFrame;

// Returns whether the sound goes to a device that nobody hears, because there is no other or none is wanted.
bool IsUnheard() {
    return render;
}

// Gives the device a context. `settings` are those that only its kind has.
Output Connect(ALCdevice* device, std::vector<ALCint> settings = {}) {
    // The limiter: a blast in a crowd starts dozens of sounds at once, which would crackle at a high volume.
    settings.insert(settings.end(), {ALC_FREQUENCY, Sound::kRate, ALC_HRTF_SOFT, ALC_FALSE, ALC_OUTPUT_LIMITER_SOFT,
                                     ALC_TRUE, 0}); // 0 ends the list
    return {device, alcCreateContext(device, settings.data())};
}

// ALSA and OpenAL complain at length about a missing sound card, each time. One line of ours says it all.
void IgnoreComplaint(const char*, int, const char*, int, const char*, ...) {}
void MuteSoundLibraries() {
    snd_lib_error_set_handler(IgnoreComplaint);
    setenv("ALSOFT_LOGLEVEL", "0", 0);
}

// Returns nothing when there is none. This can take a tenth of a second, and longer with a sound service.
Output OpenSoundCard() {
    const Output card = Connect(alcOpenDevice(nullptr)); // without a device there is no context either
    if (card.context) return card;
    if (card.device) alcCloseDevice(card.device);
    if (FirstTime("no sound card")) Log("There is no sound device: the game plays without sound until there is one.");
    return {};
}

// Returns a device that nobody hears. It plays only as far as `render` asks it to.
Output OpenUnheardDevice() {
    auto open = LPALCLOOPBACKOPENDEVICESOFT(alcGetProcAddress(nullptr, "alcLoopbackOpenDeviceSOFT"));
    return Connect(open(nullptr), {ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT});
}

// Returns how many seconds pass between two positions that a device tells: see Voice::PositionHeard.
float SecondsBetweenPositions(ALCdevice* device) {
    ALCint positionsPerSecond = 0;
    alcGetIntegerv(device, ALC_REFRESH, 1, &positionsPerSecond);
    return positionsPerSecond > 0 ? 1 / float(positionsPerSecond) : 0;
}

// Lets all sounds play on this sound card or, when it is none, unheard.
void PlayOn(const Output& card) {
    lastFrame.clear();
    const bool isHeard = card.device;
    output = isHeard ? card : OpenUnheardDevice();
    render = isHeard ? nullptr : LPALCRENDERSAMPLESSOFT(alcGetProcAddress(nullptr, "alcRenderSamplesSOFT"));
    alcMakeContextCurrent(output.context);
    alDistanceModel(AL_NONE); // each voice says itself how loud it is at its distance
    alListenerf(AL_GAIN, Voice::kHeadroom * kMixGain);
    Voice::positionJump = isHeard ? SecondsBetweenPositions(output.device) : 0;
}

// Gives back all that belongs to the device. Voices go on: they are only silent until the next one is there.
void CloseDevice() {
    for (const auto& voice : Voice::playing) voice->GiveBackSource();
    for (auto& [path, event] : events)
        for (ALuint& buffer : event.buffers) {
            if (buffer) alDeleteBuffers(1, &buffer);
            buffer = 0;
        }
    alcMakeContextCurrent(nullptr);
    if (output.context) alcDestroyContext(output.context);
    if (output.device) alcCloseDevice(output.device);
    output = {};
}

// A worker opens the device, because no frame has the time for it.
void LookForDevice() {
    isLooking = true;
    const auto found = std::make_shared<Output>();
    Workers::Run([found] { *found = OpenSoundCard(); },
                 [found] {
                     isLooking = false;
                     nextLook = Time::Now() + kLookAgainAfter;
                     if (!found->device) return;
                     CloseDevice();
                     PlayOn(*found);
                 });
}

bool HasDeviceGone() {
    if (IsUnheard()) return false; // that one never goes
    ALCint isConnected = ALC_TRUE;
    alcGetIntegerv(output.device, ALC_CONNECTED, 1, &isConnected);
    return !isConnected;
}

// Lets the game play on without its sound device when that goes, and looks for another one from time to time.
void ReplaceDeviceIfGone() {
    if (HasDeviceGone()) {
        LogWarning("The sound device has gone.");
        Sound::DropDevice();
    }
    const bool lacksDevice = IsUnheard() && deviceWanted;
    if (lacksDevice && !isLooking && Time::Now() >= nextLook) LookForDevice();
}

// Mixes what the frame sounded like, in pieces short enough for the streams to keep up.
void Mix(float seconds) {
    framesOwed += double(seconds) * Sound::kRate;
    auto frames = size_t(framesOwed);
    framesOwed -= double(frames);
    lastFrame.resize(frames * 2);
    for (size_t done = 0; done < frames;) {
        size_t piece = std::min<size_t>(frames - done, SoundStream::kChunk);
        render(output.device, lastFrame.data() + done * 2, ALCsizei(piece));
        done += piece;
        for (const auto& voice : Voice::playing) voice->Refill();
    }
}
}

const SoundEvent* SoundEvent::Find(std::string_view path) {
    auto event = events.find(path);
    if (event == events.end()) event = events.emplace(path, LoadedEvent::Read(path)).first;
    return &event->second;
}

std::vector<std::string> SoundEvent::Paths() {
    std::vector<std::string> paths = Bundles::Names(kKind);
    std::erase_if(paths, [](const std::string& path) { return path.find('#') != path.npos; }); // the variants' samples
    return paths;
}

// Lets a worker read an effect that will be needed later, because a slow disk would hold up the frame that plays it.
void Sound::ReadAhead(const std::string& path) {
    const auto event = std::make_shared<LoadedEvent>();
    const auto read = [event, path] {
        *event = LoadedEvent::Read(path);
        if (!event->streamed) event->ReadSamples();
    };
    const auto keep = [event, path] {
        const auto known = events.find(path);
        if (known == events.end())
            events.emplace(path, std::move(*event));
        else // voices may play it already, so it only gets the samples
            known->second.samples = std::move(event->samples);
    };
    Workers::Run(read, keep);
}

std::shared_ptr<SoundInstance> Sound::Make(const SoundEvent& event) {
    return std::allocate_shared<Voice>(std::pmr::polymorphic_allocator<Voice>(&Voice::memory), events.at(event.name));
}

// Reads all variants of an event that `SoundEvent::Find` has returned, so that its first start costs no time.
void Sound::Preload(const SoundEvent& event) {
    LoadedEvent& loaded = events.at(event.name);
    for (int variant = 0; variant < int(event.lengths.size()); ++variant) {
        if (event.streamed)
            loaded.FetchTrack(variant);
        else
            loaded.Load(variant);
    }
}

const std::vector<float>& Sound::LastFrame() {
    return lastFrame;
}

void Sound::Start(bool realDevice) {
    MuteSoundLibraries();
    deviceWanted = realDevice;
    framesOwed = 0;
    PlayOn(realDevice ? OpenSoundCard() : kNoSoundCard);
    nextLook = Time::Now() + kLookAgainAfter;
}

void Sound::Stop() {
    CloseDevice();
    Voice::playing.clear();
    events.clear();
    lastFrame.clear();
}

void Sound::DropDevice() {
    CloseDevice();
    PlayOn(kNoSoundCard);
    nextLook = Time::Now();
}

// Comes at the end of each frame, when the game has said all that it wants to hear.
void Sound::Update() {
    ReplaceDeviceIfGone();
    const float seconds = Time::UnscaledDelta();
    for (const auto& voice : Voice::playing) {
        voice->Advance(seconds);
        voice->Refill();
    }
    if (IsUnheard()) Mix(seconds);                                         // a real device does that by itself
    for (const auto& voice : Voice::playing) voice->ReadPosition(seconds); // to which the mixing has brought it
    std::erase_if(Voice::playing, [](const auto& voice) { return voice->HasEnded(); });
}
