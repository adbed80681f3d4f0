#pragma once
#include "engine/objects/component.h"

class InputPlayer;
class SoundEventEmitter;
class SoundTrigger;

// Small helpers for screens and game objects. More of CommonTools is in search.h, texts.h, geometry.h and
// button_glyphs.h.
namespace CommonTools {
// Takes a light from the pool and places it at the object. The light does not follow the object.
Ref<SceneObject> CreateLightSource(const Ref<SceneObject>& followedObject, float size, bool additive, int& poolIdx);

// Selects `button` if nothing is selected and a pad or the menus' keys are in use; UIRoot's function of this name waits
// for a pad. With `refreshHighlight` the button is always selected and highlighted.
void ActivateDefaultButtonIfNeeded(const Ref<SceneObject>& button, bool refreshHighlight);

Ref<InputPlayer> GetJoiningPlayer(); // the player who pressed to join in this frame, if any

// Adds an emitter for the trigger's sound to `target` or to a new child. Returns none when there is no sound.
Ref<SoundEventEmitter> AddEventEmitter(const Ref<SceneObject>& target, const Ref<SoundTrigger>& soundTrigger,
                                       bool createChildObject = false);
}
