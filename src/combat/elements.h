#pragma once
#include "common/types/modifier.h"

#include <array>

class Inventory;

// The entries of a hero's ammoModifierColors and ammoModifier2DColors.
enum ElementColor { kNoElement, kIce, kFire, kPoison };

// The items of one family that bring an element. Of several that a hero has, the last one shows.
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

// Whether a ray or a blade with that item gives its element: always to an enemy with less than the item's percent of
// its health left, else a tenth as often as that.
bool Afflicts(const Inventory& items, Modifier item, float healthLeft);
