#include "engine/render/atlas_file.h"

#include "pictures.h"
#include "yaml.h"

#define STB_RECT_PACK_IMPLEMENTATION
#define STBRP_STATIC
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#include <nlohmann/json.hpp>
#include <stb/stb_rect_pack.h>
#pragma GCC diagnostic pop

#include <cstring>

namespace {
constexpr int kGap = AtlasFile::kGap;
constexpr int kLargestPage = 2048; // larger ones would take several frames to send to the graphics card

struct Picture {
    AtlasFile::Entry entry;
    std::string pixels;
    bool isPlaced = false; // on the page that is being packed
};

std::vector<Picture> ReadPictures(const std::vector<std::string>& parts) {
    for (const std::string& part : parts) Bundles::Open(part);
    std::vector<Picture> pictures;
    for (const std::string& name : Bundles::Names("sprite")) {
        const Json about = Bundles::ReadJson("sprite", name).value();
        Picture picture{{name}, Bundles::Read("sprite pixels", name).value()};
        AtlasFile::Entry& entry = picture.entry;
        entry.width = about["width"];
        entry.height = about["height"];
        entry.pivot = {about["pivot"][0], about["pivot"][1]};
        entry.picture = {about["picture"][0], about["picture"][1], about["picture"][2], about["picture"][3]};
        entry.pixelsPerUnit = about["pixelsPerUnit"];
        entry.unitScale = about["unitScale"];
        pictures.push_back(std::move(picture));
    }
    Bundles::CloseAll();
    return pictures;
}

// Places as many pictures as fit on a page of this size. Returns false when some are left.
bool PlaceAll(std::vector<Picture>& pictures, int width, int height) {
    std::vector<stbrp_node> nodes(static_cast<size_t>(width));
    std::vector<stbrp_rect> rects;
    for (const Picture& picture : pictures)
        rects.push_back({int(rects.size()), picture.entry.width + kGap, picture.entry.height + kGap, 0, 0, 0});
    stbrp_context context;
    stbrp_init_target(&context, width - kGap, height - kGap, nodes.data(), int(nodes.size()));
    const bool fits = stbrp_pack_rects(&context, rects.data(), int(rects.size()));
    for (const stbrp_rect& rect : rects) {
        Picture& picture = pictures[size_t(rect.id)];
        picture.isPlaced = rect.was_packed;
        picture.entry.x = rect.x + kGap;
        picture.entry.y = rect.y + kGap;
    }
    return fits;
}

// Places pictures on the smallest page that holds them all, or else on the largest one, and returns the page still
// without a picture.
AtlasFile LayOut(std::vector<Picture>& pictures) {
    int width = 64, height = 64, largest = kLargestPage;
    for (const Picture& picture : pictures)
        while (std::max(picture.entry.width, picture.entry.height) + 2 * kGap > largest) largest *= 2;
    while (!PlaceAll(pictures, width, height) && (width < largest || height < largest))
        (height < width ? height : width) *= 2;

    int used = 0;
    for (const Picture& picture : pictures)
        if (picture.isPlaced) used = std::max(used, picture.entry.y + picture.entry.height + kGap);
    constexpr int kStep = 1 << (AtlasFile::kSizes - 1); // so that each smaller size has whole pixels
    AtlasFile page;
    page.width = width;
    page.height = (used + kStep - 1) / kStep * kStep;
    page.pixels.resize(size_t(page.width) * size_t(page.height) * 4);
    return page;
}

// What reaches the edge of its sheet may be laid side by side: there the edge goes on a little, so that no gap shines
// through.
void Draw(const Picture& picture, AtlasFile& page) {
    const AtlasFile::Entry& entry = picture.entry;
    const Rect& sheet = entry.picture;
    const int more = kGap / 4;
    const int left = sheet.x == 0 ? -more : 0, top = sheet.y == 0 ? -more : 0;
    const int right = entry.width + (sheet.x + sheet.width <= float(entry.width) ? more : 0);
    const int bottom = entry.height + (sheet.y + sheet.height <= float(entry.height) ? more : 0);
    for (int y = top; y < bottom; ++y)
        for (int x = left; x < right; ++x) {
            const int fromX = std::clamp(x, 0, entry.width - 1), fromY = std::clamp(y, 0, entry.height - 1);
            std::memcpy(&page.pixels[size_t((entry.y + y) * page.width + entry.x + x) * 4],
                        &picture.pixels[size_t(fromY * entry.width + fromX) * 4], 4);
        }
    page.sprites.push_back(entry);
}
}

void PackAtlases(const std::string& name, const std::vector<std::string>& parts, BundleWriter& to) {
    std::vector<Picture> waiting = ReadPictures(parts);
    for (int number = 1; !waiting.empty(); ++number) {
        AtlasFile page = LayOut(waiting);
        for (const Picture& picture : waiting)
            if (picture.isPlaced) Draw(picture, page);
        page.Write(to, Join(name, "/", number));
        std::erase_if(waiting, [](const Picture& picture) { return picture.isPlaced; });
    }
}
