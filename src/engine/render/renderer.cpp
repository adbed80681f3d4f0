#include "engine/render/renderer.h"

#include "engine/data/texts.h"
#include "engine/engine.h"
#include "engine/log.h"
#include "engine/render/camera.h"
#include "engine/render/frame_pace.h"
#include "engine/render/graphics.h"
#include "engine/render/kept_picture.h"
#include "engine/render/particle_system.h"
#include "engine/window/gl_window.h"

#include <SDL.h>
#include <png.h>

#include <bit>
#include <chrono>
#include <thread>

namespace {
constexpr int kTitleBar = 40;                      // pixels: no usual one is higher
constexpr bool kOnScreen = true, kInWorld = false; // what the painter collects
constexpr Color kBlack{0, 0, 0, 1};

SDL_Window* window = nullptr; // without one to look at, a hidden one that the graphics card needs
SDL_GLContext context = nullptr;
SDL_Cursor* cursor = nullptr;
bool hasWindow = false, hasFailedToOpen = false;
int screenWidth = 1280, screenHeight = 720;
std::chrono::steady_clock::duration shortestFrame{}, shortestVsyncFrame{};
bool isVsync = false;
int frameLimit = 0; // a second; 0: none
float workTime = 0;
bool waitsForPictures = false; // the last frame wasn't shown, because pictures were missing in it
int framesToSkip = 0;
std::chrono::steady_clock::time_point frameBegan;
std::chrono::steady_clock::time_point limitCountsFrom;

Painter framePainter;
std::vector<Ref<Camera>> drawn;

struct Entry {
    uint64_t key, sceneOrder;
    Drawable* drawable;
};
std::vector<Entry> sorted;

// Returns a whole number that is greater for a greater value. The bits of a float are such a number already, but below
// zero they grow the wrong way.
uint32_t ToSortable(float value) {
    constexpr uint32_t kSign = 0x80000000u;
    const auto bits = std::bit_cast<uint32_t>(value);
    const bool isNegative = bits & kSign;
    return isNegative ? ~bits : bits | kSign;
}

// Returns a number that grows from the back of the picture to its front: 16 bits for the layer, 16 for the order in it
// and 32 for how near it is.
uint64_t SortKey(const Drawable& drawable, float depth) {
    constexpr int kHalf = 0x8000; // makes numbers of 16 bits positive
    const int layer = drawable.sortingLayer ? drawable.sortingLayer->id : 0;
    const int order = std::clamp(drawable.order, -kHalf, kHalf - 1);
    const float nearness = 0 - depth; // and not -depth, which knows a zero below zero
    return uint64_t(layer + kHalf) << 48 | uint64_t(order + kHalf) << 32 | ToSortable(nearness);
}

void SortDrawables() {
    sorted.clear();
    for (Drawable* drawable : Drawable::Live()) {
        SceneObject& object = drawable->Object();
        sorted.push_back({SortKey(*drawable, object.World().position.z), object.SceneOrder(), drawable});
    }
    std::sort(sorted.begin(), sorted.end(), [](const Entry& a, const Entry& b) {
        return a.key != b.key ? a.key < b.key : a.sceneOrder < b.sceneOrder;
    });
}

bool IsSeenBy(const Camera& camera, const Drawable& drawable) {
    const bool isOnSeenLayer = camera.cullingMask >> drawable.Object().layer & 1;
    return isOnSeenLayer && !drawable.IsOnScreen();
}

// Lets a drawable draw into the painter. One that fails is logged, and the others are still drawn.
void Collect(size_t place) {
    Drawable* drawable = sorted[place].drawable;
    framePainter.SetPlace(place);
    Guard(drawable, "Draw", [drawable] { drawable->Draw(framePainter); });
    framePainter.SetClip(std::nullopt); // which it may have left behind
}

// Before anything is drawn, all say what they will hide, so that nobody paints there in vain.
void CollectWorld(const Camera& camera) {
    framePainter.Begin(camera.GetView(), kInWorld);
    for (size_t place = 0; place < sorted.size(); ++place) {
        framePainter.SetPlace(place);
        if (IsSeenBy(camera, *sorted[place].drawable)) sorted[place].drawable->TellWhatItHides(framePainter);
    }
    for (size_t place = 0; place < sorted.size(); ++place)
        if (IsSeenBy(camera, *sorted[place].drawable)) Collect(place);
}

void CollectScreen() {
    const Vec2 half{float(screenWidth) / 2, float(screenHeight) / 2};
    framePainter.Begin({.eye = half, .half = half, .width = screenWidth, .height = screenHeight}, kOnScreen);
    for (size_t place = 0; place < sorted.size(); ++place)
        if (sorted[place].drawable->IsOnScreen()) Collect(place);
}

// Opens the game's window, or a hidden one for pictures to save, with what the graphics card needs to draw there.
void OpenContext() {
    const GlWindow made = OpenGlWindow(screenWidth, screenHeight, hasWindow);
    window = made.window;
    context = made.context;
    if (context)
        graphics::Start();
    else if (!hasWindow)
        LogError("This machine can't draw: ", SDL_GetError()); // with a window the game ends and tells
}

// Opens what this machine draws with, when it is first needed. Returns false when it can't draw, which is tried once.
bool MakeContext() {
    if (context) return true;
    if (hasFailedToOpen) return false;
    OpenContext();
    hasFailedToOpen = !context;
    return !hasFailedToOpen;
}

// Draws what a camera sees into a texture or, without one, the window. With `mustClear` nothing older stays there.
void DrawCamera(const Camera& camera, RenderTexture* into, bool mustClear) {
    const View view = camera.GetView();
    CollectWorld(camera);
    graphics::Target(into, view.width, view.height);
    if (camera.clears)
        graphics::Clear(camera.background);
    else if (mustClear)
        graphics::Clear(kBlack);
    graphics::Submit(framePainter);
}

// Draws what the cameras see, and over it what lies on the screen itself. Without a texture that goes to the window.
void DrawAll(RenderTexture* screen) {
    SortDrawables();
    bool isScreenUntouched = true;
    for (Camera* camera : Camera::Live()) {
        if (camera->target) {
            DrawCamera(*camera, camera->target.Get(), /*mustClear=*/false);
            camera->usedPart = framePainter.UsedPart();
        } else {
            DrawCamera(*camera, screen, /*mustClear=*/isScreenUntouched); // or the last frame shows through
            isScreenUntouched = false;
        }
    }
    CollectScreen();
    graphics::Target(screen, screenWidth, screenHeight);
    if (isScreenUntouched) graphics::Clear(kBlack);
    graphics::Submit(framePainter);
}

// Tells those who wait until the cameras have drawn.
void CallWhenDrawn() {
    drawn.clear();
    for (Camera* camera : Camera::Live())
        if (camera->whenDrawn.HasListeners()) drawn.emplace_back(camera);
    for (const Ref<Camera>& camera : drawn)
        if (camera) camera->whenDrawn.Call();
}

void ReadSize() {
    SDL_GL_GetDrawableSize(window, &screenWidth, &screenHeight);
    screenWidth = std::max(screenWidth, 1); // a window that is folded away has no size
    screenHeight = std::max(screenHeight, 1);
}

std::chrono::steady_clock::duration FrameLength(int framesPerSecond) {
    return std::chrono::steady_clock::duration(std::chrono::seconds(1)) / framesPerSecond;
}

// With vsync the frame limit is kept by showing each frame for several of the screen's pictures, such as two for half
// the screen's pace. Waiting for the limit as well would miss every other picture.
int PicturesPerFrame(int screenRate) {
    return frameLimit > 0 ? std::max(1, screenRate / frameLimit) : 1;
}

// Lets each frame wait for the screen, or not.
void ChoosePace(bool withVsync) {
    const int screenRate = Renderer::RefreshRate();
    const int picturesPerFrame = PicturesPerFrame(screenRate);
    const int picturesToWaitFor = withVsync ? picturesPerFrame : 0;
    const bool isAccepted = SDL_GL_SetSwapInterval(picturesToWaitFor) == 0;
    isVsync = withVsync && isAccepted;
    // Some drivers accept and still don't wait, so the game itself waits a little less than they should.
    shortestVsyncFrame = FrameLength(screenRate) * picturesPerFrame * 4 / 5;
}

bool IsMinimised() {
    return SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED;
}

// Returns how long a frame must last at least, or 0 without a limit.
std::chrono::steady_clock::duration ShortestFrame() {
    const auto shortest = isVsync ? shortestVsyncFrame : shortestFrame;
    if (!IsMinimised()) return shortest;
    return std::max(shortest, FrameLength(Renderer::RefreshRate())); // nothing else waits then
}

// Waits until the next frame is due. That counts from when the last one was due, so that small delays don't add up.
void WaitForFrameLimit() {
    const auto shortest = ShortestFrame();
    const auto due = limitCountsFrom + shortest;
    const bool isLimited = shortest.count() > 0;
    if (isLimited) std::this_thread::sleep_until(due); // not at all when that has passed
    // After a long delay the next frame is due at once, and the game doesn't hurry to catch up.
    const auto earliest = std::chrono::steady_clock::now() - shortest;
    limitCountsFrom = std::max(due, earliest);
}

// Returns whether to show a frame. One in which pictures are missing isn't shown, until that takes too long: from then
// on the pieces are shown as they come, up to the next whole frame.
bool DecideToShow(bool isWhole, std::chrono::steady_clock::duration sinceLastShown) {
    constexpr std::chrono::seconds kLongestWait{4};
    static bool showsPieces = false;
    if (isWhole)
        showsPieces = false;
    else if (sinceLastShown > kLongestWait)
        showsPieces = true;
    return isWhole || showsPieces;
}

// Brings the frame to the screen, unless the one before is to stay there until all pictures have been read.
void ShowWhenWhole() {
    const auto now = std::chrono::steady_clock::now();
    static auto lastShown = now;
    if (IsMinimised()) {
        lastShown = now; // nobody looks, so the wait for pictures begins when the window is back
        return;
    }
    const bool isWhole = !Atlases::WasAnyMissed();
    Atlases::ForgetMissed(); // the next frame is looked at by itself
    waitsForPictures = !DecideToShow(isWhole, now - lastShown);
    if (waitsForPictures) return;
    SDL_GL_SwapWindow(window);
    lastShown = now;
}

// Calls `draw(target)`, which draws into a texture instead of the window, and returns the pixels.
template <class Call> std::vector<uint8_t> DrawAside(int pictureWidth, int pictureHeight, Call draw) {
    if (!MakeContext()) return {};
    Ref<RenderTexture> picture = RenderTexture::Make(pictureWidth, pictureHeight);
    Atlases::SetPatient(true); // so that nothing is missing: this picture isn't drawn a second time
    draw(picture.Get());
    Atlases::SetPatient(false);
    std::vector<uint8_t> pixels = graphics::Read(*picture);
    picture->Release();
    return pixels;
}
}

