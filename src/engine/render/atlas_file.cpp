#include "engine/render/atlas_file.h"

#include "engine/data/fields.h"
#include "engine/log.h"

#include <nlohmann/json.hpp>

namespace {
std::vector<uint8_t> Halve(const std::vector<uint8_t>& pixels, int width, int height) {
    std::vector<uint8_t> half(pixels.size() / 4);
    size_t row = size_t(width) * 4;
    uint8_t* to = half.data();
    for (int y = 0; y < height; y += 2)
        for (int x = 0; x < width; x += 2) {
            const uint8_t* from = pixels.data() + size_t(y) * row + size_t(x) * 4;
            for (int i = 0; i < 4; ++i, ++from)
                *to++ = uint8_t((from[0] + from[4] + from[row] + from[row + 4] + 2) / 4);
        }
    return half;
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
    std::vector<uint8_t> smaller, size = pixels;
    for (int i = 1; i < kSizes; ++i) {
        size = Halve(size, width >> (i - 1), height >> (i - 1));
        smaller.insert(smaller.end(), size.begin(), size.end());
    }
    bundle.Add("atlas half", name, Text(smaller));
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

std::optional<std::string> AtlasFile::ReadPixels(std::string_view name, bool fullSize) {
    std::optional<std::string> half = Bundles::Read("atlas half", name);
    if (!half || !fullSize || !Bundles::Has("atlas full", name)) return half;
    std::optional<std::string> full = Bundles::Read("atlas full", name);
    if (!full) return half;
    return *full += *half;
}
