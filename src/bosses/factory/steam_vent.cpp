#include "common/types/damage_callbacks.h"
#include "engine/animation/animator.h"
#include "hazards/check_player_trigger.h"

// Lets a machine's steam off straight down, however the machine is turned. The animator warns while a hero is in
// `zone`, and then scalds whoever has stayed.
class SteamVent : public Component, public IOnKill {
public:
    Ref<CheckPlayerTrigger> zone;
    FIELDS(zone)
    NEEDS("parameters: Near")

    void Update() override {
        Object().SetWorldRotation(Rotation(0));
        GetComponent<Animator>()->SetBool("Near", zone->playerInside);
    }

    void OnKill() override {
        SetEnabled(false);
        GetComponent<Animator>()->SetBool("Near", false);
    }
};
COMPONENT(SteamVent)
