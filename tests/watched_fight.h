#pragma once
#include "boss_fight.h"
#include "npcs/inventory.h"

#include <gtest/gtest.h>

// The hero stands still, without any gear by which a hit could miss him, and survives it.
class WatchedFight : public BossFight {
public:
    explicit WatchedFight(DamageSource kind) : BossFight(kind), boss(machines.at(0)) {
        hero->inventory->Clear(false);
        CloseCard();
    }

    void SetHealth(float share) {
        boss->Body()->Health = Round(share * float(boss->Body()->initialHealth));
        game.Frames(2);
    }
    bool Shows(std::string_view part) const { return boss->Object().FindChild(part)->IsActive(); }

    // Plays on until the boss has paused and attacked once, and returns the attack's name.
    std::string NextAttack() {
        const auto until = [this](bool pauses) {
            EXPECT_TRUE(
                game.Until([&] { return Heal(), (boss->CurrentState() == boss->GetStates()[0]) == pauses; }, 20));
        };
        until(false);
        const std::string attack = boss->StateName();
        until(true);
        return attack;
    }

    Ref<BossStateMachine> boss;
};
