#include "hero/powers/timed_power.h"

#include "common/prefab_reference.h"
#include "engine/animation/animator.h"
#include "ui/hud/super_power_ui.h"

// Used again while it runs, the power ends and begins anew.
void TimedPower::UsePower() {
    if (isActive && availableUsages > 0) EndPower();
    SuperPower::UsePower();
}

// Frames the screen, gives the hero an aura, and ends by itself after its time. An earlier use must have ended before.
void TimedPower::ApplyPower() {
    SuperPower::ApplyPower();
    ShowFrame("Appear"); // also when it is still blinking for the use before
    if (const Ref<SceneObject> aura = PrefabReference::GetPrefab(auraTemplate_)) aura_ = Instantiate(aura, Object());
    timer_ = StartRoutine(SetInactiveAfter(Duration()));
}

// Ends the power when its time is up. Frame and aura blink shortly before.
Routine TimedPower::SetInactiveAfter(float time) {
    const float warning = std::min(kWarning, time / 2);
    co_await Seconds(time - warning);
    if (const Ref<SuperPowerUI> frame = Frame()) frame->anim->SetTrigger("Warning");
    Tell(aura_, "Warning");
    co_await Seconds(warning);
    EndPower();
}

void TimedPower::Undo() {
    StopRoutine(timer_);
    actualDuration = 0;
    if (aura_) Destroy(aura_);
}
COMPONENT(TimedPower)
