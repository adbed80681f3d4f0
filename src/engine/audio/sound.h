#pragma once
#include "engine/data/fields.h"
#include "engine/objects/component.h"

#include <memory>

// A value that the game sets while a sound plays. It changes volume and pitch linearly over its range.
struct SoundParameter {
    std::string name;
    Vec2 range{0, 1};
    Vec2 volume{1, 1}, pitch{1, 1}; // factors at both ends of the range
    int groups = 1;                 // the variants are split into so many groups; the value picks one at each start
    FIELDS(name, range, volume, pitch, groups)
};

// A sound as the content describes it. Its name is its path: "event:/Hero/Jump".
struct SoundEvent {
    static constexpr const char* kKind = "sound";
    // An unknown path is logged once and gives a sound that ends as soon as it starts.
    static const SoundEvent* Find(std::string_view path);
    static std::vector<std::string> Paths(); // of all sounds

    std::string name;
    std::vector<float> lengths; // seconds, one for each variant
    bool loop = false;          // goes on until it is stopped
    bool streamed = false;      // music and whatever is long: decoded while it plays
    bool placed = false;        // comes from a place in the world and is fainter far away
    float volume = 1;
    float fade = 0.25f;     // seconds of a soft stop
    Vec2 pitch{1, 1};       // each start rolls a pitch between these
    Vec2 distances{12, 45}; // heard in full up to the first, not at all from the second on
    std::vector<SoundParameter> parameters;
    FIELDS(lengths, loop, streamed, placed, volume, fade, pitch, distances, parameters)
};

// One sound that can play. The fields may be changed at any time and are heard from the end of the frame on.
class SoundInstance {
public:
    float volume = 1, pitch = 1;
    bool paused = false;
    Vec3 place;
    Ref<SceneObject> follows; // takes its place from this object, as long as it exists
    Vec2 distances;           // as constructed, those of the event

    virtual ~SoundInstance() = default;
    virtual void Start() = 0;                // from the beginning, also while it plays
    virtual void Stop(bool fade = true) = 0; // without `fade` it stops at once
    virtual bool IsPlaying() const = 0;      // true also when paused or fading out
    virtual void SetParameter(std::string_view name, float value) = 0;
    virtual int Position() const = 0; // milliseconds from the beginning of the track
    virtual void SetPosition(int milliseconds) = 0;
    virtual void JoinIn(const SoundInstance& other) = 0; // goes on from where `other` is heard, to the sample
    virtual const SoundEvent& Event() const = 0;
};

// A listening position, one for each hero. A placed sound is heard by the nearest listener; without any listener all
// sounds play at full volume.
class SoundListener : public Component {
public:
    void Enabled() override;
    void Disabled() override;
};

// Without a sound device, and in every run without a window, the same sounds are mixed frame by frame on the game's
// clock, and nobody hears them.
namespace Sound {
// Creates an instance. When the last reference is dropped the sound plays to its end; a loop fades out.
std::shared_ptr<SoundInstance> Make(const SoundEvent& event);
// Loads an effect now, so that its first start does not have to.
void Preload(const SoundEvent& event);
// Lets a worker read an effect that will be needed later. Reading it from a hard disk when it is first heard takes
// longer than a frame.
void ReadAhead(const std::string& path);

constexpr int kRate = 44100;
// Returns the last frame's samples, left and right interleaved. Empty while a real device plays.
const std::vector<float>& LastFrame();

void Start(bool device);
void Stop();
void Update();
// All sounds go on without the device, until the next one is found.
void DropDevice();
}
