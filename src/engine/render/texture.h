#pragma once
#include "engine/math.h"
#include "engine/objects/ref.h"

#include <memory>
#include <span>
#include <vector>

// A picture that things are drawn with. The renderer owns it until Release. Colours are premultiplied, four bytes a
// pixel (red, green, blue, alpha), rows from the top down. Pixels wait in memory until something is really drawn, so
// all of this works without a graphics card.
class Texture : public Thing {
public:
    const int width, height;

    static Ref<Texture> Make(int width, int height, std::span<const uint8_t> pixels = {}); // clear without pixels
    // Replaces a part, such as a new letter on a page of glyphs.
    void Write(int x, int y, int partWidth, int partHeight, std::span<const uint8_t> pixels);
    void Release();

    // For the renderer.
    Texture(int width_, int height_);
    ~Texture() override;
    unsigned Handle(); // the OpenGL name; uploads waiting pixels first
    // For large textures: Reserve allocates `levels` sizes, each half the one before, and Fill uploads them in stripes.
    static Ref<Texture> MakeUnfilled(int width, int height);
    void Reserve(int levels);
    void Fill(int level, int y, int rows, const uint8_t* pixels);
    static void ReleaseAll();

protected:
    static Ref<Texture> Add(std::unique_ptr<Texture> texture);

private:
    unsigned handle_ = 0;
    std::vector<uint8_t> waiting_;
};

// A texture that cameras draw into.
class RenderTexture final : public Texture {
public:
    static Ref<RenderTexture> Make(int width, int height);

    // For the renderer.
    using Texture::Texture;
    ~RenderTexture() override;
    unsigned Target(); // the frame buffer to draw into

private:
    unsigned target_ = 0;
};
