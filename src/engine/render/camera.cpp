/*
 * Holds the cameras that are switched on and turns a camera's fields and its object's placement
 * into a View. GoLive and GoDark add to and take from a shared list, which is sorted only when
 * Live is called. GetView builds its View anew each time, and all conversions of points go through
 * it, so they follow a moved camera at once.
 */
#include "engine/render/camera.h"

#include "engine/render/renderer.h"

namespace {
std::vector<Camera*> liveCameras;
}

COMPONENT(Camera)

static bool DrawsBefore(const Camera* a, const Camera* b) {
    const bool isForTexture = bool(a->target), isOtherForTexture = bool(b->target);
    if (isForTexture != isOtherForTexture) return isForTexture; // others show its picture
    return a->order < b->order;
}

// Returns all cameras that are switched on, in the order in which they draw.
std::vector<Camera*>& Camera::Live() {
    // Their fields may have changed since the last time.
    if (!std::is_sorted(liveCameras.begin(), liveCameras.end(), DrawsBefore))
        std::stable_sort(liveCameras.begin(), liveCameras.end(), DrawsBefore);
    // This is the list itself, so a camera that goes live or dark during a loop over it changes it
    // underneath.
    return liveCameras;
}

void Camera::GoLive() {
    liveCameras.push_back(this);
}
void Camera::GoDark() {
    std::erase(liveCameras, this);
}

// Takes the first match in the list as last sorted; empty if none is live.
Ref<Camera> Camera::Main() {
    for (Camera* camera : liveCameras)
        if (camera->Object().tag == "MainCamera") return camera;
    return {};
}

View Camera::GetView() const {
    View view;
    const Placement& placement = Object().World();
    view.eye = placement.position;
    view.rotation = placement.rotation;
    view.isPerspective = isPerspective;
    view.width = target ? target->width : Renderer::Width();
    view.height = target ? target->height : Renderer::Height();
    // In perspective this is half the height seen at distance 1: 60 degrees give tan(30°), about
    // 0.58. The clamp keeps it positive and finite.
    float half = isPerspective ? std::tan(std::clamp(fieldOfView, 1.f, 179.f) / 2 * kDegrees) : halfHeight;
    view.half = {half * float(view.width) / float(view.height), half};
    return view;
}

float Camera::Aspect() const {
    View view = GetView();
    return float(view.width) / float(view.height);
}

Vec3 Camera::ViewportToWorld(Vec2 viewport, float depth) const {
    return GetView().ToWorld(viewport, depth);
}
Vec2 Camera::WorldToViewport(Vec3 world) const {
    return GetView().ToViewport(world);
}
Vec3 Camera::ScreenToWorld(Vec2 screen, float depth) const {
    View view = GetView();
    // Pixels become shares of the view: 480 of 1920 is 0.25.
    return view.ToWorld({screen.x / float(view.width), screen.y / float(view.height)}, depth);
}
Vec2 Camera::WorldToScreen(Vec3 world) const {
    View view = GetView();
    return view.ToViewport(world) * Vec2(float(view.width), float(view.height));
}
Vec2 Camera::HalfView(float depth) const {
    return GetView().HalfAt(depth);
}
