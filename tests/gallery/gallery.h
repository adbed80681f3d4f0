#pragma once
#include "game_bench.h"

// Contact sheets of the game's content, for people to look at:
//
//     build/tests/torvex_gallery FOLDER [SHEETS [WORD]]
//
// draws all sheets, or those of one name, or on these only what has WORD in its name. A new kind is one file:
//
//     GALLERY(enemies) {
//         GameBench game;
//         ...
//         Sheet sheet("enemies");
//         for (const std::string& name : names)
//             if (IsWanted(name)) sheet.Add(Shoot({-4, -1, 8, 8}, 30, name));
//     }
struct Image2D {
    int width = 0, height = 0;
    std::vector<uint8_t> pixels; // red, green, blue, alpha; rows from the top

    void Paste(const Image2D& other, int left, int top); // grows as needed, on white
};

bool IsWanted(std::string_view name);

// A part of the world as it is now, without the HUD, with a caption in its upper left corner.
Image2D Shoot(Rect view, float pixelsPerUnit, const std::string& caption = "");
Image2D ShootScreen(float scale = 0.5f); // what the player sees

// Lays pictures out line by line. It is saved when it goes, as several files if it grew long.
class Sheet {
public:
    explicit Sheet(std::string name) : name_(std::move(name)) {}
    ~Sheet() { Save(); }
    void Add(const Image2D& picture);

private:
    void Save();

    std::string name_;
    Image2D page_;
    int left_ = 0, top_ = 0, saved_ = 0;
};

bool RegisterGallery(const char* name, void (*draw)());
#define GALLERY(name)                                                                                                  \
    static void DrawGallery_##name();                                                                                  \
    static const bool isRegistered_##name = RegisterGallery(#name, DrawGallery_##name);                                \
    static void DrawGallery_##name()
