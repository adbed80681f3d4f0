#include "engine/render/camera.h"
#include "engine/ui/canvas.h"

namespace {
constexpr float kBeforeCamera = 18.2f; // units, as other things that move with the camera
}

// Fills the screen like any canvas, but hangs before the main camera among the sprites. What their sorting layers put
// further in front is drawn over it: the crosshair, and the numbers of hits.
class ViewCanvas : public WorldCanvas {
protected:
    void FitScreen() override {
        const Ref<Camera> camera = Camera::Main();
        if (!camera) return;
        const Vec3 place = camera->Position() + Vec3(0, 0, kBeforeCamera);
        const Vec2 view = camera->HalfView(place.z) * 2;
        const float scale = std::min(view.x / referenceSize.x, view.y / referenceSize.y);
        RectOf(*this).SetSize(view / scale);
        Object().SetLocalScale({scale, scale, 1});
        Object().SetPosition(place);
    }
};
COMPONENT(ViewCanvas, Order{1000}) // after the camera has moved
