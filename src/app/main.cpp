#include "engine/data/files.h"
#include "engine/objects/class_info.h"

#include <SDL.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>

// The content builder asks for this. An unchanged answer leaves the file alone, so that nothing is built again.
static int DescribeClasses(const std::string& path) {
    const std::string classes = ClassInfo::DescribeAll();
    return ReadFile(path) == classes || WriteFile(path, classes) ? 0 : 1;
}

int main(int count, char** words) {
    if (count == 3 && !std::strcmp(words[1], "--describe-classes")) return DescribeClasses(words[2]);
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
