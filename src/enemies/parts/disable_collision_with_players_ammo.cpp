#include "core/run/session_data.h"
#include "engine/physics/collider.h"

// Shots that heroes fire while this is on pass through its object, for the whole of their flight.
class DisableCollisionWithPlayersAmmo : public Component {
public:
    void Created() override { collider = GetComponent<Collider>(); }
    void Enabled() override { SessionData::FindInstance()->ammoToIgnoreCollisionColliders.push_back(collider); }
    void Disabled() override { // also before it is destroyed
        if (const Ref<SessionData> session = SessionData::FindInstance())
            std::erase(session->ammoToIgnoreCollisionColliders, collider);
    }

private:
    Ref<Collider> collider;
};
COMPONENT(DisableCollisionWithPlayersAmmo)
