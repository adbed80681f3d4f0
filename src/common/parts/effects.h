#pragma once
#include "engine/objects/component.h"

// Shortcuts to the pool for effects that end by themselves: sparks, numbers, splinters, bolts. Pass a template or one
// of its components. With an empty template, or without a pool, nothing happens.
namespace Effects {
constexpr int kFew = 3; // the default number of instances, enough for an occasional effect

template <class Part> Ref<SceneObject> TemplateOf(const Ref<Part>& part) {
    return part ? Ref<SceneObject>(part->Object()) : nullptr;
}

// Creates `count` instances ahead, so that none is created during a fight.
void Prepare(const Ref<SceneObject>& effect, int count = kFew);
template <class Part> void Prepare(const Ref<Part>& effect, int count = kFew) {
    Prepare(TemplateOf(effect), count);
}

Ref<SceneObject> Show(const Ref<SceneObject>& effect, Vec3 place, Rotation turn = Rotation(0));
template <class Part> Ref<SceneObject> Show(const Ref<Part>& effect, Vec3 place, Rotation turn = Rotation(0)) {
    return Show(TemplateOf(effect), place, turn);
}
}
