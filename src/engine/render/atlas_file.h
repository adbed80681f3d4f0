#pragma once
#include "engine/data/bundle.h"
#include "engine/math.h"

// An atlas as the content builder writes it and the game reads it. In a bundle it is three entries: the list of its
// sprites (kind "atlas"), the pixels in full size ("atlas full") and those of all smaller sizes ("atlas half").
struct AtlasFile {
    struct Entry {
        std::string name;                        // folder/file/part
        int x = 0, y = 0, width = 0, height = 0; // what is left of the picture after cutting off its clear borders
        // The point about which it turns and the whole uncut picture: pixels, y down, from the top left corner of the
        // rectangle above. Both may lie outside it.
        Vec2 pivot;
        Rect picture;
        float pixelsPerUnit = 100; // pixels in one world unit
        float unitScale = 100;     // units of the drawing in one world unit
    };
    static constexpr int kGap = 8; // clear pixels between two sprites: else neighbours shine through from afar

    int width = 0, height = 0; // multiples of the largest reduction, 16
    std::vector<Entry> sprites;
    std::vector<uint8_t> pixels; // premultiplied red, green, blue, alpha; rows from the top

    // Makes the smaller sizes and adds everything to the bundle.
    void Write(BundleWriter& bundle, const std::string& name) const;
    // Reads the list of sprites, without pixels; nothing when it is missing or damaged.
    static std::optional<AtlasFile> Read(std::string_view name);

    struct Pixels {
        int width, height, levels;
        std::string bytes; // of one size after the other, each half the one before
    };
    // Reads an atlas of that full size so that it has so many quarters of the width and height: 4, 3 or 2. Bundles for
    // small machines hold no more than 2, so those are all that comes from them.
    static std::optional<Pixels> ReadPixels(std::string_view name, int width, int height, int quarters);
    static constexpr int kSizes = 5; // full, half, ... a sixteenth
};
