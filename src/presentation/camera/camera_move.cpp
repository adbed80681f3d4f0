#include "engine/input/input.h"
#include "engine/objects/component.h"
#include "engine/render/renderer.h"

// The picture behind a menu gives way to the mouse a little.
class CameraMove : public Component {
public:
    Vec3 startPos;

    void Start() override { startPos = Position(); }
    void Update() override {
        const Vec2 middle{float(Renderer::Width() / 2), float(Renderer::Height() / 2)};
        SetPosition(startPos + Vec3((Input::Pointer() - middle) * 0.01f));
    }
};
COMPONENT(CameraMove)
