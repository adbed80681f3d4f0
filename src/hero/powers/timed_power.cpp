#include "hero/powers/timed_power.h"

#include "common/prefab_reference.h"
#include "engine/animation/animator.h"
#include "ui/hud/super_power_ui.h"

void TimedPower::UsePower() {
    if (isActive && availableUsages > 0) EndPower();
    SuperPower::UsePower();
}

void TimedPower::ApplyPower() {
    SuperPower::ApplyPower();
    ShowFrame();
    if (const Ref<SceneObject> aura = PrefabReference::GetPrefab(auraTemplate_)) aura_ = Instantiate(aura, Object());
    timer_ = StartRoutine(SetInactiveAfter(Duration()));
}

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