void Renderer::Start(int newWidth, int newHeight, bool withWindow) {
    screenWidth = newWidth;
    screenHeight = newHeight;
    hasWindow = withWindow;
    hasFailedToOpen = false;
    isVsync = false;
    waitsForPictures = false;
    framesToSkip = 0;
    ForgetMaterials();
    SeedParticles(Engine::Options().seed);
    if (!hasWindow) return; // then it draws only for a picture to save
    if (!MakeContext())
        throw GameError(
            Texts::InSystemLanguage("Torvex needs a graphics driver with OpenGL ES 3, and none works here.",
                                    "Torvex braucht einen Grafiktreiber mit OpenGL ES 3, und hier läuft keiner."));
    SetVsync(true);
}

void Renderer::Stop() {
    Atlases::Clear();
    if (context) graphics::Stop();
    Texture::ReleaseAll();
    if (cursor) SDL_FreeCursor(cursor);
    cursor = nullptr;
    if (context) CloseGlWindow({window, context});
    window = nullptr;
    context = nullptr;
}

// Draws and shows a frame, unless it is one to skip, and waits until the next one is due.
static void DrawInWindow() {
    if (!IsMinimised()) ReadSize();
    Atlases::GoOnLoading(/*isWaitedFor=*/waitsForPictures);
    const bool isSkipped = framesToSkip > 0; // then the last picture stays on the screen
    if (isSkipped)
        --framesToSkip;
    else if (!IsMinimised())
        DrawAll(nullptr);
    // Measured before the frame is shown, because that may wait for the screen.
    workTime = std::chrono::duration<float>(std::chrono::steady_clock::now() - frameBegan).count();
    if (!isSkipped) ShowWhenWhole();
    WaitForFrameLimit();
    frameBegan = std::chrono::steady_clock::now();
}

