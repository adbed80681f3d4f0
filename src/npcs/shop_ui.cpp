/*
 * Registers ShopUI as a component and defines nothing else.
 */
#include "npcs/shop_ui.h"

COMPONENT(ShopUI)
