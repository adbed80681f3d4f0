#include "engine/render/atlas_file.h"

#include "engine/data/fields.h"
#include "engine/log.h"

#include <nlohmann/json.hpp>

namespace {
// An odd last row or column is left out.
std::string Halve(std::string_view pixels, int width, int height) {
    std::string half(size_t(width / 2) * size_t(height / 2) * 4, 0);
    const size_t row = size_t(width) * 4;
    char* to = half.data();
    for (int y = 0; y + 1 < height; y += 2)
        for (int x = 0; x + 1 < width; x += 2) {
            const auto* from = reinterpret_cast<const uint8_t*>(pixels.data()) + size_t(y) * row + size_t(x) * 4;
            for (int i = 0; i < 4; ++i, ++from) *to++ = char((from[0] + from[4] + from[row] + from[row + 4] + 2) / 4);
        }
    return half;
}

// Every four by four pixels become three by three. Each of these lies on two of the four, in both directions.
std::string TakeThreeQuarters(std::string_view pixels, int width, int height) {
    std::string smaller(size_t(width / 4 * 3) * size_t(height / 4 * 3) * 4, 0);
    const size_t row = size_t(width) * 4;
    char* to = smaller.data();
    for (int y = 0; y < height / 4 * 3; ++y)
        for (int x = 0; x < width / 4 * 3; ++x) {
            const int right = x % 3 + 1, below = y % 3 + 1; // quarters of the second pixel
            const auto* from =
                reinterpret_cast<const uint8_t*>(pixels.data()) + size_t(y + y / 3) * row + size_t(x + x / 3) * 4;
            for (int i = 0; i < 4; ++i, ++from) {
                const int upper = from[0] * (4 - right) + from[4] * right;
                const int lower = from[row] * (4 - right) + from[row + 4] * right;
                *to++ = char((upper * (4 - below) + lower * below + 8) / 16);
            }
        }
    return smaller;
}

// Appends ever smaller sizes until there are so many.
void AddHalves(std::string& sizes, int width, int height, int count) {
    std::string size = sizes;
    for (int i = 1; i < count; ++i, width /= 2, height /= 2) sizes += size = Halve(size, width, height);
}

std::string_view Text(const std::vector<uint8_t>& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}
}

void AtlasFile::Write(BundleWriter& bundle, const std::string& name) const {
    constexpr int kMultiple = 1 << (kSizes - 1);
    if (width <= 0 || height <= 0 || width % kMultiple || height % kMultiple ||
        pixels.size() != size_t(width) * size_t(height) * 4)
        throw GameError(
            Join("atlas ", name, ": the size must be a multiple of ", kMultiple, " and have all its pixels"));
    Json list = Json::array();
    for (const Entry& s : sprites)
        list.push_back({s.name, s.x, s.y, s.width, s.height, s.pivot.x, s.pivot.y, s.picture.x, s.picture.y,
                        s.picture.width, s.picture.height, s.pixelsPerUnit, s.unitScale});
    bundle.Add("atlas", name, Json{{"width", width}, {"height", height}, {"sprites", list}});
    bundle.Add("atlas full", name, Text(pixels));
    std::string half = Halve(Text(pixels), width, height);
    AddHalves(half, width / 2, height / 2, kSizes - 1);
    bundle.Add("atlas half", name, std::string_view(half));
}

std::optional<AtlasFile> AtlasFile::Read(std::string_view name) {
    std::optional<Json> json = Bundles::ReadJson("atlas", name);
    if (!json) return std::nullopt;
    try {
        AtlasFile file;
        file.width = json->at("width");
        file.height = json->at("height");
        for (const Json& s : json->at("sprites"))
            file.sprites.push_back({s.at(0), s.at(1), s.at(2), s.at(3), s.at(4), Vec2(s.at(5), s.at(6)),
                                    Rect(s.at(7), s.at(8), s.at(9), s.at(10)), s.at(11), s.at(12)});
        return file;
    } catch (const Json::exception& error) {
        LogError("The atlas '", name, "' can't be read: ", error.what());
        return std::nullopt;
    }
}

std::optional<AtlasFile::Pixels> AtlasFile::ReadPixels(std::string_view name, int width, int height, int quarters) {
    const bool wantsMoreThanHalf = quarters > 2;
    std::optional<std::string> full; // bundles for small machines don't have it
    if (wantsMoreThanHalf && Bundles::Has("atlas full", name)) full = Bundles::Read("atlas full", name);

    if (full && quarters == 3) {
        Pixels pixels{width / 4 * 3, height / 4 * 3, kSizes, TakeThreeQuarters(*full, width, height)};
        AddHalves(pixels.bytes, pixels.width, pixels.height, kSizes);
        return pixels;
    }
    std::optional<std::string> halfAndSmaller = Bundles::Read("atlas half", name);
    if (!halfAndSmaller) return std::nullopt;
    if (!full) return Pixels{width / 2, height / 2, kSizes - 1, std::move(*halfAndSmaller)};
    *full += *halfAndSmaller;
    return Pixels{width, height, kSizes, std::move(*full)};
}
