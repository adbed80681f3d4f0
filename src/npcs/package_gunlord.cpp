/*
 * Applies COMPONENT to PackageGunlord, which adds only a flag to InteractableItem.
 */
#include "npcs/package_gunlord.h"

COMPONENT(PackageGunlord)
