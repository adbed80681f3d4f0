/*
 * Applies COMPONENT to PackageShop, and defines none of its methods.
 */
#include "npcs/package_shop.h"

COMPONENT(PackageShop)
