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

// Returns the most pixels that a page may have to a side. One huge picture makes room for itself.
int LargestPage(const std::vector<Picture>& pictures) {
    int largest = kLargestPage;
    for (const Picture& picture : pictures)
        while (std::max(picture.entry.width, picture.entry.height) + 2 * kGap > largest) largest *= 2;
    return largest;
}

// Returns how much of the page's height the placed pictures need.
int UsedHeight(const std::vector<Picture>& pictures) {
    int lowest = 0;
    for (const Picture& picture : pictures)
        if (picture.isPlaced) lowest = std::max(lowest, picture.entry.y + picture.entry.height + kGap);
    constexpr int kStep = 1 << (AtlasFile::kSizes - 1); // so that each smaller size has whole pixels
    return (lowest + kStep - 1) / kStep * kStep;
}

// Places pictures on the smallest page that holds them all, or else on the largest one, and returns the page still
// without a picture.
AtlasFile LayOut(std::vector<Picture>& pictures) {
    const int largest = LargestPage(pictures);
    int width = 64, height = 64;
    while (!PlaceAll(pictures, width, height)) {
        const bool isLargest = width >= largest && height >= largest;
        if (isLargest) break; // the rest goes on the next page
        if (height < width)
            height *= 2;
        else
            width *= 2;
    }
    AtlasFile page;
    page.width = width;
    page.height = UsedHeight(pictures);
    page.pixels.resize(size_t(page.width) * size_t(page.height) * 4);
    return page;
}

// What reaches the edge of its sheet may be laid side by side: there the edge goes on a little, so that no gap shines
// through.
void Draw(const Picture& picture, AtlasFile& page) {
    constexpr int kMore = kGap / 4; // pixels beyond an edge
    const AtlasFile::Entry& entry = picture.entry;
    const Rect& sheet = entry.picture; // as seen from the picture
    const bool reachesLeft = sheet.x == 0, reachesRight = sheet.x + sheet.width <= float(entry.width);
    const bool reachesTop = sheet.y == 0, reachesBottom = sheet.y + sheet.height <= float(entry.height);
    const int left = reachesLeft ? -kMore : 0, right = entry.width + (reachesRight ? kMore : 0);
    const int top = reachesTop ? -kMore : 0, bottom = entry.height + (reachesBottom ? kMore : 0);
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
