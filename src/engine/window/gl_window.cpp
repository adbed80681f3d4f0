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

// When the display goes, X11 would end the program at once, but the game still has progress to write.
void SurviveEndOfX(SDL_Window* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (SDL_GetWindowWMInfo(window, &info))
        XSetIOErrorExitHandler(
            info.info.x11.display, [](Display*, void*) { isDisplayGone = true; }, nullptr);
}

void AskForOpenGlEs3() {
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
}

// X11 has two ways to OpenGL.
enum class WayToOpenGl { Glx, Egl };

// Opens a window by one way to OpenGL. Returns nothing when that fails, or when nothing can be drawn into the window.
GlWindow OpenBy(WayToOpenGl way, int width, int height, bool isSeen) {
    SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, way == WayToOpenGl::Egl ? "1" : "0");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return {};
    const bool isX11 = std::string_view(SDL_GetCurrentVideoDriver()) == "x11";
    if (isX11) SurviveErrorsOfX(); // before the window is made, which may cause some
    AskForOpenGlEs3();             // after the start, which forgets it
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

// Opens a window to draw into. One that isn't seen needs no screen.
GlWindow OpenGlWindow(int width, int height, bool isSeen) {
    if (!isSeen) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
    // A player is told in our words.
    setenv("EGL_LOG_LEVEL", "fatal", 0);
    setenv("LIBGL_DEBUG", "quiet", 0);
    // Where no graphics card draws, GLX shares the picture with the X server, and EGL copies it over the connection.
    // But not every server has GLX.
    const GlWindow made = OpenBy(WayToOpenGl::Glx, width, height, isSeen);
    return made.context ? made : OpenBy(WayToOpenGl::Egl, width, height, isSeen);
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
