#pragma once
#include <string>

namespace Renderer {
void Start(int width, int height, bool window);
void Stop();
void Draw();
void SavePicture(const std::string& path);
}
