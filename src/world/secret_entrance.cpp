/*
 * Toggles the secret level from a fade's callback, which looks up the world only then.
 */
#include "world/secret_entrance.h"

#include "ui/gameplay_tools.h"
#include "world/world.h"

Routine SecretEntrance::FadeOutAndToggleSecret() {
    return GameplayTools::FadeOutAndInvokeMethod([] { World::FindInstance()->ToggleSecretLevel(); }, {1, 1, 1, 1});
}
COMPONENT(SecretEntrance)
