#pragma once

namespace Renderer {
float WorkTime(); // seconds that the last frame took until it waited for the screen
}
