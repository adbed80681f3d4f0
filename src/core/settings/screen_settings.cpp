#include "core/settings/screen_settings.h"

#include "core/settings/game_options.h"
#include "engine/data/preferences.h"

namespace {
// Sizes that a window may have on any screen that is large enough, the smallest first.
constexpr ScreenSize kUsualSizes[] = {{1280, 720, 0}, {1600, 900, 0}, {1920, 1080, 0}, {2560, 1440, 0}};

// Returns the largest usual window that leaves room for its frame and the system's bars, or else the whole screen.
ScreenSize LargestUsualWindow() {
    const ScreenSize screen = Renderer::ScreenSizes().front();
    ScreenSize fitting = screen;
    for (const ScreenSize& usual : kUsualSizes)
        if (usual.width < screen.width && usual.height < screen.height) fitting = usual;
    return fitting;
}

// A width of 0 stands for the size that suits the screen.
void SetScreen(const ScreenSize& chosen, bool fullScreen) {
    ScreenSize size = chosen;
    const bool isChosen = chosen.width > 0;
    if (!isChosen) size = fullScreen ? Renderer::ScreenSizes().front() : LargestUsualWindow();
    Renderer::SetScreen(size.width, size.height, fullScreen);
}

// A size that this screen doesn't have is forgotten.
ScreenSize StoredSize() {
    const ScreenSize stored{Preferences::GetInt("ResolutionWidth"), Preferences::GetInt("ResolutionHeight"), 0};
    return std::ranges::count(ScreenSettings::GetSystemResolution(), stored) ? stored : ScreenSize{};
}

bool WasFullScreen() {
    return Preferences::GetInt("FullScreenState") != 0;
}

// Brings the sizes into order, the smallest first. The system may name each of them several times.
void ListEachOnce(std::vector<ScreenSize>& sizes) {
    for (ScreenSize& size : sizes) size.refreshRate = 0;
    std::ranges::sort(sizes, {}, [](const ScreenSize& size) { return std::pair(size.width, size.height); });
    const auto repeated = std::ranges::unique(sizes);
    sizes.erase(repeated.begin(), repeated.end());
}
}

void ScreenSettings::SizeFirstWindow() {
    if (Renderer::Window()) SetScreen(StoredSize(), WasFullScreen());
}

// Returns all sizes that the player can choose from, the smallest first: the system's, and the usual ones that fit.
std::vector<ScreenSize> ScreenSettings::GetSystemResolution() {
    std::vector<ScreenSize> sizes = Renderer::ScreenSizes(); // the largest first
    const ScreenSize largest = sizes.front();
    if (sizes.size() > 1) sizes.pop_back(); // the system's smallest size is too small to read
    for (const ScreenSize& usual : kUsualSizes)
        if (usual.width <= largest.width && usual.height <= largest.height) sizes.push_back(usual);
    ListEachOnce(sizes);
    return sizes;
}

// Returns the size that the player has chosen, or the window's own as long as he hasn't.
ScreenSize ScreenSettings::ChosenSize() {
    const GameOptions& options = *GameOptions::FindInstance();
    if (options.resolutionWidth > 0) return {options.resolutionWidth, options.resolutionHeight, 0};
    return {Renderer::Width(), Renderer::Height(), 0};
}

void ScreenSettings::AcceptResolution() {
    const GameOptions& options = *GameOptions::FindInstance();
    SetScreen({options.resolutionWidth, options.resolutionHeight, 0}, options.fullScreenState);
    resolutionWasChanged = false;
}

// Takes over into the options what was stored on this machine. The window has its size already, by SizeFirstWindow.
void ScreenSettings::Restore() {
    GameOptions& options = *GameOptions::FindInstance();
    const ScreenSize stored = StoredSize();
    options.resolutionWidth = stored.width;
    options.resolutionHeight = stored.height;
    options.fullScreenState = WasFullScreen();
    wantsVsync = Preferences::GetInt("VSync", 1) != 0;
    resolutionWasChanged = false;
}
