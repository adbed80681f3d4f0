#include "engine/render/camera.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"

namespace {
constexpr float kLookAhead = 0.35f;  // seconds: it shows more of where the hero is going
constexpr float kFarthest = 5;       // units
constexpr float kTurnTime = 0.5f;    // seconds to look the other way
constexpr float kFollowTime = 0.16f; // seconds it stays behind
constexpr float kCalm = 2.5f;        // units up and down that don't move it: a hop on the spot is no reason
}

// Follows the hero softly and never shows what is outside the room.
class RoomCamera : public Component {
public:
    Vec2 room; // width and height of what may be seen; the middle is at (0, 0)
    FIELDS(room)

    void Start() override {
        hero_ = FindWithTag("Player");
        last_ = hero_->Position();
        at_ = last_;
        height_ = at_.y;
        Place();
    }

    void LateUpdate() override {
        const float seconds = Time::Delta();
        if (seconds <= 0) return;
        const Vec2 heroAt = hero_->Position();
        const float speed = (heroAt.x - last_.x) / seconds;
        last_ = heroAt;
        const float wanted = std::clamp(speed * kLookAhead, -kFarthest, kFarthest);
        ahead_ += (wanted - ahead_) * (1 - std::exp(-seconds / kTurnTime));
        height_ = std::clamp(height_, heroAt.y - kCalm, heroAt.y + kCalm);
        at_ += (Vec2(heroAt.x + ahead_, height_ + 2) - at_) * (1 - std::exp(-seconds / kFollowTime));
        Place();
    }

private:
    void Place() {
        const Vec2 view = GetComponent<Camera>()->HalfView();
        auto inside = [](float value, float half, float seen) {
            return seen >= half ? 0 : std::clamp(value, seen - half, half - seen);
        };
        at_ = {inside(at_.x, room.x / 2, view.x), inside(at_.y, room.y / 2, view.y)};
        SetPosition({at_, Position().z});
    }

    Ref<SceneObject> hero_;
    Vec2 at_, last_;
    float ahead_ = 0, height_ = 0;
};
COMPONENT(RoomCamera)
