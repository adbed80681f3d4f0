#include "common/parts/render_target_camera.h"
#include "engine/render/camera.h"
#include "engine/render/painter.h"
#include "presentation/camera/camera_controller.h"

// Hangs before the main camera and fills its view with the room as another camera drew it, pushed about by what a third
// one saw of hot air and blasts. Where there is none of that, each pixel stays exactly where it was.
class DistortionCombine : public Drawable {
public:
    void LateUpdate() override {
        const Ref<CameraController> eye = GetComponentInParent<CameraController>();
        material->SetTexture("_RenderTexture", eye->distortedObjectsCamera->target);
        material->SetTexture("_DistortionTexture", eye->distortionObjectsCamera->target);
        half = eye->cameraComponent->HalfView(Position().z);
    }

    void Draw(Painter& painter) override {
        const Placement& at = Object().World();
        painter.Use(nullptr, material.Get());
        painter.Quad(
            {at.ToWorld(-half), at.ToWorld({-half.x, half.y}), at.ToWorld(half), at.ToWorld({half.x, -half.y})},
            Color());
    }

private:
    Asset<Material> material{"Distortion"};
    Vec2 half;
};
COMPONENT(DistortionCombine, Order{1}) // after the cameras have their pictures
