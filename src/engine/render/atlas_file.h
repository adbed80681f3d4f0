#pragma once
#include "engine/data/bundle.h"
#include "engine/math.h"

// An atlas as the content builder writes it and the game reads it. In a bundle it is three entries: the list of its
// sprites (kind "atlas"), the pixels in full size, and those of all smaller sizes (kinds "atlas full", "atlas half").
struct AtlasFile {
    struct Entry {
        std::string name;        // folder/file/part
        int x, y, width, height; // its pixels, from the top left; keep kGap free pixels between two sprites
        Vec2 pivot;              // in pixels, from the top left of the cut rectangle; may lie outside it
        Rect picture;            // the whole picture before it was cut: pixels, y down, from that same corner
        float pixelsPerUnit;     // pixels in one world unit
        float unitScale = 100;   // units of the drawing in one world unit
    };
    static constexpr int kGap = 4; // else neighbours shine through in the smaller sizes

    int width = 0, height = 0; // multiples of 16
    std::vector<Entry> sprites;
    std::vector<uint8_t> pixels; // premultiplied red, green, blue, alpha; rows from the top

    // Makes the smaller sizes and adds everything to the bundle.
    void Write(BundleWriter& bundle, const std::string& name) const;
    // Reads the list of sprites, without pixels. False when it is missing or damaged.
    bool ReadSprites(std::string_view name);
    // One string of pixels for each size from `first` on, each half the one before. Safe on any thread.
    static std::vector<std::string> ReadPixels(std::string_view name, int width, int height, int first);
};
