#pragma once
#include "engine/objects/component.h"

class GuiCamera;

// Sets how fast the game runs and how long a physics step is. Several effects want it slower at the same time: the
// slowest one wins, and the change is eased. Switched off while the game is paused.
class TimeManager : public Component {
public:
    float bulletTimeModifier = 1, damageTimeModifier = 1, bossKillTimeModifier = 1;
    float miniPauseTimeModifier = 1; // next to nothing for the moment in which a heavy weapon hits
    float damageTimeDurationLeft = 0, bossKillTimeDurationLeft = 0;
    float interpolatedTime = 1;
    float enterLevelTimeModifier = 1; // a room's first frame stands still
    float specialModeModifier = 1;    // of the time-shift and the rhythm mode
    Ref<GuiCamera> guiCamera;
    static constexpr float fixedDeltaTime = 0.005f;
    static constexpr float LegacyForceMultiplier = 4;

    void SetDamageTime(float modifier, float duration);
    void SetBossKillTime(float modifier, float duration);
    void MiniPause(float modifier, float duration); // in real seconds; of several the one that ends last counts
    void EnterLevel();
    void ResetTime();

    void Created() override;
    void Start() override;
    void FixedUpdate() override;
    void Update() override;

private:
    float miniPauseLeft_ = 0;
};
