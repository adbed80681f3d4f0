#pragma once
#include "engine/data/fields.h"
#include "engine/render/texture.h"

struct Atlas;

// A drawn picture, or a part of one, found by its name: "hero/hero/head".
class Sprite {
public:
    static constexpr const char* kKind = "sprite";
    std::string name;
    // In world units, y up, seen from the pivot. Transparent borders are cut off: `picture` is what was drawn on,
    // `area` what is left to draw.
    Rect picture{-0.5f, -0.5f, 1, 1}, area = picture;
    Rect uv{0, 0, 1, 1}; // of the area in its texture, from the top left
    // Of a large drawing, which of so many columns and rows of equal parts aren't clear: a bit each, from the top left.
    // Only these are drawn.
    static constexpr int kParts = 8;
    uint64_t drawnParts = ~uint64_t();
    bool isOpaque = false; // a large drawing through which nothing shines
    float unitScale = 100; // units of the drawing in one world unit: a menu shows the picture in its drawn size

    static const Sprite* Find(std::string_view name); // a checkered square when it is missing
    static bool Exists(std::string_view name);
    // Makes one from a texture, with the pivot in 0 to 1 from the bottom left. One of the same name is replaced.
    static const Sprite* Make(std::string_view name, const Ref<Texture>& texture, Vec2 pivot = {0.5f, 0.5f},
                              float unitScale = 100);

    Vec2 NativeSize() const { return Vec2(picture.width, picture.height) * unitScale; }

    Texture* GetTexture() const; // null while the atlas is loading; the first call starts the load
    Atlas* atlas = nullptr;
    Ref<Texture> texture; // set for a sprite that was made from a texture
};

// Sheets of sprites. One is read when something on it is drawn, or ahead of that, in the background.
class Atlases {
public:
    // These act on all atlases whose names begin with `name`. Without a window nothing is loaded ahead.
    static void Load(std::string_view name);
    static void Unload(std::string_view name);
    static float Progress(std::string_view name); // 1 when all of them can be drawn
    // Of the width and height in which they were drawn: 4 quarters, 3, or 2 for small machines. Those that are in use
    // are read anew, and drawn in their former size until then.
    static void SetSize(int quarters);

    // For the renderer.
    // In each frame: sends one stripe of what has been read to the graphics card, or all of it when the picture waits
    // for it. Then it begins to read what comes next.
    static void GoOnLoading(bool isWaitedFor);
    static bool WasAnyMissed(); // a sprite was drawn while its atlas was being read
    static void ForgetMissed();
    static void SetPatient(bool patient); // true loads atlases synchronously, for screenshots
    static void Clear();
};
