/*
 * Applies COMPONENT to PackageBlueprintUnlock, which adds nothing to InteractableItem so far.
 */
#include "npcs/package_blueprint_unlock.h"

COMPONENT(PackageBlueprintUnlock)
