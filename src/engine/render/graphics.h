#pragma once
#include "engine/render/painter.h"

// The calls to the graphics card.
namespace graphics {
void Start(); // with a current context
void Stop();
// Directs drawing into the texture, or to the window when it is null.
void Target(RenderTexture* texture, int width, int height);
void Clear(Color color);
void Submit(const Painter& painter);
std::vector<uint8_t> Read(RenderTexture& texture);
// Keeps lines sharp in a picture that is squeezed along one side, such as the frame of a low button. Drawing without a
// graphics card takes twice as long with it.
void SharpenSqueezed(Texture& texture);
}
