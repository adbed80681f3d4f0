#include "common/parts/render_target_camera.h"

#include "core/settings/game_options.h"
#include "engine/render/camera.h"

void RenderTargetCamera::LateUpdate() {
    Ref<Camera> camera = GetComponent<Camera>(), main = Camera::Main();
    const float scale = GameOptions::renderingScaling;
    int width = Round(scale * float(Renderer::Width()));
    int height = Round(scale * float(Renderer::Height()));
    if (!renderTexture || renderTexture->width != width || renderTexture->height != height) {
        if (renderTexture) renderTexture->Release();
        camera->target = renderTexture = RenderTexture::Make(width, height);
    }
    if (!main) return;
    if (copyColor) camera->background = main->background;
    camera->fieldOfView = main->fieldOfView;
}

void RenderTargetCamera::Destroyed() {
    if (renderTexture) renderTexture->Release();
}
COMPONENT(RenderTargetCamera)
