/*
 * Hands an address to SDL if it begins with lower-case https.
 */
#include "engine/web_page.h"

#include <SDL.h>

void OpenWebPage(const std::string& address) {
    if (address.starts_with("https://")) SDL_OpenURL(address.c_str());
}
