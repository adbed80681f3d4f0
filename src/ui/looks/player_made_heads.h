#pragma once
#include "engine/render/sprite.h"

#include <optional>

// A head that the player drew: a folder below "heads", beside the save file, with the pictures of
// WorkshopPanel::HEAD_NAMES and perhaps a "Skin.txt".
struct PlayerMadeHead {
    static constexpr size_t kNormal = 3; // the picture that is worn; a head without it doesn't count

    std::string name;                   // of its folder
    std::vector<Asset<Sprite>> sprites; // empty where a file is missing or unusable
    std::vector<std::string> files;     // the bytes of these sprites
    std::optional<Color> skinColor;
    bool isFemale = false;

    void ReadSkin(const std::string& text); // "red green blue" from 0 to 255, then " F" for a heroine
};

// Returns none for what is no picture or too large. The file may come from another player.
Asset<Sprite> MakeHeadSprite(const std::string& name, const std::string& file);

std::string PlayerMadeHeadsFolder();
std::vector<PlayerMadeHead> ReadPlayerMadeHeads(size_t most); // in the order of their folders' names
