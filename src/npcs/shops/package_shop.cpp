#include "npcs/shops/package_shop.h"

COMPONENT(PackageShop)