void Renderer::Draw() {
    if (hasWindow && context && !IsDisplayGone()) DrawInWindow();
    CallWhenDrawn();
}

void Renderer::Prepare() {
    SortDrawables();
    for (const Camera* camera : Camera::Live()) CollectWorld(*camera);
}

void Renderer::KeepPicture(int frames) {
    framesToSkip = std::max(framesToSkip, frames); // the title opens while the start still holds the logo
}

bool Renderer::IsPictureWhole() {
    return !waitsForPictures;
}

std::vector<uint8_t> Renderer::TakePicture() {
    return DrawAside(screenWidth, screenHeight, DrawAll);
}

bool Renderer::SavePicture(const std::string& path) {
    return SavePicture(path, TakePicture());
}

// The pixels are those of TakePicture, so they have the size of the screen.
bool Renderer::SavePicture(const std::string& path, std::vector<uint8_t> pixels) {
    if (pixels.empty()) return false;
    for (size_t alpha = 3; alpha < pixels.size(); alpha += 4) pixels[alpha] = 255; // as on the screen, nothing is clear
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = png_uint_32(screenWidth);
    image.height = png_uint_32(screenHeight);
    image.format = PNG_FORMAT_RGBA;
    const bool isSaved = png_image_write_to_file(&image, path.c_str(), 0, pixels.data(), 0, nullptr);
    if (!isSaved) LogError("Can't write the picture ", path, ": ", image.message);
    return isSaved;
}

