#pragma once
#include "engine/audio/ogg.h"

#include <AL/al.h>

#include <deque>
#include <string_view>
#include <vector>

// Music and other long sounds: keeps a queue of decoded buffers ahead of the place that is heard.
class SoundStream {
public:
    // Frames in a buffer, and how many buffers there are. Together they last 3 s: a busy machine can stand still for so
    // long while a page is loaded.
    static constexpr int kChunk = 2048, kChunks = 64;

    SoundStream(std::string_view ogg, bool loop) : ogg_(ogg), loop_(loop) {}

    bool IsGood() const { return ogg_.length > 0; }
    bool IsDone() const { return ended_ && starts_.empty(); }

    void Open(ALuint source, int64_t frame);
    void Close();
    void Refill();
    int64_t FrameAt(int offset) const; // of what is heard `offset` frames into the queue

private:
    int Decode(int16_t* samples);
    void BeginAgainOrEnd();
    void Queue();

    OggReader ogg_;
    bool loop_, ended_ = false;
    int64_t next_ = 0;
    ALuint source_ = 0, buffers_[kChunks];
    std::vector<ALuint> free_;
    std::deque<int64_t> starts_; // where in the track each queued buffer begins
};
