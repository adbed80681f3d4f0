/*
 * Hides the frame and drops a waiting Warning, which could fire later.
 */
#include "ui/super_power_ui.h"

#include "engine/animation/animator.h"

void SuperPowerUI::ResetUi() {
    const Ref<Animator> frame = GetComponent<Animator>();
    frame->ResetTrigger("Warning");
    frame->SetBool("Visible", false);
}
COMPONENT(SuperPowerUI)
