/*
 * Applies COMPONENT to PackageNinja, which adds only a flag to InteractableItem.
 */
#include "npcs/package_ninja.h"

COMPONENT(PackageNinja)
