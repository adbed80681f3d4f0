/*
 * Makes the COMPONENT entries for two classes defined wholly in the header.
 */
#include "ui/items_compare_ui.h"

COMPONENT(WeaponsComparePanel)
COMPONENT(ItemsCompareUI)
