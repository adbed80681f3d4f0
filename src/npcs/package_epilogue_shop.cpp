/*
 * Applies COMPONENT to PackageEpilogueShop, and defines none of its methods.
 */
#include "npcs/package_epilogue_shop.h"

COMPONENT(PackageEpilogueShop)
