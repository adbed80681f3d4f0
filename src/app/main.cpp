#include <SDL.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>

int main(int count, char** words) {
    int frames = -1;
    for (int i = 1; i + 1 < count; ++i)
        if (!std::strcmp(words[i], "--frames")) frames = std::atoi(words[i + 1]);
    if (SDL_Init(SDL_INIT_VIDEO) != 0) {
        std::fprintf(stderr, "No window: %s\n", SDL_GetError());
        return 1;
    }
    SDL_Window* window = SDL_CreateWindow("Torvex", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, 1280, 720, 0);
    for (bool open = window; open && frames != 0; --frames) {
        for (SDL_Event event; SDL_PollEvent(&event);) open = open && event.type != SDL_QUIT;
        SDL_Delay(1);
    }
    SDL_Quit();
    return 0;
}
