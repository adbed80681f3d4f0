#include "common/layers.h"
#include "enemies/paths/path_definition.h"
#include "engine/physics/physics.h"

// Pulls the ends of a level path in to where the floor ends or a wall begins, so that a vehicle fits wherever a room
// puts it.
class FitPathToFloor : public Component {
public:
    float halfWidth = 2; // of the vehicle, in units
    FIELDS(halfWidth)

    void Start() override {
        const Vec2 middle = Position();
        for (const Ref<SceneObject>& end : GetComponent<PathDefinition>()->Points) {
            const float wanted = end->Position().x - middle.x, side = std::copysign(1.f, wanted);
            float free = 0;
            while (free < std::abs(wanted) + halfWidth && IsLevelFloor(middle + Vec2{side * (free + kProbe), 0}))
                free += kProbe;
            end->SetPosition(middle + Vec2{side * std::max(0.f, free - halfWidth), 0});
        }
    }

private:
    static constexpr float kProbe = 0.5f; // units between two probes, and above and below the floor

    static bool IsLevelFloor(Vec2 place) {
        const RayHit floor = Physics::Ray(place + Vec2{0, kProbe}, {0, -1}, 2 * kProbe, kGround);
        return floor && floor.distance > 0;
    }
};
COMPONENT(FitPathToFloor)
