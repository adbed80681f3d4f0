#pragma once
#include "engine/objects/component.h"

// What a widget or an animation does: an operation of some component, bound in content by name:
//     whenClicked: [{call: SoundEventEmitter.Play, on: Whoosh}]
//     whenClicked: [{call: LobbiesListPanel.TurnPage, on: /, with: 1}]
struct Binding {
    Ref<Component> target;
    std::string operation;
    Argument argument;
    FIELDS(target, operation, argument)

    void Call() const { target->Class().Call(*target, operation, argument); }
};
