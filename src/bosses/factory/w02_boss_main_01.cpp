/*
 * Runs a flying boss whose states choose and carry out the attacks, while pursuit and gun aiming
 * go on outside them in the frame update. The pause state sits between attacks and looks at the
 * state it follows to settle what comes next: a minigun burst, a random draw, or the second half
 * of the rocket pair. The railgun state holds up the pursuit through `move`, which it clears on
 * entry and sets again on leaving.
 */
#include "bosses/main_boss_state_machine.h"
#include "bosses/pauses.h"
#include "combat/firearm.h"
#include "common/current.h"
#include "enemies/enemy_time.h"
#include "enemies/shooters/railgun.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "hero/platformer_character_2d.h"

// A gunship that drifts after the hero, high above him. After each burst of its miniguns it may fire its railguns, or
// its outer and then its inner rockets.
class W02BossMain01 : public MainBossStateMachine {
    static constexpr float kHeight = 21, kTrailerHeight = 12;              // units above the hero
    static constexpr float kSightLag = 0.2f;                               // seconds
    static constexpr float kPilotSteersFrom = 3;                           // units beside the hero
    static constexpr float kMinigunTurnSpeed = 25, kRailgunTurnSpeed = 10; // degrees a second
    static constexpr int kRailgunChance = 30, kRocketChance = 45;          // percent, after a burst

public:
    float movingSpeed = 1;
    std::vector<Ref<Firearm>> minigunsFirearms;             // all guns hang down at rest
    Ref<SceneObject> railGunsPivotLeft, railGunsPivotRight; // the right one is below a mirrored object
    std::vector<Ref<Railgun>> railguns;
    std::vector<Ref<Firearm>> sideRocketsFirearmsOutside, sideRocketsFirearmsInside;
    bool move = true; // off while the railguns fire
    Ref<Animator> pilotAnimator;
    FIELDS(movingSpeed, minigunsFirearms, railGunsPivotLeft, railGunsPivotRight, railguns, sideRocketsFirearmsOutside,
           sideRocketsFirearmsInside, move, pilotAnimator)
    NEEDS("animator parameters: Dead", "pilotAnimator parameters: Move MovingDirection",
          "minigunsFirearms parameters: Spin")

    void Start() override {
        AddTwice<StateInactive>(*this);
        AddTwice<StateShootingRailguns>(*this);
        Add<StateShooting>(*this, Volleys::Steady(minigunsFirearms, 6, 0.08f, 30));
        Add<StateShooting2>(*this, Volleys::Scattered(sideRocketsFirearmsOutside));
        Add<StateShooting3>(*this, Volleys::Scattered(sideRocketsFirearmsInside));
        MainBossStateMachine::Start();
        stateInactive = &typeid(StateInactive);
    }

    void Update() override {
        MainBossStateMachine::Update();
        // With `move` off, FollowPlayer is skipped, and that is the method that otherwise writes
        // the pilot's Move flag. Without the reset here the pilot could go on steering while the
        // boss hangs still.
        if (move)
            FollowPlayer(movingSpeed);
        else
            pilotAnimator->SetBool("Move", false);
        for (const Ref<Firearm>& minigun : minigunsFirearms) MinigunsRotation(*minigun, kMinigunTurnSpeed);
        RailgunsRotation(*railGunsPivotLeft, kRailgunTurnSpeed, true);
        RailgunsRotation(*railGunsPivotRight, kRailgunTurnSpeed, false);
    }

    void OnKill() override {
        MainBossStateMachine::OnKill();
        animator->SetTrigger("Dead");
        SpinMiniguns(false);
    }

private:
    struct StateInactive : RememberingPause<W02BossMain01> {
        using RememberingPause::RememberingPause;

