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

// Returns how far a parameter is through its range, 0 to 1.
float Share(const SoundParameter& parameter, float value) {
    float width = parameter.range.y - parameter.range.x;
    return width == 0 ? 0 : std::clamp((value - parameter.range.x) / width, 0.f, 1.f);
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

// Reading a tune takes longer than a frame, so a worker does it.
bool LoadedEvent::FetchTrack(int variant) {
    Track& track = tracks.at(size_t(variant));
    if (!std::exchange(track.wasAskedFor, true)) {
        const auto ogg = std::make_shared<std::string>();
        Workers::Run([ogg, this, variant] { *ogg = ReadVariant(*this, variant); },
                     [ogg, &track] { track.ogg = std::move(*ogg); });
    }
    return track.ogg.has_value();
}

// Effects lie in the bundle as plain samples: the first explosion of a fight must not cost a frame for decoding.
ALuint LoadedEvent::Load(int variant) {
    ALuint& buffer = buffers.at(size_t(variant));
    if (buffer) return buffer;
    std::string bytes = samples.empty() ? "" : std::exchange(samples.at(size_t(variant)), {});
    if (bytes.empty()) bytes = ReadVariant(*this, variant);
    if (bytes.empty()) return 0;
    alGenBuffers(1, &buffer);
    alBufferData(buffer, AL_FORMAT_MONO16, bytes.data(), ALsizei(bytes.size()), Sound::kRate);
    return buffer;
}

void Voice::Start() {
    if (event_.lengths.empty()) return;
    if (!playing_) playing.push_back(shared_from_this());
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
    joined_.reset();
    moved_ = true;
}

void Voice::JoinIn(const SoundInstance& other) {
    SetPosition(other.Position());
    joined_ = std::const_pointer_cast<Voice>(static_cast<const Voice&>(other).shared_from_this());
}

void Voice::Silence() {
    if (!source_) return;
    alSourceStop(source_);
    if (stream_) stream_->Close();
    alDeleteSources(1, &source_);
    source_ = 0;
}

// Chooses any variant but the last one that was heard, so that steps and shots don't drum.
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
    const std::shared_ptr<Voice> other = joined_.lock();
    const bool isJoining = other && other->source_;
    const auto length = std::llround(Length() * Sound::kRate);
    const auto frame = isJoining ? other->FrameHeard() % length : std::llround(position_ * Sound::kRate);
    alGetError();
    alGenSources(1, &source_);
    if (alGetError() != AL_NO_ERROR) { // hundreds play already: nobody will miss this one
        source_ = 0;
        return false;
    }
    alSourcei(source_, AL_SOURCE_RELATIVE, AL_TRUE);
    if (event_.streamed) {
        if (!stream_) stream_ = std::make_unique<SoundStream>(*event_.tracks[size_t(variant_)].ogg, event_.loop);
        if (!stream_->IsGood()) {
            event_.tracks[size_t(variant_)] = {}; // its bundle may have been closed: the next start asks again
            return false;
        }
        stream_->Open(source_, frame);
        // A device has played on while the first samples were decoded.
        const auto ahead = isJoining ? other->FrameHeard() % length - frame : kFadesInFrom;
        alSourcei(source_, AL_SAMPLE_OFFSET, ALint(ahead));
        return true;
    }
    ALuint buffer = event_.Load(variant_);
    alSourcei(source_, AL_BUFFER, ALint(buffer));
    alSourcei(source_, AL_LOOPING, event_.loop);
    alSourcei(source_, AL_SAMPLE_OFFSET, ALint(event_.loop ? std::max<int64_t>(frame, kFadesInFrom) : frame));
    return buffer != 0;
}

int64_t Voice::FrameHeard() const {
    ALint offset = 0;
    alGetSourcei(source_, AL_SAMPLE_OFFSET, &offset);
    return stream_ ? stream_->FrameAt(offset) : offset;
}

// Sets how loud, how high and from which side the voice is heard.
void Voice::Shape(float seconds) {
    float gain = paused ? 0 : volume * event_.volume, side = 0;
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
    // A voice is mute for a frame before it ends or rests, so that nothing clicks.
    if (isMute_ && (fadeLeft_ == 0 || (paused && fadeLeft_ > 0))) return End();
    if (event_.loop && weak_from_this().use_count() == 1 && fadeLeft_ < 0) Stop(true); // nobody is left to stop it
    if (std::exchange(moved_, false) || isMute_) Silence();                            // it goes on from its position
    if (paused && !source_) {
        isMute_ = true;
        return;
    }
    if (variant_ < 0) ChooseVariant();
    if (event_.streamed && !event_.FetchTrack(variant_)) { // it begins a little later, but whole
        if (fadeLeft_ >= 0) End();
        return;
    }
    if (!source_ && !OpenSource()) return End();
    Shape(seconds);
    isMute_ = paused || fadeLeft_ == 0;
    ALint state = AL_PLAYING;
    alGetSourcei(source_, AL_SOURCE_STATE, &state);
    if (state == AL_INITIAL) alSourcePlay(source_);
}

void Voice::Refill() {
    if (!stream_) return;
    stream_->Refill();
    ALint state = AL_PLAYING;
    alGetSourcei(source_, AL_SOURCE_STATE, &state);
    if (state == AL_STOPPED && !stream_->IsDone()) alSourcePlay(source_); // a long hitch had emptied the queue
}

void Voice::ReadPosition(float seconds) {
    if (!source_ || paused) return;
    ALint state = AL_PLAYING;
    alGetSourcei(source_, AL_SOURCE_STATE, &state);
    if (state == AL_STOPPED && (!stream_ || stream_->IsDone())) return End();
    const double reading = double(FrameHeard()) / Sound::kRate;
    // A device moves on in jumps, so between them our own clock counts.
    double ahead = position_ + seconds * heardPitch_ - reading;
    if (event_.loop && std::abs(ahead) > Length() / 2) ahead += ahead < 0 ? Length() : -Length();
    position_ = reading + std::clamp(ahead, 0.0, double(positionJump));
}

void SoundListener::Enabled() {
    listeners.push_back(*this);
}
void SoundListener::Disabled() {
    std::erase(listeners, Ref<SoundListener>(*this));
}
COMPONENT(SoundListener)
