/*
 * Runs two kinds of wing volleys as states, one for the outer firearms and one for the inner. The
 * heavy bomb has no state: Update counts down to it after the states have had their turn, so
 * neither waits for the other.
 */
#include "bosses/boss_state_machine_2.h"
#include "combat/firearm.h"
#include "enemies/enemy_time.h"

// A bomber that scatters bombs from its wings, and drops a heavy one by the clock whatever else it does.
class BossHeli02StateMachine : public BossStateMachine2 {
public:
    std::vector<Ref<Firearm>> wingsBombsFirearmsOutside, wingsBombsFirearmsInside;
    Ref<Firearm> mainBomFirearm;
    float timeToMainBomb = 2; // seconds
    FIELDS(wingsBombsFirearmsOutside, wingsBombsFirearmsInside, mainBomFirearm, timeToMainBomb)

    float timeToMainBombNow = 0;

    void Start() override {
        AddTwice<StateInactive>(*this);
        Add<StateShooting>(*this, Volleys::Scattered(wingsBombsFirearmsOutside));
        Add<StateShooting2>(*this, Volleys::Scattered(wingsBombsFirearmsInside));
        timeToMainBombNow = timeToMainBomb;
        mainBomFirearm->shootingDirection = {0, -1};
        BossStateMachine2::Start();
    }

    void Update() override {
        BossStateMachine2::Update();
        timeToMainBombNow -= EnemyDelta();
        if (timeToMainBombNow >= 0) return;
        mainBomFirearm->InitShoot();
        // Starts again from the full time, so whatever a long frame overshot is dropped.
        timeToMainBombNow = timeToMainBomb;
    }
};
COMPONENT(BossHeli02StateMachine)
