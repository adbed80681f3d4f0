#include "npcs/shops/package_epilogue_shop.h"

COMPONENT(PackageEpilogueShop)
