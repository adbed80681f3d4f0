#include "engine/physics/terrain_path.h"

namespace {
constexpr float kHeight = 0.9f; // what pricks: a little less than what is drawn, so that a near miss is one
}

// Makes the line that spikes are drawn along hurt whoever touches it.
class Thorns : public Component {
public:
    void Created() override {
        const std::vector<Vec2>& line = GetComponent<TerrainPath>()->vertices;
        const Vec2 along = line.back() - line.front(), out = Vec2(-along.y, along.x).Unit() * kHeight;
        Ref<PolygonCollider> area = Object().AddComponent<PolygonCollider>();
        area->isTrigger = true;
        area->points = {line.front(), line.front() + out, line.back() + out, line.back()};
    }
};
COMPONENT(Thorns)
