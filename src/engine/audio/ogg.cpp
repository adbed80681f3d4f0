#include "engine/audio/ogg.h"

#include <vorbis/vorbisfile.h>

#include <algorithm>
#include <cstring>

// The decoder reads through these as if the bytes were a file.
static size_t ReadFrom(void* source, void* to, size_t most) {
    OggSource& from = *static_cast<OggSource*>(source);
    const size_t taken = std::min(most, from.bytes.size() - size_t(from.at));
    std::memcpy(to, from.bytes.data() + from.at, taken);
    from.at += int64_t(taken);
    return taken;
}

// Returns -1 for a place outside of the bytes.
static int SeekIn(void* source, ogg_int64_t offset, int origin) {
    OggSource& in = *static_cast<OggSource*>(source);
    const auto size = int64_t(in.bytes.size());
    int64_t to = offset;
    if (origin == SEEK_CUR) to += in.at;
    if (origin == SEEK_END) to += size;
    if (to < 0 || to > size) return -1;
    in.at = to;
    return 0;
}

// Returns what lets the decoder read from an OggSource as from a file.
static ov_callbacks CallsForMemory() {
    ov_callbacks calls{};
    calls.read_func = [](void* to, size_t size, size_t count, void* source) {
        return ReadFrom(source, to, size * count) / size;
    };
    calls.seek_func = SeekIn;
    calls.tell_func = [](void* source) { return long(static_cast<OggSource*>(source)->at); };
    return calls;
}

// Opens a piece of sound that lies in memory. A damaged one stays without a length. The decoder keeps the address of
// `source_`, so a reader can't be moved.
OggReader::OggReader(std::string_view bytes) : source_{bytes}, file_(std::make_unique<OggVorbis_File>()) {
    const bool isGood = ov_open_callbacks(&source_, file_.get(), nullptr, 0, CallsForMemory()) == 0;
    if (!isGood) {
        file_ = nullptr;
        return;
    }
    constexpr int kWhole = -1; // and not one of the pieces of which such a file may consist
    channels = ov_info(file_.get(), kWhole)->channels;
    length = std::max<int64_t>(0, ov_pcm_total(file_.get(), kWhole));
}

OggReader::~OggReader() {
    if (file_) ov_clear(file_.get());
}

// Decodes so many frames, or as many as are left. Returns how many there were.
int OggReader::Read(int16_t* to, int frames) {
    constexpr int kLittleEndian = 0, kBytesInSample = 2, kSigned = 1;
    int done = 0;
    while (file_ && done < frames) {
        int section = 0; // which the decoder tells, and nobody needs
        const int bytesLeft = (frames - done) * channels * kBytesInSample;
        const long read = ov_read(file_.get(), reinterpret_cast<char*>(to + done * channels), bytesLeft, kLittleEndian,
                                  kBytesInSample, kSigned, &section);
        if (read == OV_HOLE) continue; // a damaged page is left out
        if (read <= 0) break;
        done += int(read) / (channels * kBytesInSample);
    }
    return done;
}

void OggReader::Seek(int64_t frame) {
    if (file_) ov_pcm_seek(file_.get(), std::clamp<int64_t>(frame, 0, length));
}
