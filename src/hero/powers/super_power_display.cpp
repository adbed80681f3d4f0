// What a player sees of a power: its corner of the HUD, and the frame round the screen.
#include "core/game_master.h"
#include "engine/animation/animator.h"
#include "engine/data/texts.h"
#include "engine/time.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/super_power.h"
#include "presentation/camera/gui_camera.h"
#include "ui/hud/in_game_ui.h"
#include "ui/hud/super_power_ui.h"
#include "ui/widgets/shown_number.h"

namespace {
std::string InTenths(float seconds) {
    return ShownTenths(int(std::max(0.f, seconds) * 10));
}
}

void SuperPower::FindSlot(const Ref<Component>& widget) {
    const Ref<Animator> slot = widget ? widget->Object().Parent()->GetComponent<Animator>() : nullptr;
    if (slot && slot != guiAnimator) slot->SetBool("Visible", true);
    guiAnimator = slot;
}

void SuperPower::TellSlot(AnimatorName trigger) const {
    if (guiAnimator) guiAnimator->SetTrigger(trigger);
}

void SuperPower::UpdateAnim() {
    TellSlot("Update");
}

// Only the latest trigger may stay set, because a hidden widget would keep all of them.
void SuperPower::Tell(const Ref<SceneObject>& widget, AnimatorName trigger) {
    const Ref<Animator> animator = widget ? widget->GetComponentInChildren<Animator>(kInactiveToo) : nullptr;
    if (!animator) return;
    animator->ResetTriggers();
    animator->SetTrigger(trigger);
}

// One number tells the seconds while the power runs, and after that the kills until the next usage.
void SuperPower::ShowCharges() {
    const bool isRunning = actualDuration > 0, isFull = !isRunning && availableUsages >= MaxUsages();
    if (isRunning) actualDuration -= Time::Delta();
    ShowUsages();
    if (const Ref<Text> counter = Own(&InGameUI::superPowerChargesCounter)) {
        counter->Object().SetActive(!isFull);
        counter->color = isRunning ? kFull : kFilling;
        counter->text = isRunning ? InTenths(actualDuration) : std::to_string(actualRequiredCharges - chargingCounter);
    }
    if (const Ref<Image> icon = Own(&InGameUI::superPowerTypeIcon); icon && isFull) icon->color = Color();
    const Ref<Image> cooldown = Own(&InGameUI::superPowerCooldown);
    if (cooldown) cooldown->fillAmount = isFull ? 1 : float(chargingCounter) / float(actualRequiredCharges);
    FindSlot(cooldown);
}

void SuperPower::ShowUsages() const {
    if (const Ref<Text> count = Own(&InGameUI::superPowerCount)) count->text = std::to_string(availableUsages);
}

void SuperPower::ShowWhetherFull() const {
    Tell(Own(&InGameUI::superPowerAdd), availableUsages > 0 ? "Full" : "Idle");
}

void SuperPower::AnnounceUsage() {
    ShowWhetherFull();
    const Ref<SceneObject> popUp = Own(&InGameUI::superPowerGuiPopUp);
    if (const Ref<Label> label = popUp ? popUp->GetComponentInChildren<Label>(kInactiveToo) : nullptr)
        label->text = Texts::Get(kind == Powers::Granades ? "SuperPower.GrenadeReady" : "SuperPower.PowerReady");
    Tell(popUp, "Show");
}

Ref<SuperPowerUI> SuperPower::Frame() {
    return GameMaster::gm && GameMaster::gm->guiCamera ? GameMaster::gm->guiCamera->superPowerUi : nullptr;
}

void SuperPower::ShowFrame() const {
    const Ref<SuperPowerUI> frame = Frame();
    if (!frame) return;
    frame->SetActualSuperPower(kind);
    frame->anim->ResetTrigger("Warning");
    frame->anim->SetBool("Visible", true);
    frame->anim->Play("Appear"); // it may be blinking for the use before
}

void SuperPower::FlashFrame() const {
    const Ref<SuperPowerUI> frame = Frame();
    if (!frame) return;
    if (const Ref<SuperPower> other = RunningPowerOfPartner()) return frame->SetActualSuperPower(other->kind);
    frame->anim->ResetTrigger("Warning");
    frame->anim->SetTrigger("Blast");
}

void SuperPower::HideFrame() const {
    const Ref<SuperPowerUI> frame = Frame();
    if (!frame) return;
    const Ref<SuperPower> other = RunningPowerOfPartner();
    if (!other) return frame->anim->SetBool("Visible", false);
    other->ShowFrame();
    frame->anim->Play(other->actualDuration > kWarning ? "Shown" : "Warning");
}

Ref<SuperPower> SuperPower::RunningPowerOfPartner() const {
    if (!SessionData::instance) return {};
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::instance->activePlayers) {
        if (!hero || hero == player || hero->superPowers.empty()) continue;
        if (const Ref<SuperPower>& power = hero->superPowers[0]; power && power->isActive) return power;
    }
    return {};
}
