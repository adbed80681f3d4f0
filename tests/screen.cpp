/*
 * Answers two of SDL's queries with SDL's own result, looked up once through dlsym, and lays the
 * values from screen.h over it.
 */
#include "screen.h"

#include <SDL.h>

#include <dlfcn.h>

// The linker prefers these to those in SDL's library.
Uint32 SDL_GetWindowFlags(SDL_Window* window) {
    static const auto real = reinterpret_cast<decltype(&SDL_GetWindowFlags)>(dlsym(RTLD_NEXT, "SDL_GetWindowFlags"));
    return real(window) | (screen::isMinimised ? SDL_WINDOW_MINIMIZED : 0u);
}

int SDL_GetCurrentDisplayMode(int display, SDL_DisplayMode* mode) {
    static const auto real =
        reinterpret_cast<decltype(&SDL_GetCurrentDisplayMode)>(dlsym(RTLD_NEXT, "SDL_GetCurrentDisplayMode"));
    const int result = real(display, mode);
    // Comes after the real call, which fills in the mode and would overwrite it.
    if (screen::refreshRate) mode->refresh_rate = screen::refreshRate;
    return result;
}
