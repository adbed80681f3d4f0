#pragma once
#include "engine/objects/component.h"

class InputPlayer;
class SoundEventEmitter;
class SoundTrigger;

// Small helps for screens and things of the game. Others of their kind: search.h, texts.h, geometry.h, button_glyphs.h.
namespace CommonTools {
// A light from the pool where the object is. It doesn't follow by itself.
Ref<SceneObject> CreateLightSource(const Ref<SceneObject>& followedObject, float size, bool additive, int& poolIdx);

// For whoever plays a menu by pad or keys: selects this button if nothing is selected. With `refreshHighlight` it is
// selected in any case, and seen to be.
void ActivateDefaultButtonIfNeeded(const Ref<SceneObject>& button, bool refreshHighlight);

Ref<InputPlayer> GetJoiningPlayer(); // who pressed to join in this frame, if anybody

// An emitter for the trigger's sound, on the object or on a new child of it; none without a sound.
Ref<SoundEventEmitter> AddEventEmitter(const Ref<SceneObject>& target, const Ref<SoundTrigger>& soundTrigger,
                                       bool createChildObject = false);
}
