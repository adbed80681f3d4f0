/*
 * Registers the component that refers to the chest keepers' windows.
 */
#include "npcs/windows/mystery_chests_ui_root.h"

COMPONENT(MysteryChestsUIRoot)
