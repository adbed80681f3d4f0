/*
 * Looks up the SessionData when first asked, even an inactive one, and remembers it.
 */
#include "core/session_data.h"

#include "engine/scenes/scene.h"

Ref<SessionData> SessionData::FindInstance() {
    if (!instance) instance = FindFirst<SessionData>(Inactive::Include);
    return instance;
}
COMPONENT(SessionData, Order{order::kManager})
