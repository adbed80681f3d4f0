#pragma once
#include "engine/physics/collider.h"
#include "hero/powers/super_power.h"

// A wave that spreads in steps from where the hero stood, and freezes the enemies that it reaches.
class IceBlast : public SuperPower {
public:
    static constexpr float kFreezeTime = 5; // seconds
    float radius = 30;                      // how many steps the wave takes
    FIELDS(radius)

    int actualRadius = 0; // units; 0 while there is no wave

    IceBlast() : SuperPower(Powers::IceBlast, kFreezeTime) {}
    void ApplyPower() override;
    void StopWave(); // it doesn't follow the hero into the next room

private:
    void SendWave(float seconds);
    Routine Spread(float seconds);
    void FreezeWave();
    void FreezeEnemiesInWave();

    bool hasSentWave = false;
    Vec2 startPosition;
    std::array<Ref<Collider>, 256> collidersInRadius;
    RoutineId spreading;
};
