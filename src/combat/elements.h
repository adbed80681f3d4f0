#pragma once
#include "common/types/modifier.h"

#include <array>

class Inventory;

// Indices into a hero's `ammoModifierColors` and `ammoModifier2DColors`.
enum ElementColor { kNoElement, kIce, kFire, kPoison };

// The modifiers of one item family that add an element. When a hero has several, the last one sets the colour.
using ElementItems = std::array<std::pair<Modifier, ElementColor>, 3>;
constexpr ElementItems kElementBullets{
    {{Modifier::FreezingBullet, kIce}, {Modifier::IgniteBullet, kFire}, {Modifier::PoisonBullet, kPoison}}};
constexpr ElementItems kElementPotions{
    {{Modifier::FreezingPotion, kIce}, {Modifier::IgnitePotion, kFire}, {Modifier::PoisonPotion, kPoison}}};
constexpr ElementItems kElementHelpers{{{Modifier::IgniteAutoHelperBullets, kFire},
                                        {Modifier::FreezingAutoHelperBullets, kIce},
                                        {Modifier::PoisionAutoHelperBullets, kPoison}}};

ElementColor ShownElement(const Inventory& items, const ElementItems& family);
inline bool HasElementPotion(const Inventory& items) {
    return ShownElement(items, kElementPotions) != kNoElement;
}

// Rolls whether a ray or melee hit applies the element of `item`. It always does when the enemy's health, in percent,
// is below the item's value; otherwise the chance is a tenth of that value.
bool RollsAffliction(const Inventory& items, Modifier item, float healthLeft);
