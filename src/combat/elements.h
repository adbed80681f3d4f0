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

// `item` gives the chance to burn, freeze or poison. `healthLeft` is the enemy's, from 0 to 1.
bool RollsAffliction(const Inventory& items, Modifier item, float healthLeft);
