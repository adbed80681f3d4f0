#pragma once

namespace Renderer {
float WorkTime();  // seconds that the last frame took until it waited for the screen
int RefreshRate(); // pictures a second that the screen shows as it is set now
}
