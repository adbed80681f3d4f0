/*
 * Looks for the options once, even among inactive objects, and remembers them.
 */
#include "core/game_options.h"

#include "engine/scenes/scene.h"

Ref<GameOptions> GameOptions::FindInstance() {
    if (!instance) instance = FindFirst<GameOptions>(Inactive::Include);
    return instance;
}
COMPONENT(GameOptions)
