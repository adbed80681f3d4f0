#pragma once
#include "engine/objects/component.h"

// Sets the game speed and the length of a physics step. When several effects slow the game, the slowest wins, and
// changes are eased. The component is disabled during a pause.
class TimeManager : public Component {
public:
    float bulletTimeModifier = 1; // as long as a hero's power lasts, also into another book
    float damageTimeModifier = 1, bossKillTimeModifier = 1;
    float miniPauseTimeModifier = 1; // near 0 during the hit-stop of a heavy weapon
    float damageTimeDurationLeft = 0, bossKillTimeDurationLeft = 0;
    float interpolatedTime = 1;
    float enterLevelTimeModifier = 1; // a room's first frame stands still
    float specialModeModifier = 1;    // of the time-shift and the rhythm mode
    static constexpr float fixedDeltaTime = 0.005f;
    static constexpr float LegacyForceMultiplier = 4;

    void SetDamageTime(float modifier, float duration);
    void SetBossKillTime(float modifier, float duration);
    void MiniPause(float modifier, float duration); // real seconds; the pause that ends last wins
    void EnterLevel();
    void ResetTime();

    void Created() override;
    void Start() override;
    void FixedUpdate() override;
    void Update() override;

private:
    void ChooseFixedDelta();
    void CountDownMiniPause();
    void EndMiniPause();

    float miniPauseLeft_ = 0;
};
