#include "engine/physics/body.h"
#include "engine/time.h"

// Glides from where it stands to another place and back, slowing down at both ends.
class GlidingFloor : public Component {
public:
    Vec2 way{10, 0};   // to the other end
    float seconds = 4; // there and back
    FIELDS(way, seconds)

    void Start() override { start_ = Position(); }

    // By velocity, so that it carries whoever stands on it.
    void FixedUpdate() override {
        time_ += Time::FixedDelta();
        const Vec2 next = start_ + way * (0.5f - 0.5f * std::cos(time_ / seconds * 2 * kPi));
        GetComponent<Body>()->velocity = (next - Vec2(Position())) / Time::FixedDelta();
    }

private:
    Vec2 start_;
    float time_ = 0;
};
COMPONENT(GlidingFloor)
