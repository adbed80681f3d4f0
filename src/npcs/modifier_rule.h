#pragma once
#include "common/types/modifier.h"

struct ModifierRule {
    // What a property does besides adding to the table of modifiers.
    enum class Effect {
        None,
        Camouflages, // doesn't add, but takes a share of what is missing: 50 and 50 make 75
        Recurs,      // doesn't add, as it comes once in so many kills: 10 and 10 make 5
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

    float Combine(float first, float second) const; // the values of two things that both give it
};
extern const std::array<ModifierRule, Index(Modifier::NumModifiers)> kModifierRules; // by Modifier

// Shoulder guards neither carry nor show these.
constexpr bool IsDashModifier(Modifier modifier) {
    using enum Modifier;
    return modifier == DashTime || modifier == FireDash || modifier == FreezingDash || modifier == MultipleAirDash ||
           modifier == AirDashDamageReduction;
}
