#include "engine/render/renderer.h"

void Renderer::Start(int, int, bool) {}
void Renderer::Stop() {}
void Renderer::Draw() {}
void Renderer::SavePicture(const std::string&) {}
