/*
 * Collects messages in one list shared by the whole program, while each component computes its own
 * place for them from the screen's size.
 */
#include "devtools/on_screen_log.h"

#include "engine/log.h"
#include "engine/render/renderer.h"

#include <algorithm>

void OnScreenLog::Add(std::string msg) {
    // A "\r\n" becomes two spaces.
    std::ranges::replace_if(
        msg, [](char letter) { return letter == '\r' || letter == '\n'; }, ' ');
    // Has to come before the move below, which takes the text out of `msg`.
    Log("[APP] ", msg);
    log.push_back(std::move(msg));
    if (log.size() > maxLines) log.erase(log.begin());
}

void OnScreenLog::Clear() {
    log.clear();
    msgCount = 0;
}

// Works out where the lines would stand on this screen.
void OnScreenLog::Start() {
    const int screenWidth = Renderer::Width(), screenHeight = Renderer::Height();
    const int marginX = int(safeZonePercent / 100 * float(screenWidth));
    const int marginY = int(safeZonePercent / 100 * float(screenHeight));
    if (startAtPercentOfScreenHeight != 0) starty = marginY + screenHeight * startAtPercentOfScreenHeight / 100;
    if (startAtPercentOfScreenWidth != 0) startx = marginX + screenWidth * startAtPercentOfScreenWidth / 100;
    // Needs the final `startx`: without a percentage the right margin mirrors it, so 1920 pixels
    // and a start at 70 leave 1780.
    if (percentOfScreenWidth != 0)
        width = percentOfScreenWidth * (screenWidth - 2 * marginX) / 100;
    else
        width = screenWidth - 2 * startx;
}
COMPONENT(OnScreenLog)
