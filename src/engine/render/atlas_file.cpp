#include "engine/render/atlas_file.h"

#include "engine/data/fields.h"
#include "engine/log.h"

#include <nlohmann/json.hpp>

namespace {
// Mixes every two by two pixels into one. An odd last row or column is left out.
std::string Halve(std::string_view pixels, int width, int height) {
    std::string half(size_t(width / 2) * size_t(height / 2) * 4, 0);
    const size_t bytesInRow = size_t(width) * 4;
    char* to = half.data();
    for (int y = 0; y + 1 < height; y += 2)
        for (int x = 0; x + 1 < width; x += 2) {
            const auto* upper =
                reinterpret_cast<const uint8_t*>(pixels.data()) + size_t(y) * bytesInRow + size_t(x) * 4;
            const auto* lower = upper + bytesInRow;
            for (int color = 0; color < 4; ++color) {
                const int sum = upper[color] + upper[color + 4] + lower[color] + lower[color + 4];
                *to = char((sum + 2) / 4);
                ++to;
            }
        }
    return half;
}

// Returns four times the mixture, which stays a whole number that way.
int MixQuarters(int first, int second, int quartersOfSecond) {
    return first * (4 - quartersOfSecond) + second * quartersOfSecond;
}

// Two neighbours in a row or column, of which a new pixel is mixed.
struct Neighbours {
    size_t first;
    int quartersOfSecond;
};

// Three pixels take the place of every four. The first one is mostly the first old one, the middle one half of the two
// in the middle, and the last one mostly the last.
Neighbours FindNeighbours(int newPixel) {
    const int group = newPixel / 3, inGroup = newPixel % 3;
    return {size_t(group * 4 + inGroup), inGroup + 1};
}

// Returns the picture with three quarters of its width and height.
std::string ShrinkToThreeQuarters(std::string_view pixels, int width, int height) {
    const int newWidth = width / 4 * 3, newHeight = height / 4 * 3;
    std::string smaller(size_t(newWidth) * size_t(newHeight) * 4, 0);
    const size_t bytesInRow = size_t(width) * 4;
    char* to = smaller.data();
    for (int y = 0; y < newHeight; ++y) {
        const Neighbours rows = FindNeighbours(y);
        for (int x = 0; x < newWidth; ++x) {
            const Neighbours columns = FindNeighbours(x);
            const auto* upper =
                reinterpret_cast<const uint8_t*>(pixels.data()) + rows.first * bytesInRow + columns.first * 4;
            const auto* lower = upper + bytesInRow;
            for (int color = 0; color < 4; ++color) {
                const int above = MixQuarters(upper[color], upper[color + 4], columns.quartersOfSecond);
                const int below = MixQuarters(lower[color], lower[color + 4], columns.quartersOfSecond);
                const int sixteenths = MixQuarters(above, below, rows.quartersOfSecond);
                *to = char((sixteenths + 8) / 16); // rounded
                ++to;
            }
        }
    }
    return smaller;
}

// `sizes` holds one picture. Appends ever smaller ones, each half the one before, until there are `count` in all.
void AddHalves(std::string& sizes, int width, int height, int count) {
    std::string last = sizes;
    for (int i = 1; i < count; ++i) {
        last = Halve(last, width, height);
        sizes += last;
        width /= 2;
        height /= 2;
    }
}

std::string_view Text(const std::vector<uint8_t>& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Bundles hold no such size, so it is made from the full one.
AtlasFile::Pixels MakeThreeQuarters(std::string_view full, int width, int height) {
    AtlasFile::Pixels pixels{width / 4 * 3, height / 4 * 3, AtlasFile::kSizes,
                             ShrinkToThreeQuarters(full, width, height)};
    AddHalves(pixels.bytes, pixels.width, pixels.height, pixels.levels);
    return pixels;
}

// Reads half the full size, with all smaller ones behind it.
std::optional<AtlasFile::Pixels> ReadHalf(std::string_view name, int width, int height) {
    std::optional<std::string> bytes = Bundles::Read("atlas half", name);
    if (!bytes) return std::nullopt;
    return AtlasFile::Pixels{width / 2, height / 2, AtlasFile::kSizes - 1, std::move(*bytes)};
}
}

// Stores the list of sprites, the pixels in full size, which small machines do without, and all smaller sizes together.
void AtlasFile::Write(BundleWriter& bundle, const std::string& name) const {
    constexpr int kMultiple = 1 << (kSizes - 1); // so that it can be halved for each smaller size
    const bool canBeHalved = width > 0 && height > 0 && width % kMultiple == 0 && height % kMultiple == 0;
    const bool hasAllPixels = pixels.size() == size_t(width) * size_t(height) * 4;
    if (!canBeHalved || !hasAllPixels)
        throw GameError(
            Join("atlas ", name, ": the size must be a multiple of ", kMultiple, " and have all its pixels"));

    Json list = Json::array(); // `Read` takes them in the same order
    for (const Entry& s : sprites)
        list.push_back({s.name, s.x, s.y, s.width, s.height, s.pivot.x, s.pivot.y, s.picture.x, s.picture.y,
                        s.picture.width, s.picture.height, s.pixelsPerUnit, s.unitScale});
    bundle.Add("atlas", name, Json{{"width", width}, {"height", height}, {"sprites", list}});
    bundle.Add("atlas full", name, Text(pixels));
    std::string halfAndSmaller = Halve(Text(pixels), width, height);
    AddHalves(halfAndSmaller, width / 2, height / 2, kSizes - 1);
    bundle.Add("atlas half", name, std::string_view(halfAndSmaller));
}

// Reads the list of sprites. Their pixels are large, and come from ReadPixels when they are needed.
std::optional<AtlasFile> AtlasFile::Read(std::string_view name) {
    std::optional<Json> json = Bundles::ReadJson("atlas", name);
    if (!json) return std::nullopt;
    try {
        AtlasFile file;
        file.width = json->at("width");
        file.height = json->at("height");
        for (const Json& s : json->at("sprites")) // in the order in which `Write` lists the values
            file.sprites.push_back({s.at(0), s.at(1), s.at(2), s.at(3), s.at(4), Vec2(s.at(5), s.at(6)),
                                    Rect(s.at(7), s.at(8), s.at(9), s.at(10)), s.at(11), s.at(12)});
        return file;
    } catch (const Json::exception& error) {
        LogError("The atlas '", name, "' can't be read: ", error.what());
        return std::nullopt;
    }
}

// Reads the pixels in 4, 3 or 2 quarters of the full width and height, with all smaller sizes behind them. Bundles for
// small machines lack the full size, so there it is always 2.
std::optional<AtlasFile::Pixels> AtlasFile::ReadPixels(std::string_view name, int width, int height, int quarters) {
    const bool isHalfEnough = quarters <= 2;
    if (isHalfEnough || !Bundles::Has("atlas full", name)) return ReadHalf(name, width, height);
    std::optional<std::string> full = Bundles::Read("atlas full", name);
    if (!full) return ReadHalf(name, width, height); // the full size is damaged
    if (quarters == 3) return MakeThreeQuarters(*full, width, height);

    const std::optional<Pixels> smaller = ReadHalf(name, width, height);
    if (!smaller) return std::nullopt;
    return Pixels{width, height, kSizes, std::move(*full) + smaller->bytes};
}
