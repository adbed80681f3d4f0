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

// Remembers for TellSlot in which corner of the HUD this widget is. It may change during play, because touch controls
// have a corner of their own. That must be shown then.
void SuperPower::RememberSlot(const Ref<Component>& widget) {
    const Ref<Animator> slot = widget ? widget->Object().Parent()->GetComponent<Animator>() : nullptr;
    const bool isNew = slot && slot != guiAnimator;
    if (isNew) slot->SetBool("Visible", true);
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

// Shows how often and how soon the power can be used, or while it is running, for how long.
void SuperPower::ShowOnHud(bool isRunning) {
    const bool isFull = !isRunning && availableUsages >= MaxUsages();
    ShowUsages();
    ShowCounter(isRunning, isFull);
    const Ref<Image> icon = Own(&InGameUI::superPowerTypeIcon);
    if (icon && isFull) icon->color = Color();
    const Ref<Image> charge = Own(&InGameUI::superPowerCooldown);
    if (charge) charge->fillAmount = isFull ? 1 : float(chargingCounter) / float(actualRequiredCharges);
    RememberSlot(charge); // its corner of the HUD is the one to which TellSlot speaks
}

// One number tells the seconds that are left while the power runs, and after that how many kills are missing for the
// next usage.
void SuperPower::ShowCounter(bool isRunning, bool isFull) const {
    const Ref<Text> counter = Own(&InGameUI::superPowerChargesCounter);
    if (!counter) return;
    counter->Object().SetActive(!isFull);
    if (isRunning) {
        counter->color = kFull;
        counter->text = InTenths(actualDuration);
    } else {
        counter->color = kFilling;
        counter->text = std::to_string(actualRequiredCharges - chargingCounter);
    }
}

void SuperPower::ShowUsages() const {
    if (const Ref<Text> count = Own(&InGameUI::superPowerCount)) count->text = std::to_string(availableUsages);
}

void SuperPower::ShowWhetherFull() const {
    Tell(Own(&InGameUI::superPowerAdd), availableUsages > 0 ? "Full" : "Idle");
}

// Tells the player that he has a new usage.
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

// Shows the frame round the screen in the colour of this power, from this state of its animation on.
void SuperPower::ShowFrame(AnimatorName state) const {
    const Ref<SuperPowerUI> frame = Frame();
    if (!frame) return;
    frame->SetActualSuperPower(kind);
    frame->anim->ResetTrigger("Warning");
    frame->anim->SetBool("Visible", true);
    frame->anim->Play(state);
}

// Lets the frame round the screen flash for a power that acts at once. While the partner's power is running, the frame
// only gets back that one's colour, which TakeFrameAndSounds has changed.
void SuperPower::FlashFrame() const {
    const Ref<SuperPowerUI> frame = Frame();
    if (!frame) return;
    if (const Ref<SuperPower> running = RunningPowerOfPartner()) {
        frame->SetActualSuperPower(running->kind);
    } else {
        frame->anim->ResetTrigger("Warning");
        frame->anim->SetTrigger("Blast");
    }
}

// Called when this power ends. Hides the frame round the screen, or shows it for the partner's power while that runs.
void SuperPower::HideFrameUnlessShared() const {
    if (const Ref<SuperPower> running = RunningPowerOfPartner()) {
        const bool isEnding = running->actualDuration <= kWarning;
        running->ShowFrame(isEnding ? "Warning" : "Shown");
    } else if (const Ref<SuperPowerUI> frame = Frame()) {
        frame->anim->SetBool("Visible", false);
    }
}

// Returns the other hero's power while it runs, because both share the frame round the screen.
Ref<SuperPower> SuperPower::RunningPowerOfPartner() const {
    if (!SessionData::instance) return {};
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::instance->activePlayers) {
        const bool isPartner = hero && hero != player;
        if (!isPartner || hero->superPowers.empty()) continue;
        const Ref<SuperPower>& chosen = hero->superPowers[0];
        if (chosen && chosen->isActive) return chosen;
    }
    return {};
}
