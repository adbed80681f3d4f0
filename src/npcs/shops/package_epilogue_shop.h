#pragma once
#include "npcs/shops/package_shop.h"

// A shop in the epilogue's first room.
// TODO: its wares.
class PackageEpilogueShop : public PackageShop {
public:
    bool isAvailableOnlyInCoop = false, blocked = false;
    FIELDS(isAvailableOnlyInCoop, blocked)
};
