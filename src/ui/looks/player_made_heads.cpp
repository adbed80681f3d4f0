#include "ui/looks/player_made_heads.h"

#include "engine/data/files.h"
#include "engine/log.h"
#include "ui/looks/workshop_panel.h"

#include <filesystem>
#include <png.h>
#include <sstream>

namespace {
constexpr uintmax_t kLargestHeadFile = 512 * 1024; // bytes
constexpr unsigned kLongestHeadSide = 512;         // pixels
constexpr float kHeadSide = 1.3f;                  // world units, of the picture's longer side
constexpr Vec2 kNeck{0.45f, 0.08f};                // from the picture's lower left corner

// Returns nothing for what is missing or too large.
std::string ReadSmallFile(const std::filesystem::path& path) {
    std::error_code error;
    const bool isFile = std::filesystem::is_regular_file(path, error);
    if (!isFile || std::filesystem::file_size(path, error) > kLargestHeadFile) return {};
    return ReadFile(path).value_or("");
}

// Textures hold each colour multiplied by how solid the pixel is.
void MultiplyByAlpha(std::vector<uint8_t>& pixels) {
    for (size_t i = 0; i < pixels.size(); i += 4) {
        const int alpha = pixels[i + 3];
        for (size_t channel = i; channel < i + 3; ++channel) pixels[channel] = uint8_t(pixels[channel] * alpha / 255);
    }
}

// Returns none for what is no picture or too large.
Ref<Texture> DecodeHead(const std::string& file) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, file.data(), file.size())) return {};
    if (std::max(image.width, image.height) > kLongestHeadSide) {
        png_image_free(&image);
        return {};
    }
    image.format = PNG_FORMAT_RGBA;
    std::vector<uint8_t> pixels(PNG_IMAGE_SIZE(image));
    if (!png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr)) return {};
    MultiplyByAlpha(pixels);
    return Texture::Make(int(image.width), int(image.height), pixels);
}

// In the order of their names. Without a folder for heads there are none.
std::vector<std::filesystem::path> FindHeadFolders() {
    std::vector<std::filesystem::path> found;
    std::error_code error;
    std::filesystem::directory_iterator entry(PlayerMadeHeadsFolder(), error);
    while (!error && entry != std::filesystem::directory_iterator()) {
        found.push_back(entry->path());
        entry.increment(error);
    }
    std::ranges::sort(found);
    return found;
}

// Reads a head's pictures and its skin. What is missing stays empty.
PlayerMadeHead ReadHead(const std::filesystem::path& folder) {
    PlayerMadeHead head{.name = folder.filename().string()};
    for (const char* name : WorkshopPanel::HEAD_NAMES) {
        const std::string file = ReadSmallFile(folder / name);
        head.sprites.push_back(MakeHeadSprite(Join("heads/", head.name, "/", name), file));
        head.files.push_back(head.sprites.back() ? file : "");
    }
    head.ReadSkin(ReadSmallFile(folder / "Skin.txt"));
    return head;
}
}

// Returns none for what is no picture. All heads are equally large, however many pixels they have.
Asset<Sprite> MakeHeadSprite(const std::string& name, const std::string& file) {
    const Ref<Texture> texture = DecodeHead(file);
    if (!texture) return {};
    return Sprite::Make(name, texture, kNeck, float(std::max(texture->width, texture->height)) / kHeadSide);
}

// Reads "red green blue" from 0 to 255, then " F" for a heroine.
void PlayerMadeHead::ReadSkin(const std::string& text) {
    std::istringstream fields(text);
    int red = 0, green = 0, blue = 0;
    fields >> red >> green >> blue;
    const bool isColor = fields && std::min({red, green, blue}) >= 0 && std::max({red, green, blue}) <= 255;
    if (!isColor) return;
    skinColor = Color{float(red) / 255, float(green) / 255, float(blue) / 255};
    std::string gender;
    fields >> gender;
    isFemale = gender == "F";
}

std::string PlayerMadeHeadsFolder() {
    return folders::Saves() + "/heads";
}

// Reads the heads that the player made, up to as many as can be shown. One without its normal face is left out.
std::vector<PlayerMadeHead> ReadPlayerMadeHeads(size_t most) {
    std::vector<PlayerMadeHead> heads;
    for (const std::filesystem::path& folder : FindHeadFolders()) {
        if (heads.size() == most) break;
        PlayerMadeHead head = ReadHead(folder);
        if (head.sprites[PlayerMadeHead::kNormal])
            heads.push_back(std::move(head));
        else
            LogWarning(folder.string(), " needs a Head_Normal.png of at most 512 by 512 pixels and 512 KB.");
    }
    return heads;
}
