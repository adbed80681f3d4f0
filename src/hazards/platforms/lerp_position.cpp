#include "engine/objects/component.h"
#include "engine/time.h"

// Swings its object between two places of the world, slowing down at both.
class LerpPosition : public Component {
public:
    Vec3 from, to;
    float time = 0; // seconds from one to the other
    bool looped = false;
    FIELDS(from, to, time, looped)

    void Update() override {
        timer += Time::Delta();
        if (looped && timer >= time + 2 * kLead) timer -= time + 2 * kLead;
        if (time > 0) SetPosition(Lerp(from, to, (1 - std::cos((timer - kLead) / time * kPi)) / 2));
    }

private:
    static constexpr float kLead = 2; // seconds until it first reaches `from`
    float timer = 0;
};
COMPONENT(LerpPosition)
