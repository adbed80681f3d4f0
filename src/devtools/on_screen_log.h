#pragma once
#include "engine/objects/component.h"

// Keeps the last lines of the developers' log of online sessions, and works out their place on the screen. Nothing
// draws them.
class OnScreenLog : public Component {
public:
    static inline int msgCount = 0;
    static inline std::vector<std::string> log; // the oldest first
    static constexpr size_t maxLines = 36;

    int fontSize = 20, startx = 70, starty = 70, width = 0; // pixels
    // Where one of these is not 0, it decides over the pixels above.
    float safeZonePercent = 0;
    int startAtPercentOfScreenHeight = 0, startAtPercentOfScreenWidth = 0, percentOfScreenWidth = 0;
    FIELDS(fontSize, startx, starty, width, safeZonePercent, startAtPercentOfScreenHeight, startAtPercentOfScreenWidth,
           percentOfScreenWidth)

    static void Add(std::string msg); // as one line, also to the engine's log
    static void Clear();

    void Start() override;
};
