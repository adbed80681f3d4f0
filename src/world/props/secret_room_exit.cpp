#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "npcs/secret_entrance.h"
#include "world/world.h"

// Leads the hero who touches it out of a secret room.
// TODO: remove it once the room's reward does that.
class SecretRoomExit : public Component {
public:
    void TriggerEntered(const Ref<Collider>&) override {
        if (!CurrentRoom()->isSecretLevel || !TorvexMultiplayer::IsHost()) return;
        World& world = *World::FindInstance();
        if (const Ref<SecretEntrance> way = world.beforeSecretLevel ? world.beforeSecretLevel->secretEntrance : nullptr)
            world.StartRoutine(way->FadeOutAndToggleSecret());
        else
            world.ToggleSecretLevel();
    }
};
COMPONENT(SecretRoomExit)
