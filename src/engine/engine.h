#pragma once
#include <cstdint>
#include <functional>
#include <string>

struct EngineOptions {
    std::string contentFolder;
    std::string saveFolder;
    int width = 1280, height = 720;
    bool window = true; // false: no window, no sound device, and time passes only by Frame(seconds)
    uint64_t seed = 0;  // 0: a different seed at every start
};

// Owns the main loop. One frame is always the same sequence; it stands in Frame().
class Engine {
public:
    static void Start(const EngineOptions& options);
    static void Stop();

    // Runs frames until the game quits or `goesOn`, which is called before each frame, returns false. Frames take real
    // time, or exactly `frameTime` if that is given.
    static void Run(const std::function<bool()>& goesOn, float frameTime = 0);
    static void Frame(float seconds);
    // Draws the scene as it is now. Without a window nothing is drawn unless this is called.
    static void SavePicture(const std::string& path);

    // Asks every component; one that refuses keeps the program running.
    static void Quit();
    static bool IsQuitting();
    static void SetFocus(bool hasFocus);
    static const EngineOptions& Options();
};