int Renderer::Width() {
    return screenWidth;
}
int Renderer::Height() {
    return screenHeight;
}

float Renderer::Dpi() {
    float dpi = 0;
    if (hasWindow && window) SDL_GetDisplayDPI(SDL_GetWindowDisplayIndex(window), &dpi, nullptr, nullptr);
    return dpi > 0 ? dpi : 96;
}

int Renderer::RefreshRate() {
    SDL_DisplayMode mode;
    const int display = hasWindow && window ? SDL_GetWindowDisplayIndex(window) : -1;
    const bool isKnown = SDL_GetCurrentDisplayMode(display, &mode) == 0;
    return isKnown && mode.refresh_rate > 0 ? mode.refresh_rate : 60;
}

std::vector<ScreenSize> Renderer::ScreenSizes() {
    std::vector<ScreenSize> sizes;
    if (hasWindow && window) {
        const int display = SDL_GetWindowDisplayIndex(window);
        SDL_DisplayMode mode;
        for (int i = 0; i < SDL_GetNumDisplayModes(display); ++i)
            if (SDL_GetDisplayMode(display, i, &mode) == 0) sizes.push_back({mode.w, mode.h, mode.refresh_rate});
    }
    sizes.erase(std::unique(sizes.begin(), sizes.end()), sizes.end());
    if (sizes.empty()) sizes.push_back({screenWidth, screenHeight, 60});
    return sizes;
}

static void SwitchToFullScreen(int width, int height) {
    SDL_DisplayMode wanted{0, width, height, 0, nullptr}, nearest;
    const bool isFound = SDL_GetClosestDisplayMode(SDL_GetWindowDisplayIndex(window), &wanted, &nearest);
    if (isFound) SDL_SetWindowDisplayMode(window, &nearest);
    SDL_SetWindowFullscreen(window, SDL_WINDOW_FULLSCREEN);
}

