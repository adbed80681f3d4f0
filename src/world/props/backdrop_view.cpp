#include "common/current.h"
#include "engine/objects/component.h"
#include "world/level.h"
#include "world/variants/choose_by_world.h"
#include "world/variants/choose_variant.h"

// Gives each room of a page a view of its own: another part of the layers below it, and one of the landmarks. Like
// NumberByRoom it goes by the room's cell.
class BackdropView : public Component {
public:
    Ref<SceneObject> landmarks; // a room shows one of its children, and its neighbours show others
    FIELDS(landmarks)

    void Start() override {
        const std::shared_ptr<Level> room = CurrentRoom();
        if (!room) return;
        const Vec2 cell = room->gridPosition;
        const float slide = kSlide * std::sin(2.4f * cell.x + 4.1f * cell.y); // neighbours get quite different ones
        for (const Ref<SceneObject>& layer : Object().Children()) {
            const Vec3 place = layer->LocalPosition();
            layer->SetLocalPosition(place + Vec3(slide * place.z, 0, 0));
        }
        if (landmarks) ShowOnly(landmarks->Children(), NumberByRoom(landmarks->ChildCount()));
    }

private:
    static constexpr float kSlide = 1; // units sideways for each unit of depth, at most
};
COMPONENT(BackdropView)
