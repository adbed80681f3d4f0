#include "engine/audio/voice.h"

#include "engine/data/bundle.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/workers.h"

namespace {
constexpr float kPanWidth = 60; // a sound this far to the side comes from 45 degrees
// A loop begins in the middle of a wave, which would tick. OpenAL only fades in what starts at this sample or later.
constexpr int64_t kFadesInFrom = 1;

std::vector<Ref<SoundListener>> listeners;

std::string ReadVariant(const SoundEvent& event, int variant) {
    return Bundles::Read(SoundEvent::kKind, Join(event.name, "#", variant)).value_or("");
}

Vec2 WayFromNearestListener(Vec2 place) {
    Vec2 nearest(1e9f, 0);
    for (const Ref<SoundListener>& listener : listeners) {
        const Vec2 way = place - Vec2(listener->Position());
        if (way.LengthSquared() < nearest.LengthSquared()) nearest = way;
    }
    return nearest;
}

// Returns 1 up to the first of the two distances, and less and less until 0 at the second one.
float LoudnessAt(float distance, Vec2 distances) {
    const float near = distances.x, far = std::max(distances.y, near + 0.01f);
    const float closeness = std::clamp((far - distance) / (far - near), 0.f, 1.f);
    return closeness * closeness;
}

// Returns how far a parameter is through its range, 0 to 1.
float Share(const SoundParameter& parameter, float value) {
    float width = parameter.range.y - parameter.range.x;
    return width == 0 ? 0 : std::clamp((value - parameter.range.x) / width, 0.f, 1.f);
}

struct Variants {
    int first, count;
};

// Returns the variants from which to choose. A parameter may split them into equal groups, of which its value picks
// one, and the next parameter may split that again.
Variants VariantsFor(const SoundEvent& event, std::span<const float> values) {
    Variants variants{0, int(event.lengths.size())};
    for (size_t i = 0; i < values.size(); ++i) {
        const SoundParameter& parameter = event.parameters[i];
        if (parameter.groups < 2) continue;
        const int group = std::min(int(Share(parameter, values[i]) * float(parameter.groups)), parameter.groups - 1);
        const int groupSize = std::max(1, variants.count / parameter.groups);
        variants = {variants.first + groupSize * group, groupSize};
    }
    return variants;
}

// Chooses any variant but the last one that was heard, so that steps and shots don't drum.
int ChooseAnother(Variants variants, int last) {
    const int end = variants.first + variants.count;
    const bool couldRepeat = variants.count > 1 && last >= variants.first && last < end;
    if (!couldRepeat) return Random(variants.first, end);
    const int chosen = Random(variants.first, end - 1); // the last one is left out, so those behind it move up
    return chosen < last ? chosen : chosen + 1;
}
}

LoadedEvent LoadedEvent::Read(std::string_view path) {
    LoadedEvent event;
    event.name = path;
    if (const std::optional<Json> content = Bundles::ReadJson(kKind, path))
        FromJson<SoundEvent>(event, *content);
    else if (FirstTime("sound " + event.name))
        LogWarning("There is no sound '", path, "'.");
    event.buffers.resize(event.lengths.size());
    event.tracks.resize(event.lengths.size());
    return event;
}

void LoadedEvent::ReadSamples() {
    for (int i = 0; i < int(lengths.size()); ++i) samples.push_back(ReadVariant(*this, i));
}

// Returns whether the track is there yet. Reading it takes longer than a frame, so a worker does that at the first
// call. It may keep references to this event: events stay until the engine stops, which first waits for the workers.
bool LoadedEvent::FetchTrack(int variant) {
    Track& track = tracks.at(size_t(variant));
    if (!track.wasAskedFor) {
        track.wasAskedFor = true;
        const auto ogg = std::make_shared<std::string>();
        Workers::Run([ogg, this, variant] { *ogg = ReadVariant(*this, variant); },
                     [ogg, &track] { track.ogg = std::move(*ogg); });
    }
    return track.ogg.has_value();
}

// Returns the buffer of an effect, or 0 when it can't be read. Effects lie in the bundle as plain samples: the first
// explosion of a fight must not cost a frame for decoding.
ALuint LoadedEvent::Load(int variant) {
    ALuint& buffer = buffers.at(size_t(variant));
    if (buffer) return buffer;
    std::string bytes;
    if (!samples.empty()) bytes.swap(samples.at(size_t(variant))); // which a worker has read ahead
    if (bytes.empty()) bytes = ReadVariant(*this, variant);
    if (bytes.empty()) return 0;
    alGenBuffers(1, &buffer);
    alBufferData(buffer, AL_FORMAT_MONO16, bytes.data(), ALsizei(bytes.size()), Sound::kRate);
    return buffer;
}

