#include "engine/render/camera.h"
#include "engine/render/painter.h"
#include "engine/render/renderer.h"
#include "presentation/camera/camera_controller.h"

namespace {
constexpr float kReach = 0.05f;   // of the picture: no air pushes farther
constexpr float kBlurred = 0.01f; // of the picture: so far the picture of the air, which may be smaller, can spread

Rect Grow(const Rect& part, float by) {
    const Vec2 min{std::max(part.x - by, 0.f), std::max(part.y - by, 0.f)};
    return {min.x, min.y, std::min(part.Max().x + by, 1.f) - min.x, std::min(part.Max().y + by, 1.f) - min.y};
}
}

// Draws over the finished picture of the room where a camera of its own sees hot air and blasts: there the picture is
// pushed about. All the rest stays as it is, and costs nothing.
class DistortionCombine : public Drawable {
public:
    void LateUpdate() override {
        air = GetComponentInParent<CameraController>()->distortionObjectsCamera;
        if (!room || room->width != Renderer::Width() || room->height != Renderer::Height()) {
            if (room) room->Release();
            room = RenderTexture::Make(Renderer::Width(), Renderer::Height());
        }
        material->SetTexture("_RenderTexture", room);
        material->SetTexture("_DistortionTexture", air->target);
    }
    void Destroyed() override {
        if (room) room->Release();
    }

    void Draw(Painter& painter) override {
        if (!air || !room || air->usedPart.width * air->usedPart.height == 0) return;
        const Rect part = Grow(air->usedPart, kBlurred);
        painter.CopyPicture(*room, Grow(part, kReach));
        painter.Use(nullptr, material.Get());
        const auto at = [&](float x, float y) { return painter.GetView().ToWorld({x, y}, Position().z); };
        const Vec2 min = part.Min(), max = part.Max();
        painter.Quad({at(min.x, min.y), at(min.x, max.y), at(max.x, max.y), at(max.x, min.y)}, Color(),
                     {min.x, 1 - max.y, part.width, part.height});
    }

private:
    Asset<Material> material{"Distortion"};
    Ref<Camera> air;
    Ref<RenderTexture> room; // its picture
};
COMPONENT(DistortionCombine, Order{1}) // after the cameras have their pictures
