#include "common/current.h"
#include "engine/objects/component.h"
#include "world/level.h"

// Slides the layers below it sideways, so that each room of a page looks at another part of the same backdrop.
class BackdropView : public Component {
public:
    void Start() override {
        const std::shared_ptr<Level> room = CurrentRoom();
        if (!room) return;
        // The room's cell takes the place of chance, so that a stored run and a friend's device show the same.
        const float side = std::sin(2.4f * room->gridPosition.x + 4.1f * room->gridPosition.y);
        for (const Ref<SceneObject>& layer : Object().Children()) {
            const Vec3 place = layer->LocalPosition();
            layer->SetLocalPosition(place + Vec3(side * kSlide * place.z, 0, 0));
        }
    }

private:
    static constexpr float kSlide = 1; // units sideways for each unit of depth, at most
};
COMPONENT(BackdropView)
