#include "combat/firearm.h"
#include "engine/time.h"

// A gun whose `shootDelay` may be longer than the time between two shots, so that a whole burst can be announced. A
// plain Firearm would start its delay again with each request, and fire only the last one.
class QueuingFirearm : public Firearm {
public:
    void InitShoot() override {
        if (shoot) return laterShots_.push_back(shootDelay);
        laterShots_.clear(); // they were called off by whoever cleared `shoot`
        Firearm::InitShoot();
    }

    void Update() override {
        for (float& seconds : laterShots_) seconds -= Time::Delta();
        Firearm::Update();
        if (!didFireLastFrame || laterShots_.empty()) return;
        shoot = true;
        shootCountdown = laterShots_.front();
        laterShots_.erase(laterShots_.begin());
    }

private:
    std::vector<float> laterShots_; // the seconds until each
};
COMPONENT(QueuingFirearm)