        // A burst begins without a delay, so the miniguns warn in every pause that may end in one.
        void OnEnter(State* previous) override {
            RememberingPause::OnEnter(previous);
            machine.SpinMiniguns(!Follows<StateShooting2>());
        }
        void Update() override {
            if (Follows<StateShooting2>()) return Shift<StateShooting3>();
            // The wait is 0.5 seconds at a Calm of 0 and 0.8 seconds at a Calm of 1.
            if (machine.HasWaited(0.3f * machine.Calm() + 0.5f)) machine.Choose(NextAttack());
        }
        void OnLeave(State* nextState) override { machine.SpinMiniguns(dynamic_cast<StateShooting*>(nextState)); }

        const std::type_info& NextAttack() const {
            // After anything but a burst the next attack is a burst, so railguns and rockets are
            // drawn only right after one. Then a roll of 0 to 29 gives railguns, 30 to 74 rockets,
            // and 75 to 99 another burst.
            if (!Follows<StateShooting>()) return typeid(StateShooting);
            const int roll = Random(0, 100);
            if (roll < kRailgunChance) return typeid(StateShootingRailguns);
            return roll < kRailgunChance + kRocketChance ? typeid(StateShooting2) : typeid(StateShooting);
        }
    };

    struct StateShootingRailguns : StateOf<W02BossMain01> {
        using StateOf::StateOf;

        void OnEnter(State*) override {
            machine.move = false;
            for (const Ref<Railgun>& railgun : machine.railguns) railgun->InitShoot();
        }
        void Update() override {
            // The first railgun's flag speaks for the whole set, and at() throws if the list is
            // empty.
            if (!machine.railguns.at(0)->isShooting) Shift<StateInactive>();
        }
        void OnLeave(State*) override { machine.move = true; }
    };

    // The farther the hero is to one side, the faster it follows. It climbs and sinks at one speed.
    void FollowPlayer(float speed) {
        // The mean of three moments keeps the boss from copying jumps: a hero who has just risen 3
        // units from level ground lifts the goal by 1.
        const float usualHeight = (TargetPlace(0).y + TargetPlace(2.5f).y + TargetPlace(5).y) / 3;
        const Vec2 goal{TargetPlace(kSightLag).x, usualHeight + (IsTrailerBuild() ? kTrailerHeight : kHeight)};
        const Vec2 gap = goal - Vec2(Position());
        // Whether the pilot steers depends on where the hero is now, but the direction below comes
        // from the delayed goal that the boss really flies to.
        const bool steers = std::abs(player->Position().x - Position().x) > kPilotSteersFrom;
        pilotAnimator->SetBool("Move", steers);
        if (steers) pilotAnimator->SetInt("MovingDirection", gap.x < 0 ? 0 : 1);

        const float step = EnemyDelta() * speed;
        // The root is taken of the bare distance and the sign put back afterwards. A gap of 9
        // units gives 3 steps, a gap of 4 gives 2, and to the left the result is negative.
        const float across = std::copysign(std::sqrt(std::abs(gap.x)), gap.x) * step;
        // The clamp limits the climb to one step and lets a smaller gap close exactly, so the
        // height does not overshoot.
        SetPosition(Position() + Vec3(across, std::clamp(gap.y, -step, step)));
    }

    void MinigunsRotation(Firearm& minigun, float rotationSpeed) const {
        // The guns share one list, so the side is read from the parent's scale; the railgun pivots
        // are told theirs by the caller.
        const bool isMirrored = minigun.Object().Parent()->LocalScale().x <= 0;
        ObjectRotationToPlayer(minigun.Object(), rotationSpeed * Pace(), isMirrored);
    }

    void RailgunsRotation(SceneObject& railgunsPivot, float rotationSpeed, bool leftside) const {
        ObjectRotationToPlayer(railgunsPivot, rotationSpeed * Pace(), !leftside);
    }

    void SpinMiniguns(bool spins) const {
        for (const Ref<Firearm>& minigun : minigunsFirearms) minigun->GetComponent<Animator>()->SetBool("Spin", spins);
    }
};
COMPONENT(W02BossMain01)
