#include "engine/objects/component.h"
#include "engine/time.h"

namespace {
constexpr float kStiffness = 160, kDamping = 13; // of the spring that pulls the cloth to where the wind wants it
constexpr float kDrag = 0.25f;                   // how much a unit a second of wind counts against its weight
}

// A piece of cloth drawn as one part: it hangs down, blows back in a run, and flies up in a fall. Acts on top of what
// the animator does.
class TrailingCloth : public Component {
public:
    float drawn = 180;            // degrees: where the drawing has its loose end
    float least = -60, most = 60; // degrees it may turn from there
    float flutter = 0.5f;         // degrees for each unit a second
    float wind = 0;               // units a second, from the front
    FIELDS(drawn, least, most, flutter, wind)

    void Enabled() override { last_ = Position(); }
    void Disabled() override { Turn(TurnInWind({wind, 0})); } // a picture of its wearer stands still

    void LateUpdate() override {
        const float seconds = Time::Delta();
        if (seconds <= 0) return;
        const float facing = std::copysign(1.f, Object().World().scale.x);
        const Vec2 moved = Vec2(Position() - last_) / seconds, speed(moved.x * facing + wind, moved.y);
        last_ = Position();
        const float wave = std::sin(float(Time::GameNow()) * 19 + drawn) * std::min(speed.Length(), 20.f) * flutter;
        Swing(TurnInWind(speed) + wave, seconds);
    }

private:
    // A spring pulls the cloth to the wanted turn. Short steps keep it calm in a long frame.
    void Swing(float wanted, float seconds) {
        for (float rest = seconds; rest > 0; rest -= 0.01f) {
            const float step = std::min(rest, 0.01f);
            spin_ += ((wanted - turn_) * kStiffness - spin_ * kDamping) * step;
            turn_ += spin_ * step;
        }
        Turn(turn_);
    }
    // Returns the degrees that the cloth turns when the air comes from the front at this speed.
    float TurnInWind(Vec2 speed) const {
        const Vec2 pull(-speed.x * kDrag, -speed.y * kDrag - 1);
        return std::clamp(Rotation(pull.Angle() - drawn).Signed(), least, most);
    }
    void Turn(float degrees) {
        turn_ = degrees;
        Object().SetLocalRotation(Rotation(turn_));
    }

    Vec3 last_;
    float turn_ = 0, spin_ = 0;
};
COMPONENT(TrailingCloth)
