#include "npcs/shops/shop_ui.h"

COMPONENT(ShopUI)
