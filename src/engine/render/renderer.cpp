#include "engine/render/renderer.h"

#include "engine/render/atlas_file.h"
#include "engine/render/camera.h"
#include "engine/render/light2d.h"
#include "engine/render/line_renderer.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"

void Renderer::Start(int, int, bool) {}
void Renderer::Stop() {}
void Renderer::Draw() {}
bool Renderer::SavePicture(const std::string&) {
    return false;
}
