#pragma once
#include <SDL.h>

// A window that OpenGL ES 3 draws into. Without a context nothing here can draw, and SDL_GetError tells why.
struct GlWindow {
    SDL_Window* window = nullptr;
    SDL_GLContext context = nullptr;
};
GlWindow OpenGlWindow(int width, int height, bool isSeen);
void CloseGlWindow(const GlWindow& window);
bool IsDisplayGone(); // then nothing may be drawn any more
