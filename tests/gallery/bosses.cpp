#include "boss_fight.h"
#include "engine/log.h"
#include "engine/objects/type_name.h"
#include "gallery.h"
#include "world/generator/boss_lists.h"

#include <set>

namespace {
std::string NameOfState(const StateMachineComponent::State& state) {
    return TypeName(typeid(state));
}
}

// A strip of each fight: the card, three moments of each state when it first comes, its wounds, its end and its reward.
GALLERY(bosses) {
    constexpr float kScale = 0.375f;
    constexpr float kMoments[] = {0.15f, 0.6f, 1.3f};         // seconds in a state
    constexpr float kOpening = 3;                             // seconds
    constexpr float kWounds[] = {0.45f, 0.12f};               // of its health
    constexpr float kAfterDeath[] = {0.4f, 1.2f, 2.2f, 4.5f}; // seconds
    for (const DamageSource kind : AllBosses()) {
        if (!IsWanted(NameOf(kind))) continue;
        BossFight fight(kind);
        if (fight.machines.empty()) continue;
        Sheet strip("boss_" + NameOf(kind));
        strip.Add(ShootScreen(kScale));
        std::set<std::string> shown;
        const auto showOnce = [&](const std::string& moment) {
            if (!shown.insert(moment).second) return;
            Log(NameOf(kind), " picture ", shown.size() + 1, ": ", moment);
            strip.Add(ShootScreen(kScale));
        };
        float sinceDeath = 0;
        while (fight.Play() && sinceDeath <= kAfterDeath[std::size(kAfterDeath) - 1]) {
            for (const Ref<BossStateMachine>& machine : fight.machines)
                for (const float moment : kMoments)
                    if (machine && machine->TimeInActiveState() > moment && machine->CurrentState())
                        showOnce(Join(NameOfState(*machine->CurrentState()), " after ", moment, " s"));
            if (fight.seconds > kOpening) showOnce("the opening"); // a shielded boss may hold its clock still
            for (const float wound : kWounds)
                if (fight.HealthShare() < wound) showOnce(Join("health ", wound));
            if (fight.HealthShare() <= 0) sinceDeath += GameBench::kFrame;
            for (const float moment : kAfterDeath)
                if (sinceDeath > moment) showOnce(Join("dead for ", moment, " s"));
        }
    }
}
