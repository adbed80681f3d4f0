#include "engine/render/texture.h"

#include <GLES3/gl3.h>

namespace {
std::vector<std::unique_ptr<Texture>> textures;

size_t Bytes(int width, int height) {
    return size_t(width) * size_t(height) * 4;
}
}

Texture::Texture(int width_, int height_) : width(std::max(width_, 1)), height(std::max(height_, 1)) {}

Texture::~Texture() {
    if (handle_) glDeleteTextures(1, &handle_);
}

Ref<Texture> Texture::Make(int width, int height, std::span<const uint8_t> pixels) {
    auto texture = std::make_unique<Texture>(width, height);
    texture->waiting_.resize(Bytes(texture->width, texture->height));
    if (!pixels.empty()) texture->Write(0, 0, width, height, pixels);
    return Add(std::move(texture));
}

Ref<Texture> Texture::MakeUnfilled(int width, int height) {
    return Add(std::make_unique<Texture>(width, height));
}

Ref<Texture> Texture::Add(std::unique_ptr<Texture> texture) {
    textures.push_back(std::move(texture));
    return textures.back().get();
}

// Changes a part of the texture: on the graphics card or, before it is there, in the memory where it waits.
void Texture::Write(int x, int y, int partWidth, int partHeight, std::span<const uint8_t> pixels) {
    const bool isWithin =
        x >= 0 && y >= 0 && partWidth >= 0 && partHeight >= 0 && x + partWidth <= width && y + partHeight <= height;
    if (!isWithin || pixels.size() < Bytes(partWidth, partHeight))
        throw GameError("pixels that don't fit into their texture");
    if (handle_) {
        glBindTexture(GL_TEXTURE_2D, handle_);
        glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, partWidth, partHeight, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
        return;
    }
    for (int row = 0; row < partHeight; ++row)
        std::copy_n(pixels.data() + Bytes(partWidth, row), Bytes(partWidth, 1),
                    waiting_.data() + Bytes(width, y + row) + Bytes(x, 1));
}

void Texture::Release() {
    std::erase_if(textures, [this](const auto& texture) { return texture.get() == this; });
}

void Texture::ReleaseAll() {
    textures.clear();
}

// Sends the texture to the graphics card when it is first drawn, and returns the card's number for it.
unsigned Texture::Handle() {
    if (handle_) return handle_;
    constexpr int kOnlyFullSize = 1;
    Reserve(kOnlyFullSize);
    if (!waiting_.empty()) Fill(0, 0, height, waiting_.data());
    std::vector<uint8_t>().swap(waiting_); // assigning an empty one would keep the memory
    return handle_;
}

// Makes room on the graphics card for so many sizes, each half the one before.
void Texture::Reserve(int levels) {
    glGenTextures(1, &handle_);
    glBindTexture(GL_TEXTURE_2D, handle_);
    glTexStorage2D(GL_TEXTURE_2D, levels, GL_RGBA8, width, height);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, levels > 1 ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
}

void Texture::Fill(int level, int y, int rows, const uint8_t* pixels) {
    glBindTexture(GL_TEXTURE_2D, handle_);
    glTexSubImage2D(GL_TEXTURE_2D, level, 0, y, std::max(width >> level, 1), rows, GL_RGBA, GL_UNSIGNED_BYTE, pixels);
}

Ref<RenderTexture> RenderTexture::Make(int width, int height) {
    return Ref<RenderTexture>::Trusted(Add(std::make_unique<RenderTexture>(width, height)).Get());
}

RenderTexture::~RenderTexture() {
    if (target_) glDeleteFramebuffers(1, &target_);
}

// Returns the card's number for drawing into the texture. The first call makes it, and clears the texture. What is
// bound after this is uncertain, so whoever draws binds it.
unsigned RenderTexture::Target() {
    if (target_) return target_;
    const unsigned picture = Handle();
    glGenFramebuffers(1, &target_);
    glBindFramebuffer(GL_FRAMEBUFFER, target_);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, picture, 0);
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
    return target_;
}