// Shows the game in a window in the middle of the screen, or in the largest one when it has no room for this size.
static void ShowAsWindow(int width, int height) {
    SDL_SetWindowFullscreen(window, 0);
    SDL_RestoreWindow(window);
    SDL_SetWindowSize(window, width, height);
    SDL_SetWindowPosition(window, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED);
    SDL_Rect room;
    const bool isRoomKnown = SDL_GetDisplayUsableBounds(SDL_GetWindowDisplayIndex(window), &room) == 0;
    const bool isTooLarge = isRoomKnown && (width > room.w || height + kTitleBar > room.h);
    // The system knows how large a window may be at most, with its title bar and beside other bars.
    if (isTooLarge) SDL_MaximizeWindow(window);
}

void Renderer::SetScreen(int newWidth, int newHeight, bool fullScreen) {
    if (newWidth <= 0 || newHeight <= 0) return;
    if (!hasWindow || !window) {
        screenWidth = newWidth;
        screenHeight = newHeight;
        return;
    }
    if (fullScreen)
        SwitchToFullScreen(newWidth, newHeight);
    else
        ShowAsWindow(newWidth, newHeight);
    ReadSize();
}

void Renderer::SetVsync(bool vsync) {
    if (!hasWindow || !context || vsync == isVsync) return;
    ChoosePace(vsync);
}

float Renderer::WorkTime() {
    return workTime;
}

void Renderer::SetFrameLimit(int framesPerSecond) {
    frameLimit = framesPerSecond;
    shortestFrame = framesPerSecond > 0 ? FrameLength(framesPerSecond) : std::chrono::steady_clock::duration();
    if (isVsync) ChoosePace(true);
}

void Renderer::SetCursorVisible(bool visible) {
    if (hasWindow && window) SDL_ShowCursor(visible);
}

void Renderer::KeepCursorInside(bool isKept) {
    if (hasWindow && window) SDL_SetWindowMouseGrab(window, SDL_bool(isKept));
}

// Draws a sprite alone, as large as the picture, and returns its pixels.
static std::vector<uint8_t> DrawSprite(const Sprite& sprite, int w, int h) {
    return DrawAside(w, h, [&](RenderTexture* target) {
        const Rect& whole = sprite.picture;
        const Vec2 half{whole.width / 2, whole.height / 2};
        framePainter.Begin({.eye = whole.Center(), .half = half, .width = w, .height = h}, kInWorld);
        framePainter.Draw(sprite, Placement(), Color());
        graphics::Target(target, w, h);
        graphics::Submit(framePainter);
    });
}

// Pictures hold their colours multiplied with alpha. This takes that back.
static void DivideByAlpha(std::vector<uint8_t>& pixels) {
    for (size_t i = 0; i < pixels.size(); i += 4) {
        const uint8_t alpha = pixels[i + 3];
        if (alpha == 0) continue;
        for (size_t part = 0; part < 3; ++part) pixels[i + part] = uint8_t(pixels[i + part] * 255 / alpha);
    }
}

// Returns null when the system can't show such a pointer.
static SDL_Cursor* MakeCursor(const Sprite& picture, Vec2 hotSpot) {
    constexpr int kLargest = 256; // pixels
    const Vec2 size = picture.NativeSize();
    const int width = std::clamp(int(size.x), 1, kLargest), height = std::clamp(int(size.y), 1, kLargest);
    std::vector<uint8_t> pixels = DrawSprite(picture, width, height);
    DivideByAlpha(pixels);
    SDL_Surface* surface =
        SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), width, height, 32, width * 4, SDL_PIXELFORMAT_RGBA32);
    SDL_Cursor* made = surface ? SDL_CreateColorCursor(surface, int(hotSpot.x), int(hotSpot.y)) : nullptr;
    SDL_FreeSurface(surface);
    return made;
}

void Renderer::SetCursor(const Asset<Sprite>& picture, Vec2 hotSpot) {
    if (!hasWindow || !window) return;
    if (!picture) {
        SDL_SetCursor(SDL_GetDefaultCursor());
        return;
    }
    SDL_Cursor* made = MakeCursor(*picture, hotSpot);
    if (!made) return;
    SDL_SetCursor(made);
    if (cursor) SDL_FreeCursor(cursor);
    cursor = made;
}

SDL_Window* Renderer::Window() {
    return hasWindow ? window : nullptr;
}
