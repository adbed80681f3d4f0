#include "bosses/move_to_point.h"
#include "bosses/pauses.h"
#include "combat/firearm.h"
#include "engine/animation/animator.h"
#include "world/world.h"

// Flies from point to point, and fires series of volleys from its main guns with one from its side guns between them.
class BossJetpacker01StateMachine : public BossStateMachine2 {
    static constexpr float kTurnsBy = 200;  // degrees a second
    static constexpr float kHeadLimit = 30; // degrees

public:
    std::vector<Ref<Firearm>> mainFirearms, sideFirearms; // two each, hanging down; the second on a mirrored mount
    Ref<Animator> alienAnimator, wingsAnimator;
    FIELDS(mainFirearms, sideFirearms, alienAnimator, wingsAnimator)
    NEEDS("alienAnimator parameters: Direction", "wingsAnimator parameters: Direction")

    void Start() override {
        AddTwice<StateInactive>(*this);
        Add<StateShooting>(*this, Volleys::Steady(mainFirearms, 1, 0.4f, 20));
        Add<StateShooting2>(*this, Volleys::Steady(sideFirearms, 1, 0.4f, 20));
        stateInactive = &typeid(StateInactive);
        BossStateMachine2::Start();
    }

    void Update() override {
        BossStateMachine2::Update();
        TurnPair(mainFirearms);
        TurnPair(sideFirearms);
        ObjectLimitedRotationToPlayer(*head, kHeadLimit, kTurnsBy, 1);
        const int direction = int(GetComponent<MoveToPoint>()->flyingHorizontalDirection);
        alienAnimator->SetInt("Direction", direction);
        wingsAnimator->SetInt("Direction", direction);
    }

private:
    struct StateInactive : RememberingPause<BossJetpacker01StateMachine> {
        using RememberingPause::RememberingPause;
        int shootingSerie = 5; // the side guns fire when it is below 0

        void Update() override {
            if (!machine.HasWaited(UsualLength() + float(machine.additionalTimeBetweenAttacks))) return;
            if (!World::FindInstance()->CanEnemiesAttack()) return;
            const bool isSeriesOver = shootingSerie < 0;
            if (isSeriesOver) {
                shootingSerie = 4;
                machine.Choose<StateShooting2>();
            } else {
                --shootingSerie;
                machine.Choose<StateShooting>();
            }
        }
    };

    void TurnPair(const std::vector<Ref<Firearm>>& guns) const {
        ObjectRotationToPlayer(guns.at(0)->Object(), kTurnsBy, false);
        ObjectRotationToPlayer(guns.at(1)->Object(), kTurnsBy, true);
    }
};
COMPONENT(BossJetpacker01StateMachine)
