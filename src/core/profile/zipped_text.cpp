#include "core/profile/storage_module.h"

#include <zlib.h>

namespace {
constexpr size_t kMostUnpacked = 16 << 20; // bytes; a run with all its rooms takes a few million
constexpr int kGzip = 15 + 16;             // the largest window, and gzip's header around it
constexpr int kUsualMemory = 8;

constexpr char kDigits[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// What each character stands for; -1 for those that are no digits.
constexpr std::array<int8_t, 256> kValuesOfDigits = [] {
    std::array<int8_t, 256> values{};
    values.fill(-1);
    for (int8_t i = 0; i < 64; ++i) values[uint8_t(kDigits[i])] = i;
    return values;
}();

// Each digit holds 6 bits, so three bytes become four digits. The last four are filled up with "=".
std::string ToBase64(std::string_view bytes) {
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    uint32_t bits = 0;
    int waiting = 0; // the last ones of `bits`, which aren't in the text yet
    for (char byte : bytes) {
        bits = bits << 8 | uint8_t(byte);
        waiting += 8;
        while (waiting >= 6) {
            waiting -= 6;
            text += kDigits[bits >> waiting & 63];
        }
    }
    if (waiting > 0) text += kDigits[bits << (6 - waiting) & 63];
    text.resize((text.size() + 3) / 4 * 4, '=');
    return text;
}

// Returns the bytes that ToBase64 has written as text: each four digits hold three of them.
std::string FromBase64(std::string_view text) {
    if (text.size() % 4 != 0) throw GameError("a packed text was cut off");
    constexpr int kMostFilledUp = 2; // "=" at the end
    for (int i = 0; i < kMostFilledUp && text.ends_with('='); ++i) text.remove_suffix(1);
    std::string bytes;
    bytes.reserve(text.size() * 3 / 4);
    uint32_t bits = 0;
    int waiting = 0; // the last ones of `bits`, which aren't a whole byte yet
    for (char digit : text) {
        const int value = kValuesOfDigits[uint8_t(digit)];
        if (value < 0) throw GameError("this is no packed text");
        bits = bits << 6 | uint32_t(value); // those that were written before fall out at the top
        waiting += 6;
        if (waiting >= 8) {
            waiting -= 8;
            bytes += char(bits >> waiting);
        }
    }
    return bytes;
}

// Turns a text into the bytes that zlib reads from and writes to.
Bytef* Bytes(const char* text) {
    return reinterpret_cast<Bytef*>(const_cast<char*>(text));
}
}

// Packs a text with gzip, and writes the result in letters and digits, so that it can stand in a line of text.
std::string StorageModule::Zip(std::string_view str) {
    z_stream stream{};
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, kGzip, kUsualMemory, Z_DEFAULT_STRATEGY) != Z_OK)
        throw GameError("a text could not be packed");
    std::string packed(deflateBound(&stream, str.size()), '\0');
    stream.next_in = Bytes(str.data());
    stream.avail_in = uInt(str.size());
    stream.next_out = Bytes(packed.data());
    stream.avail_out = uInt(packed.size());
    deflate(&stream, Z_FINISH); // can't fail, because there is room for the longest result
    packed.resize(stream.total_out);
    deflateEnd(&stream);
    return ToBase64(packed);
}

// Returns the text that Zip has packed. Throws for any other, and for one that would fill the memory.
std::string StorageModule::Unzip(std::string_view str) {
    if (str.empty()) return "";
    std::string packed = FromBase64(str), text;
    z_stream stream{};
    if (inflateInit2(&stream, kGzip) != Z_OK) throw GameError("a text could not be unpacked");
    stream.next_in = Bytes(packed.data());
    stream.avail_in = uInt(packed.size());
    int state = Z_OK;
    while (state == Z_OK && text.size() < kMostUnpacked) {
        char block[4096];
        stream.next_out = Bytes(block);
        stream.avail_out = sizeof block;
        state = inflate(&stream, Z_NO_FLUSH);
        text.append(block, sizeof block - stream.avail_out);
    }
    inflateEnd(&stream);
    if (state != Z_STREAM_END) throw GameError("a packed text is damaged or too long");
    return text;
}
