/*
 * Keeps this camera in step with the main one in each late update: first its texture is fitted to
 * the scaled screen size, then the main camera's view settings are copied.
 */
#include "common/parts/render_target_camera.h"

#include "core/settings/game_options.h"
#include "engine/render/camera.h"

// Gives the camera another texture when the picture's size has changed.
void RenderTargetCamera::FitToScreen(Camera& camera) {
    const float scale = GameOptions::renderingScaling;
    // A scale of 0.5 turns a 1920 by 1080 screen into a 960 by 540 texture.
    const int width = Round(scale * float(Renderer::Width())), height = Round(scale * float(Renderer::Height()));
    const bool fits = renderTexture && renderTexture->width == width && renderTexture->height == height;
    if (fits) return;
    if (renderTexture) renderTexture->Release();
    renderTexture = RenderTexture::Make(width, height);
    camera.target = renderTexture;
}

void RenderTargetCamera::LateUpdate() {
    const Ref<Camera> camera = GetComponent<Camera>(), main = Camera::Main();
    FitToScreen(*camera);
    // The texture has been fitted by now, even without a main camera.
    if (!main) return;
    if (copyColor) camera->background = main->background;
    camera->fieldOfView = main->fieldOfView;
}

void RenderTargetCamera::Destroyed() {
    if (renderTexture) renderTexture->Release();
}
COMPONENT(RenderTargetCamera)
