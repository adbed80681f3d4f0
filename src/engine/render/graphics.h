#pragma once
#include "engine/render/painter.h"

// What goes to the graphics card.
namespace graphics {
void Start(); // with a current context
void Stop();
// From now on into the texture, or onto the window.
void Target(RenderTexture* texture, int width, int height);
void Clear(Color color);
void Submit(const Painter& painter);
std::vector<uint8_t> Read(RenderTexture& texture);
}
