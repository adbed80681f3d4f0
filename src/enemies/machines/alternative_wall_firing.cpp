#include "combat/firearm.h"
#include "enemies/enemy_time.h"
#include "enemies/machines/shooting_state_machine.h"
#include "enemies/parts/flippable_object.h"
#include "engine/animation/animator.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "hero/platformer_character_2d.h"

// Goes on firing when a hero hides from it: at a wall near him, where its shots burst.
class AlternativeWallFiring : public ShootingStateMachine {
public:
    OPERATIONS(RotateAwayFromWall)

    void Start() override {
        State* const searching = &AddTwice<StateIdleNotSeeing>(*this);
        ShootingStateMachine::Start();
        wallShootingState = &AddTwice<StateWallShooting>(*this);
        notSeeingState = searching;
    }

    void RotateAwayFromWall() {
        const auto room = [&](float side) {
            return Physics::Ray(enemyHead->Position(), {side, 0}, kLookAround, kWalls).distance;
        };
        flippableObject->SetFacingRight(room(-1) < room(1));
        FirearmRotation(Rotation(0), kRestSpeed, false);
    }

private:
    static constexpr float kBetweenWallShots = 2; // seconds
    static constexpr int kWallShots = 1000, kRestSpeed = 360;
    static constexpr float kProbeStep = 7, kBeforeWall = 2, kNearSpot = 10, kLookAround = 50; // units
    static constexpr int kProbeSteps = 10;                                                    // to each side

    // A hero whom only its head sees counts as hidden.
    bool SearchPlayer() override {
        return ShootingStateMachine::SearchPlayer(/*checkCanShoot=*/true, /*overridePlayer=*/true) && canShoot;
    }

    // Tries one random direction. Returns zero unless its target is in sight from where it meets a wall.
    Vec2 CalculateWallShotDirection() const {
        const auto offset = [] { return kProbeStep * float(Random(-kProbeSteps, kProbeSteps)); };
        const Vec2 probe{offset(), offset()}, center = GetComponent<Collider>()->Center();
        const RayHit wall = Physics::Ray(center, probe, probe.Length(), kWalls);
        if (!wall) return {};
        const Vec2 spot = wall.point - probe.Unit() * kBeforeWall;
        const Vec2 hero = player->playerCenter->Position();
        const RayHit seen = Physics::Ray(spot, hero - spot, kNearSpot, Aiming::SightLayers());
        return seen && seen.collider->Object().layer == player->Object().layer ? wall.point - center : Vec2();
    }

    struct StateIdleNotSeeing : StateOf<AlternativeWallFiring> {
        using StateOf::StateOf;
        int shootRounds = 0;
        float timeToWallShoot = kBetweenWallShots;

        void OnEnter(State* previousState) override {
            timeToWallShoot = kBetweenWallShots;
            if (dynamic_cast<StateIdleSeeing*>(previousState)) shootRounds = kWallShots;
        }
        void Update() override {
            if (machine.seePlayer) return machine.Watch(machine.reactionTime);
            const Vec2 lastSeen = machine.playerSeenTransform->Position();
            machine.FlipToPlayer();
            if (machine.isAlwaysFirearmRotatable) machine.AimFirearmAt(lastSeen);
            if (machine.isAlwaysLookingAtPlayer) machine.HeadRotation(lastSeen);
            const bool hasRoundsLeft = shootRounds >= 1;
            if (hasRoundsLeft) ShootAtWallWhenReady();
        }

        // Looks for a wall near the hidden hero once the wait is over, and goes on looking until it has found one.
        void ShootAtWallWhenReady() {
            timeToWallShoot -= EnemyDelta();
            if (timeToWallShoot >= 0) return;
            machine.wallShootingDirection = machine.CalculateWallShotDirection();
            if (machine.wallShootingDirection == Vec2()) return;
            machine.Shift(*machine.wallShootingState);
            --shootRounds;
        }
    };

    struct StateWallShooting : StateOf<AlternativeWallFiring> {
        using StateOf::StateOf;
        bool hasAlreadyShot = false;

        void OnEnter(State*) override {
            hasAlreadyShot = false;
            machine.flippedThisFrame = false; // it doesn't turn round here, and IsAimed would wait for ever
        }
        void Update() override {
            const Vec2 pivot = machine.secondFirePoint->Position();
            machine.FirearmRotation(pivot + machine.wallShootingDirection, machine.firearmRotationSpeed);
            if (!hasAlreadyShot && machine.IsAimed()) {
                hasAlreadyShot = true;
                machine.SetShootingDirection(machine.wallShootingDirection);
                machine.animator->SetTrigger("Shoot");
                machine.firearm->InitShoot();
            }
            if (hasAlreadyShot && !machine.firearm->shoot) machine.Shift(*machine.notSeeingState);
        }
    };

    State* wallShootingState = nullptr;
    Vec2 wallShootingDirection; // from the middle of its body
};
COMPONENT(AlternativeWallFiring)
