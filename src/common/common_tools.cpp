#include "common/common_tools.h"

#include "common/object_pool.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "presentation/sound/sound_trigger.h"

// Takes a light from the pool and places it at the object. It doesn't follow the object.
Ref<SceneObject> CommonTools::CreateLightSource(const Ref<SceneObject>& followedObject, float size, bool additive,
                                                int& poolIdx) {
    const PrefabReference& registry = *PrefabReference::GetInstance();
    Ref<SceneObject> prefab = additive && registry.additiveLightSourcePrefab ? registry.additiveLightSourcePrefab
                                                                             : registry.lightSourcePrefab;
    Ref<SceneObject> light =
        ObjectPool::Get()->GetFromPoolRepositioned(prefab, followedObject->Position(), Rotation(0), poolIdx);
    light->SetLocalScale({size, size, 1});
    return light;
}

// A mouse or finger needs no selected button.
static bool IsMenuSteeredByButtons() {
    return GameOptions::FindInstance()->isUsingPad || GameMaster::GetAxis("VerticalMenu") != 0 ||
           GameMaster::GetAxis("HorizontalMenu") != 0;
}

// Begins the highlight anew if the button, though selected, doesn't show it.
static void ShowHighlight(const SceneObject& button) {
    const Ref<Animator> animator = button.GetComponent<Animator>();
    if (!animator || animator->IsIn("Highlighted")) return;
    animator->Rebind();
    animator->ResetTriggers();
    animator->SetTrigger("Highlighted");
}

// Gives a pad or the menus' keys a button to begin from, unless one is selected already. With `refreshHighlight` this
// button is selected in any case, and lit up.
void CommonTools::ActivateDefaultButtonIfNeeded(const Ref<SceneObject>& button, bool refreshHighlight) {
    const Ref<EventSystem> events = EventSystem::Current();
    if (!events || !IsMenuSteeredByButtons()) return;
    if (!events->Selected()) events->Select(button);
    if (refreshHighlight && button->GetComponent<Selectable>()) {
        events->Select(button);
        ShowHighlight(*button);
    }
}

Ref<InputPlayer> CommonTools::GetJoiningPlayer() {
    for (const Ref<InputPlayer>& player : Input::Players())
        if (player->WasPressed("Submit")) return player;
    return {};
}

// Adds an emitter for the trigger's sound to `target`, or to a new child. Returns none when there is no sound.
Ref<SoundEventEmitter> CommonTools::AddEventEmitter(const Ref<SceneObject>& target,
                                                    const Ref<SoundTrigger>& soundTrigger, bool createChildObject) {
    if (!soundTrigger || soundTrigger->eventPath.empty()) return {};
    Ref<SceneObject> owner =
        createChildObject ? SceneObject::Make("EventEmitter" + soundTrigger->Name(), target) : target;
    Ref<SoundEventEmitter> emitter = owner->AddComponent<SoundEventEmitter>();
    emitter->Event = soundTrigger->eventPath;
    return emitter;
}
