#include "engine/audio/sound_stream.h"

#include "engine/audio/sound.h"

namespace {
constexpr int kFirstChunks = 8; // decoded at the start: enough for the longest frame
}

// Begins at a frame of the track. Only the first buffers are filled here, and the others in the frames that follow.
void SoundStream::Open(ALuint source, int64_t frame) {
    source_ = source;
    ogg_.Seek(frame);
    next_ = frame;
    ended_ = false;
    alGenBuffers(kChunks, buffers_);
    free_.assign(buffers_, buffers_ + kChunks);
    for (int i = 0; i < kFirstChunks; ++i) Queue();
}

// The source must have been stopped: until then it holds on to its buffers.
void SoundStream::Close() {
    if (!source_) return;
    alSourcei(source_, AL_BUFFER, 0);
    alDeleteBuffers(kChunks, buffers_);
    starts_.clear();
    source_ = 0;
}

// Takes back the buffers that have been heard, and fills some anew.
void SoundStream::Refill() {
    ALint heard = 0;
    alGetSourcei(source_, AL_BUFFERS_PROCESSED, &heard);
    const int wanted = 2 * heard + 1; // so the queue grows until it is full, and a short frame doesn't decode much
    for (; heard > 0; --heard) {
        ALuint buffer = 0;
        alSourceUnqueueBuffers(source_, 1, &buffer);
        free_.push_back(buffer);
        starts_.pop_front();
    }
    for (int i = 0; i < wanted && !free_.empty() && !ended_; ++i) Queue();
}

// OpenAL counts from the first buffer that is still queued.
int64_t SoundStream::FrameAt(int offset) const {
    return (starts_.empty() ? next_ : starts_.front() + offset) % ogg_.length;
}

// Decodes as much as fills one buffer, or what is left of the track. A loop goes on from its beginning within the same
// buffer. Returns the number of frames.
int SoundStream::Decode(int16_t* samples) {
    int frames = 0;
    while (frames < kChunk && !ended_) {
        const int read = ogg_.Read(samples + frames * ogg_.channels, kChunk - frames);
        frames += read;
        next_ += read;
        const bool isAtEnd = frames < kChunk; // of the track: only there it gives less
        if (isAtEnd) BeginAgainOrEnd();
    }
    return frames;
}

void SoundStream::BeginAgainOrEnd() {
    const bool isUnreadable = next_ == 0; // or it would begin again for ever
    ended_ = !loop_ || isUnreadable;
    ogg_.Seek(0);
    next_ = 0;
}

// Fills a free buffer, and puts it behind those that wait to be heard.
void SoundStream::Queue() {
    int16_t samples[kChunk * 2];
    const int64_t start = next_; // which `Decode` moves on
    const int frames = Decode(samples);
    if (frames == 0) return;
    const ALuint buffer = free_.back();
    free_.pop_back();
    alBufferData(buffer, ogg_.channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, samples,
                 frames * ogg_.channels * 2, Sound::kRate);
    alSourceQueueBuffers(source_, 1, &buffer);
    starts_.push_back(start);
}