// Only notes the start: `Advance` begins at the end of the frame.
void Voice::Start() {
    if (event_.lengths.empty()) return;
    if (!isStarted_) playing.push_back(shared_from_this());
    isStarted_ = true;
    hasJumped_ = true; // to its beginning
    wasMute_ = false;
    variant_ = kNotChosen;
    fadeLeft_ = kNotStopping;
    position_ = 0;
}

void Voice::Stop(bool fade) {
    if (IsPlaying() && !IsStopping()) fadeLeft_ = event_.fade;
    if (!fade) fadeLeft_ = 0;
}

void Voice::SetParameter(std::string_view name, float value) {
    for (size_t i = 0; i < values_.size(); ++i)
        if (event_.parameters[i].name == name) values_[i] = value;
}

void Voice::SetPosition(int milliseconds) {
    if (!isStarted_) return;
    position_ = std::max(milliseconds, 0) / 1000.0;
    joined_.reset();
    hasJumped_ = true;
}

void Voice::JoinIn(const SoundInstance& other) {
    SetPosition(other.Position());
    joined_ = std::const_pointer_cast<Voice>(static_cast<const Voice&>(other).shared_from_this());
}

// Gives back what the voice plays through. If it still plays, it gets a new one in the next frame.
void Voice::GiveBackSource() {
    if (!source_) return;
    alSourceStop(source_);
    if (stream_) stream_->Close();
    alDeleteSources(1, &source_);
    source_ = 0;
}

// Chooses anew which variant is heard, and how high.
void Voice::ChooseVariant() {
    variant_ = ChooseAnother(VariantsFor(event_, values_), event_.lastVariant);
    event_.lastVariant = variant_;
    stream_ = nullptr; // it was that of the variant before
    ownPitch_ = Random(event_.pitch.x, event_.pitch.y);
}

// Makes sure that the voice can be heard, from its position on. Returns false when there is nothing to hear: then the
// caller must `End` it, which also gives back a source that was made in vain.
bool Voice::OpenSource() {
    if (source_) return true;
    const bool isBehindEnd = position_ >= Length();
    if (isBehindEnd && !event_.loop) return false;
    if (isBehindEnd) position_ = std::fmod(position_, double(Length()));
    if (!MakeSource()) return false; // hundreds play already: nobody will miss this one
    return event_.streamed ? OpenStream() : OpenSamples();
}

// Asks OpenAL for something to play through. Returns false when it has none left.
bool Voice::MakeSource() {
    alGetError(); // forgets earlier ones
    alGenSources(1, &source_);
    if (alGetError() != AL_NO_ERROR) {
        source_ = 0;
        return false;
    }
    alSourcei(source_, AL_SOURCE_RELATIVE, AL_TRUE);
    return true;
}

// Prepares a long sound, which is decoded while it plays. Returns false when it is damaged.
bool Voice::OpenStream() {
    LoadedEvent::Track& track = event_.tracks[size_t(variant_)];
    if (!stream_) stream_ = std::make_unique<SoundStream>(*track.ogg, event_.loop);
    if (!stream_->IsGood()) {
        track = {}; // its bundle may have been closed: the next start asks again
        return false;
    }
    FillSourceFromStream();
    return true;
}

// Decodes the first samples. The voice that this one joins plays on meanwhile, so as much is skipped.
void Voice::FillSourceFromStream() {
    const int64_t start = FrameToStartFrom();
    stream_->Open(source_, start);
    const int64_t skipped = HeardLeader() ? FrameToStartFrom() - start : kFadesInFrom;
    alSourcei(source_, AL_SAMPLE_OFFSET, ALint(skipped));
}

// Prepares a short sound, which is in memory as a whole. Returns false when it can't be read.
bool Voice::OpenSamples() {
    const ALuint buffer = event_.Load(variant_);
    int64_t start = FrameToStartFrom();
    if (event_.loop) start = std::max(start, kFadesInFrom); // else it would tick
    alSourcei(source_, AL_BUFFER, ALint(buffer));
    alSourcei(source_, AL_LOOPING, event_.loop);
    alSourcei(source_, AL_SAMPLE_OFFSET, ALint(start));
    return buffer != 0;
}

// Returns the voice that this one joined, while that can be heard.
std::shared_ptr<Voice> Voice::HeardLeader() const {
    const std::shared_ptr<Voice> leader = joined_.lock();
    return leader && leader->source_ ? leader : nullptr;
}

int64_t Voice::FrameToStartFrom() const {
    const std::shared_ptr<Voice> leader = HeardLeader();
    if (!leader) return std::llround(position_ * Sound::kRate);
    return leader->FrameHeard() % std::llround(Length() * Sound::kRate); // its track may be longer
}

int64_t Voice::FrameHeard() const {
    ALint offset = 0;
    alGetSourcei(source_, AL_SAMPLE_OFFSET, &offset);
    return stream_ ? stream_->FrameAt(offset) : offset;
}

