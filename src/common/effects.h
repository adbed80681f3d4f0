#pragma once
#include "engine/objects/component.h"

// The short way to the pool, for what appears somewhere and ends by itself: sparks, numbers, splinters, bolts. A
// template is given as its object or as one of its components. Without one, or without a pool, nothing happens.
namespace Effects {
constexpr int kFew = 3; // of an effect that comes once in a while

template <class Part> Ref<SceneObject> TemplateOf(const Ref<Part>& part) {
    return part ? Ref<SceneObject>(part->Object()) : nullptr;
}

// Makes so many ahead, so that none has to be made in the fight.
void Prepare(const Ref<SceneObject>& effect, int count = kFew);
template <class Part> void Prepare(const Ref<Part>& effect, int count = kFew) {
    Prepare(TemplateOf(effect), count);
}

Ref<SceneObject> Show(const Ref<SceneObject>& effect, Vec3 place, Rotation turn = Rotation(0));
template <class Part> Ref<SceneObject> Show(const Ref<Part>& effect, Vec3 place, Rotation turn = Rotation(0)) {
    return Show(TemplateOf(effect), place, turn);
}
}
