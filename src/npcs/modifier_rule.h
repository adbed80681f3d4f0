#pragma once
#include "common/types/modifier.h"

struct ModifierRule {
    // What a property does beside adding to its place in the table.
    enum class Effect {
        None,
        Camouflages, // doesn't add, but takes a share of what is missing: 50 and 50 make 75
        RevealsMap,
        BurnsInDash,
        FreezesInDash,
        Ricochets, // the last three work as properties of the gun
        Pierces,
        PiercesAll
    };

    Modifier modifier;
    float defaultValue; // of an item that is given the property by chance
    Effect effect = Effect::None;
};
extern const std::array<ModifierRule, Index(Modifier::NumModifiers)> kModifierRules; // by Modifier
