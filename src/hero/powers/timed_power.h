#pragma once
#include "hero/powers/super_power.h"

// A power that is on for its duration. The screen is framed and the hero wears an aura meanwhile, and both blink before
// the end. Used again while it runs, it ends and begins anew.
class TimedPower : public SuperPower {
public:
    TimedPower() = default;
    TimedPower(Powers itsKind, float seconds, const char* auraTemplate)
        : SuperPower(itsKind, seconds), auraTemplate_(auraTemplate) {}
    void UsePower() override;
    void ApplyPower() override;

protected:
    void Undo() override;

private:
    Routine SetInactiveAfter(float time);

    const char* const auraTemplate_ = "";
    Ref<SceneObject> aura_;
    RoutineId timer_;
};
