#include "engine/audio/ogg.h"

#include <vorbis/vorbisfile.h>

#include <algorithm>
#include <cstring>

OggReader::OggReader(std::string_view bytes) : source_{bytes}, file_(std::make_unique<OggVorbis_File>()) {
    ov_callbacks calls{};
    calls.read_func = [](void* to, size_t size, size_t count, void* from) {
        auto& source = *static_cast<Source*>(from);
        size_t taken = std::min(size * count, source.bytes.size() - size_t(source.at));
        std::memcpy(to, source.bytes.data() + source.at, taken);
        source.at += int64_t(taken);
        return taken / size;
    };
    calls.seek_func = [](void* from, ogg_int64_t offset, int origin) {
        auto& source = *static_cast<Source*>(from);
        auto size = int64_t(source.bytes.size());
        int64_t to = offset + (origin == SEEK_CUR ? source.at : origin == SEEK_END ? size : 0);
        if (to < 0 || to > size) return -1;
        source.at = to;
        return 0;
    };
    calls.tell_func = [](void* from) { return long(static_cast<Source*>(from)->at); };
    if (ov_open_callbacks(&source_, file_.get(), nullptr, 0, calls) != 0) {
        file_ = nullptr;
        return;
    }
    channels = ov_info(file_.get(), -1)->channels;
    length = std::max<int64_t>(0, ov_pcm_total(file_.get(), -1));
}

OggReader::~OggReader() {
    if (file_) ov_clear(file_.get());
}

int OggReader::Read(int16_t* to, int frames) {
    int done = 0;
    while (file_ && done < frames) {
        int section = 0;
        int bytesLeft = (frames - done) * channels * 2;
        long read = ov_read(file_.get(), reinterpret_cast<char*>(to + done * channels), bytesLeft, 0, 2, 1, &section);
        if (read == OV_HOLE) continue; // a damaged page is left out
        if (read <= 0) break;
        done += int(read) / (channels * 2);
    }
    return done;
}

void OggReader::Seek(int64_t frame) {
    if (file_) ov_pcm_seek(file_.get(), std::clamp<int64_t>(frame, 0, length));
}
