#pragma once
#include "engine/data/fields.h"
#include "engine/render/texture.h"

class Atlas;

// A drawn picture, or a part of one, found by its name: "hero/hero/head".
class Sprite {
public:
    static constexpr const char* kKind = "sprite";
    std::string name;
    // In world units, y up, seen from the pivot. Transparent borders are cut off: `picture` is what was drawn on,
    // `area` what is left to draw.
    Rect picture, area;
    Rect uv{0, 0, 1, 1};   // of the area in its texture, 0 to 1 from the top left
    float unitScale = 100; // units of the drawing in one world unit: the picture's size in a menu is measured in them

    static const Sprite* Find(std::string_view name); // a checkered square when it is missing
    static bool Exists(std::string_view name);
    // Makes one from a texture, with the pivot in 0 to 1 from the bottom left. One of the same name is replaced.
    static const Sprite* Make(std::string name, const Ref<Texture>& texture, Vec2 pivot = {0.5f, 0.5f},
                              float unitScale = 100);

    Vec2 NativeSize() const { return Vec2(picture.width, picture.height) * unitScale; }

    // For the renderer.
    Texture* GetTexture() const; // null while its atlas is still being read
    Atlas* atlas = nullptr;
    Ref<Texture> texture;
};

// Pages of sprites. They are read when something on them is drawn, or ahead of that, in the background.
class Atlases {
public:
    // By the names the builder gave them, or the beginning of such names ("world1/").
    static void Load(std::string_view name);
    static void Unload(std::string_view name);
    static float Progress(std::string_view name); // 1 when all of it can be drawn
    static void SetFullSize(bool fullSize);       // false: half the width and height, for small machines

    // For the renderer.
    static void Upload(); // a stripe a frame
    static void FinishLoading();
    static void Clear();
};
