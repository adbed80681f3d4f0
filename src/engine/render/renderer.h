#pragma once
#include "engine/render/sprite.h"

struct SDL_Window;

struct ScreenSize {
    int width, height, refreshRate;
    bool operator==(const ScreenSize&) const = default;
};

// The window and what is in it. Without a window the same calls work, and only SavePicture draws.
namespace Renderer {
void Start(int width, int height, bool window);
void Stop();
void Draw();    // without a window it only tells the cameras that a frame has passed
void Prepare(); // the processor's share of Draw, for benchmarks
// Draws the scene as it is now into a PNG file. False, with a log line, when this machine can't draw at all.
bool SavePicture(const std::string& path);
// The same as pixels, rows from the top; empty when this machine can't draw.
std::vector<uint8_t> TakePicture();
bool SavePicture(const std::string& path, std::vector<uint8_t> pixels); // saves the result of TakePicture

int Width(); // of the picture, in pixels
int Height();
inline float Aspect() {
    return float(Width()) / float(Height());
}
float Dpi();                           // 96 when the screen doesn't tell
std::vector<ScreenSize> ScreenSizes(); // the full-screen modes, the largest first
void SetScreen(int width, int height, bool fullScreen);
void SetVsync(bool vsync);
void SetFrameLimit(int framesPerSecond); // 0: none
void SetCursorVisible(bool visible);
void KeepCursorInside(bool isKept);                         // while the window has the focus
void SetCursor(const Asset<Sprite>& picture, Vec2 hotSpot); // the spot in pixels from the top left
SDL_Window* Window();                                       // null without one
}
