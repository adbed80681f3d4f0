#pragma once
#include "common/types/modifier.h"

struct ModifierRule {
    // What a property does besides adding to the table of modifiers.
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
    float defaultValue; // the value when the property is added at random
    Effect effect = Effect::None;
};
extern const std::array<ModifierRule, Index(Modifier::NumModifiers)> kModifierRules; // by Modifier

// Shoulder guards neither carry nor show these.
constexpr bool IsDashModifier(Modifier modifier) {
    using enum Modifier;
    return modifier == DashTime || modifier == FireDash || modifier == FreezingDash || modifier == MultipleAirDash ||
           modifier == AirDashDamageReduction;
}
