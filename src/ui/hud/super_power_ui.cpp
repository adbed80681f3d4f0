#include "ui/hud/super_power_ui.h"

#include "engine/animation/animator.h"
#include "engine/ui/image.h"
#include "presentation/sound/sound_trigger.h"
#include "world/variants/choose_color.h"

void SuperPowerUI::Start() {
    Object().SetLocalScale({superPowerUiScale, superPowerUiScale, Object().LocalScale().z});
}

// Gives the frame the look of a power. One without a look of its own changes nothing.
void SuperPowerUI::SetActualSuperPower(Powers power) {
    for (const SuperPowerApperance& appearance : superPowerApperances)
        if (appearance.powerType == power) actualSuperPower = &appearance;
    SetSuperPowerGraphic();
}

void SuperPowerUI::SetSuperPowerColor(Powers power, Color color) {
    for (SuperPowerApperance& appearance : superPowerApperances)
        if (appearance.powerType == power) appearance.superPowerColor = color;
    SetSuperPowerGraphic();
}

// Shows the frame's picture and colour for the power that runs.
void SuperPowerUI::SetSuperPowerGraphic() const {
    if (!actualSuperPower) return;
    for (const Ref<ChooseColor>& part : colorables) part->SetColor(actualSuperPower->superPowerColor);
    targetGraphic->sprite = actualSuperPower->superPowerGraphic;
}

Ref<SoundTrigger> SuperPowerUI::GetActualSound() const {
    return actualSuperPower ? actualSuperPower->superPowerSoundTrigger : nullptr;
}

Ref<SoundTrigger> SuperPowerUI::GetActualSoundEnd() const {
    return actualSuperPower ? actualSuperPower->superPowerEndSoundTrigger : nullptr;
}

// Hides the frame at once.
void SuperPowerUI::ResetUi() {
    anim->ResetTrigger("Warning");
    anim->SetBool("Visible", false);
    anim->Play("Hidden"); // without fading over what comes next
}
COMPONENT(SuperPowerUI)
