#include "presentation/sound/play_sound_on_button_action.h"

#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "engine/animation/animator.h"
#include "engine/ui/selectable.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/devices/controller_manager.h"
#include "presentation/sound/sound_trigger.h"

COMPONENT(PlaySoundOnButtonAction)

namespace {
constexpr float kBetweenSelects = 0.12f; // seconds: a quick way through a list is not a rattle
constexpr float kMouseAtRest = 0.1f;     // seconds after which a mouse has selected nothing

bool HasMouseJustMoved() {
    const Ref<ControllerManager> devices = GameMaster::gm->controllerManager;
    return devices && devices->lastMouseMovementTime < kMouseAtRest;
}

bool IsPushed(ActionKey axis) {
    return GameMaster::GetAxis(axis) != 0 || GameMaster::GetAxisPrev(axis) != 0;
}

bool IsPlayerChoosing() {
    return HasMouseJustMoved() || IsPushed("HorizontalMenu") || IsPushed("VerticalMenu");
}

// The menu's own sounds come from nowhere in the world.
void PlayUsual(const char* trigger) {
    Ref<CameraController> camera = GameMaster::mainCamera;
    PrefabReference::GetPrefab(trigger)->GetComponent<SoundTrigger>()->Play(camera ? Ref<SceneObject>(camera->Object())
                                                                                   : nullptr);
}
}

void PlaySoundOnButtonAction::Start() {
    anim = GetComponent<Animator>();
}

// A button that is selected leaves its normal look. It sounds only when the player has selected it, not the menu.
void PlaySoundOnButtonAction::Update() {
    wasUsable = GetComponent<Selectable>()->IsInteractable();
    if (!anim) return;
    const bool isInTransition = anim->InTransition();
    const bool hasJustBeenSelected = wasActive && !wasInTransition && isInTransition && anim->IsIn("Normal");
    if (hasJustBeenSelected && IsPlayerChoosing() && GameMaster::gm->buttonOnSelectTimer < 0) PlaySelectSound();
    wasInTransition = isInTransition;
    wasActive = true;
}

void PlaySoundOnButtonAction::PlaySelectSound() {
    GameMaster::gm->buttonOnSelectTimer = kBetweenSelects;
    bool isDown = GameMaster::GetAxis("VerticalMenu") < 0 || GameMaster::GetAxisPrev("VerticalMenu") < 0;
    if (soundOnSelect)
        soundOnSelect->Play(Object());
    else
        PlayUsual(isDown ? "TriggerUISelectDown" : "TriggerUISelect");
}

void PlaySoundOnButtonAction::PlaySubmitSound() {
    if (dontPlaySubmit || !wasUsable) return; // the press itself may have locked it since
    if (soundOnSubmit)
        soundOnSubmit->Play(Object());
    else
        PlayUsual("TriggerUIClick");
}
