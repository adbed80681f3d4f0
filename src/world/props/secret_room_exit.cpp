#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "ui/gameplay_tools.h"
#include "world/world.h"

// Leads the hero who touches it out of a secret room.
// TODO: remove it once the room's reward does that.
class SecretRoomExit : public Component {
public:
    void TriggerEntered(const Ref<Collider>&) override {
        if (!CurrentRoom()->isSecretLevel || !TorvexMultiplayer::IsHost()) return;
        const auto leave = [] { World::FindInstance()->ToggleSecretLevel(); };
        World::FindInstance()->StartRoutine(GameplayTools::FadeOutAndInvokeMethod(leave, {1, 1, 1, 1}));
    }
};
COMPONENT(SecretRoomExit)
