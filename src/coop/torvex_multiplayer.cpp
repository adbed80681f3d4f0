#include "coop/torvex_multiplayer.h"

#include "engine/scenes/scene.h"

Ref<TorvexMultiplayer> TorvexMultiplayer::Get() {
    if (!instance) instance = FindFirst<TorvexMultiplayer>(Inactive::Include);
    return instance;
}

void TorvexMultiplayer::Created() {
    instance = this;
    isHost = true;
}
COMPONENT(TorvexMultiplayer)
