#include "engine/window/gl_window.h"

#include <SDL_syswm.h>

#include <cstdlib>
#include <string_view>

namespace {
bool isDisplayGone = false;

// Xlib ends the program at every error, even when it only finds no driver.
void SurviveErrorsOfX() {
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
    XSetIOErrorHandler([](Display*) { return 0; });
}

// The game still has progress to write when the display goes. It ends by itself.
void SurviveEndOfX(SDL_Window* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (SDL_GetWindowWMInfo(window, &info))
        XSetIOErrorExitHandler(
            info.info.x11.display, [](Display*, void*) { isDisplayGone = true; }, nullptr);
}

// Returns nothing when the window can't be opened, or when nothing can be drawn into it.
GlWindow Try(int width, int height, bool isSeen, const char* wayToOpenGl) {
    SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, wayToOpenGl);
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return {};
    const bool isX11 = std::string_view(SDL_GetCurrentVideoDriver()) == "x11";
    if (isX11) SurviveErrorsOfX();
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES); // before the start it is forgotten
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
    GlWindow made;
    made.window = SDL_CreateWindow("Torvex", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height,
                                   SDL_WINDOW_OPENGL | (isSeen ? SDL_WINDOW_RESIZABLE : SDL_WINDOW_HIDDEN));
    if (isX11 && made.window) SurviveEndOfX(made.window);
    if (made.window) made.context = SDL_GL_CreateContext(made.window);
    if (made.context) return made;
    CloseGlWindow(made);
    return {};
}
}

GlWindow OpenGlWindow(int width, int height, bool isSeen) {
    if (!isSeen) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
    // A player is told in our words.
    setenv("EGL_LOG_LEVEL", "fatal", 0);
    setenv("LIBGL_DEBUG", "quiet", 0);
    // X11 has two ways to OpenGL. Where no graphics card draws, GLX shares the picture with the X server, and EGL
    // copies it over the connection. But not every server has GLX.
    constexpr const char *kGlx = "0", *kEgl = "1";
    const GlWindow made = Try(width, height, isSeen, kGlx);
    return made.context ? made : Try(width, height, isSeen, kEgl);
}

void CloseGlWindow(const GlWindow& window) {
    if (isDisplayGone) return;
    if (window.context) SDL_GL_DeleteContext(window.context);
    if (window.window) SDL_DestroyWindow(window.window);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

bool IsDisplayGone() {
    return isDisplayGone;
}
