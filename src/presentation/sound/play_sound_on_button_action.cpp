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

// Plays one of the menu's own sounds. They come from nowhere in the world, so they are heard where the camera is.
void PlayUsual(const char* trigger) {
    const Ref<CameraController> camera = GameMaster::mainCamera;
    const Ref<SceneObject> listener = camera ? Ref<SceneObject>(camera->Object()) : nullptr;
    PrefabReference::GetPrefab(trigger)->GetComponent<SoundTrigger>()->Play(listener);
}
}

void PlaySoundOnButtonAction::Start() {
    anim = GetComponent<Animator>();
}

// The button sounds when the player selects it, but not as it appears: then the menu has selected it.
void PlaySoundOnButtonAction::Update() {
    wasUsable = GetComponent<Selectable>()->IsInteractable(); // for the sound of a press
    if (!anim) return;
    const bool hasAnotherSounded = GameMaster::gm->buttonOnSelectTimer >= 0;
    const bool hasJustAppeared = !wasActive;
    const bool isChosen = BeginsToLookSelected() && IsPlayerChoosing();
    if (isChosen && !hasJustAppeared && !hasAnotherSounded) PlaySelectSound();
    wasInTransition = anim->InTransition();
    wasActive = true;
}

// The animator of a button leaves its state "Normal" when the button is selected.
bool PlaySoundOnButtonAction::BeginsToLookSelected() const {
    return anim->InTransition() && !wasInTransition && anim->IsIn("Normal");
}

// The usual sound differs when the player goes down a list.
void PlaySoundOnButtonAction::PlaySelectSound() {
    GameMaster::gm->buttonOnSelectTimer = kBetweenSelects;
    if (soundOnSelect) {
        soundOnSelect->Play(Object());
        return;
    }
    const bool goesDown = GameMaster::GetAxis("VerticalMenu") < 0 || GameMaster::GetAxisPrev("VerticalMenu") < 0;
    PlayUsual(goesDown ? "TriggerUISelectDown" : "TriggerUISelect");
}

void PlaySoundOnButtonAction::PlaySubmitSound() {
    if (dontPlaySubmit || !wasUsable) return; // the press itself may have locked it since
    if (soundOnSubmit)
        soundOnSubmit->Play(Object());
    else
        PlayUsual("TriggerUIClick");
}