// Returns how loud the voice is at its own place.
float Voice::OwnLoudness() const {
    if (paused) return 0;
    float gain = volume * event_.volume;
    for (size_t i = 0; i < values_.size(); ++i) {
        const SoundParameter& parameter = event_.parameters[i];
        gain *= Lerp(parameter.volume.x, parameter.volume.y, Share(parameter, values_[i]));
    }
    if (IsStopping()) gain *= event_.fade > 0 ? fadeLeft_ / event_.fade : 0;
    return gain;
}

float Voice::PitchNow() const {
    float result = pitch * ownPitch_;
    for (size_t i = 0; i < values_.size(); ++i) {
        const SoundParameter& parameter = event_.parameters[i];
        result *= Lerp(parameter.pitch.x, parameter.pitch.y, Share(parameter, values_[i]));
    }
    return result;
}

// Sets how loud, how high and from which side the voice is heard.
void Voice::SetLoudnessPitchAndSide() {
    float gain = OwnLoudness(), side = 0;
    const bool isHeardFromItsPlace = event_.placed && !listeners.empty();
    if (isHeardFromItsPlace) {
        const Vec2 way = WayFromNearestListener(place);
        gain *= LoudnessAt(way.Length(), distances);
        side = way.x / kPanWidth;
    }
    heardPitch_ = PitchNow(); // tells PositionHeard how fast the voice plays
    alSourcef(source_, AL_GAIN, std::clamp(gain / kHeadroom, 0.f, 1.f));
    alSourcef(source_, AL_PITCH, std::clamp(heardPitch_, 0.05f, 20.f));
    alSource3f(source_, AL_POSITION, side, 0, -1);
}

ALint Voice::SourceState() const {
    ALint state = AL_PLAYING;
    alGetSourcei(source_, AL_SOURCE_STATE, &state);
    return state;
}

// Carries out what the game has asked for since the last frame: to start, to go on from elsewhere, to pause or to stop.
// A voice that ends or pauses first plays a mute frame, so that nothing clicks. `wasMute_` says that this is done.
void Voice::Advance(float seconds) {
    if (wasMute_ && IsToEnd()) return End();
    const bool isForgottenLoop = event_.loop && IsForgotten();
    if (isForgottenLoop) Stop(/*fade=*/true); // nobody else can any more

    GiveBackMisplacedSource();
    const bool isSilentInPause = paused && !source_;
    if (isSilentInPause)
        wasMute_ = true;
    else
        PlayForFrame(seconds); // with a new source if it has none
}

// Gives back a source that isn't where the voice is to go on. The next one begins there.
void Voice::GiveBackMisplacedSource() {
    const bool hasRunOn = wasMute_; // while the voice's own position stood still
    if (hasJumped_ || hasRunOn) GiveBackSource();
    hasJumped_ = false;
}

// Lets the voice be heard for another frame, and begins with it if it isn't heard yet.
void Voice::PlayForFrame(float seconds) {
    if (variant_ == kNotChosen) ChooseVariant();
    const bool isRead = !event_.streamed || event_.FetchTrack(variant_);
    if (!isRead && !IsStopping()) return; // it begins a little later, but whole
    if (!isRead || !OpenSource()) return End();

    if (IsStopping()) fadeLeft_ = std::max(0.f, fadeLeft_ - seconds);
    if (follows) place = follows->Position();
    SetLoudnessPitchAndSide();
    wasMute_ = paused || fadeLeft_ == 0; // so the next `Advance` may end it or let it rest without a click
    if (SourceState() == AL_INITIAL) alSourcePlay(source_);
}

void Voice::Refill() {
    if (!stream_) return;
    stream_->Refill();
    const bool hasRunDry = SourceState() == AL_STOPPED && !stream_->IsDone(); // in a long hitch
    if (hasRunDry) alSourcePlay(source_);
}

// Notes how far the voice has been heard by now, or that it has come to its end.
void Voice::ReadPosition(float seconds) {
    if (!source_ || paused) return;
    const bool isOver = SourceState() == AL_STOPPED && (!stream_ || stream_->IsDone());
    if (isOver) return End();
    position_ = PositionHeard(seconds);
}

// A device tells positions that move on in jumps. Between two of them our own clock counts, for one jump at most.
double Voice::PositionHeard(float seconds) const {
    const double byDevice = double(FrameHeard()) / Sound::kRate;
    const double byClock = position_ + seconds * heardPitch_;
    double clockAheadBy = byClock - byDevice;
    // Of a loop, one of the two may have begun the next round already.
    const bool areInDifferentRounds = event_.loop && std::abs(clockAheadBy) > Length() / 2;
    if (areInDifferentRounds) clockAheadBy += clockAheadBy < 0 ? Length() : -Length();
    return byDevice + std::clamp(clockAheadBy, 0.0, double(positionJump));
}

void SoundListener::Enabled() {
    listeners.push_back(*this);
}
void SoundListener::Disabled() {
    std::erase(listeners, Ref<SoundListener>(*this));
}
COMPONENT(SoundListener)
