#pragma once
#include <memory>
#include <string_view>

struct OggVorbis_File;

// Bytes in memory, and up to where they have been read.
struct OggSource {
    std::string_view bytes;
    int64_t at = 0;
};

// Reads a piece of sound out of Ogg Vorbis bytes, which must outlive it.
class OggReader {
public:
    int channels = 0;
    int64_t length = 0; // in frames

    explicit OggReader(std::string_view bytes); // damaged bytes give a length of 0
    ~OggReader();

    int Read(int16_t* to, int frames); // fewer than asked only at the end
    void Seek(int64_t frame);

private:
    OggSource source_;
    std::unique_ptr<OggVorbis_File> file_;
};
