/*
 * Runs a boss that hovers over the hero and goes through a fixed round of big shot, spread and
 * beam, broken by a diving attack when its health has crossed a mark. StateInactive is where the
 * next attack is picked, from the one that came before and from the health at the last choice. The
 * hovering is not part of a state: Update does it while isFollowingPlayer is set. The dive clears
 * that flag on entering and sets it on leaving, so that two movements don't pull at the boss in
 * the same frame.
 */
#include "bosses/hive/boss_beam.h"
#include "bosses/pauses.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

// Hovers above a hero and fires downward: a big shot, a spread, a beam. At two depths of its wounds it comes down in
// an electric field and sweeps the floor.
class BossUfoStateMachine : public BossStateMachine2 {
    static constexpr float kFirstLanding = 0.75f, kSecondLanding = 0.2f; // of its health
    static constexpr float kFollowSpeed = 7;
    static constexpr float kFallSpeed = 27, kSweepSpeed = 20, kClimbSpeed = 20; // units a second
    static constexpr float kClimbsAbove = 15, kHeadroom = 7; // units: above the hero, or else below the ceiling

public:
    Ref<Firearm> bigBulletFirearm, multipleBulletsFirearm;
    Ref<SceneObject> secondFirepoint; // behind both guns
    Ref<Animator> engineAnimator;
    Ref<SceneObject> laserBeamTransform, laserBeamToScale, secondBeamTransform;
    float yAttackPosition = -34, xAttackPositionRight = 34, xAttackPositionLeft = -15; // of the sweeps, in the room
    Ref<SceneObject> voltageGameObject;
    int flyingHeight = 17;                       // units above the hero
    float additionalTimeBetweenShootings = 0.3f; // seconds after the big shot
    Ref<SoundEventEmitter> laserEventEmitter, fallLandAttackEventEmitter;
    FIELDS(bigBulletFirearm, multipleBulletsFirearm, secondFirepoint, engineAnimator, laserBeamTransform,
           laserBeamToScale, secondBeamTransform, yAttackPosition, xAttackPositionRight, xAttackPositionLeft,
           voltageGameObject, flyingHeight, additionalTimeBetweenShootings, laserEventEmitter,
           fallLandAttackEventEmitter)
    NEEDS("engineAnimator parameters: Laser", "engineAnimator states: Laser_Start Idle")

    bool isFollowingPlayer = false;

    void Start() override {
        Volleys spread = ShotAlongItsLine(multipleBulletsFirearm, 18);
        spread.angleType = Volleys::BulletsAngleType::GivenAngle;
        spread.numberOfBulletsType = Volleys::NumBullets::ConstantBulletNumber;
        spread.startNumberOfBullets = 10;

        AddTwice<StateInactive>(*this);
        AddTwice<StateLaserBasic>(*this);
        AddTwice<StateFallLandAttack>(*this);
        Add<StateShooting>(*this, ShotAlongItsLine(bigBulletFirearm, 20));
        Add<StateShooting2>(*this, spread);
        stateInactive = &typeid(StateInactive);
        BossStateMachine2::Start();
        isFollowingPlayer = true;
        FollowPlayer(kFollowSpeed);
    }

    void Update() override {
        BossStateMachine2::Update();
        if (isFollowingPlayer) FollowPlayer(kFollowSpeed);
    }

    void FollowPlayer(float speed) {
        BossStateMachine2::FollowPlayer(
            speed,
            {.moveY = true, .yDistance = float(flyingHeight), .wallRaycastDistance = 10, .ceilingRaycastDistance = 10});
    }

private:
    struct StateInactive : RememberingPause<BossUfoStateMachine> {
        using RememberingPause::RememberingPause;

        void Update() override {
            // Compared with the health at the last choice, so wounds taken during an attack count
            // as well as those of the pause. A fall from 0.8 to 0.1 crosses both marks at once and
            // still gives a single landing.
            const bool lands = HasJustFallenTo(kFirstLanding) || HasJustFallenTo(kSecondLanding);
            const float rest = Follows<StateShooting>() && !lands ? machine.additionalTimeBetweenShootings : 0;
            if (!machine.HasWaited(UsualLength() + float(machine.additionalTimeBetweenAttacks) + rest)) return;
            if (!World::FindInstance()->CanEnemiesAttack()) return;
            machine.Choose(lands ? typeid(StateFallLandAttack) : NextShot());
            lastHealthPercentage = machine.HealthShare();
        }
        // The round is big shot, spread, beam. With no attack before it, or after a landing, it
        // begins again with the big shot.
        const std::type_info& NextShot() const {
            if (Follows<StateShooting>()) return typeid(StateShooting2);
            return Follows<StateShooting2>() ? typeid(StateLaserBasic) : typeid(StateShooting);
        }
    };

    struct StateLaserBasic : StateOf<BossUfoStateMachine> {
        using StateOf::StateOf;
        // The animator may still be in Idle when the trigger has just been set. Without this flag
        // the test for Idle would end the attack before it began.
        bool waitingForAttackAnimation = false;

        void OnEnter(State*) override {
            waitingForAttackAnimation = true;
            machine.engineAnimator->SetTrigger("Laser");
            machine.laserEventEmitter->Play();
            machine.attackEvent->Play();
        }
        void Update() override {
            if (waitingForAttackAnimation) {
                waitingForAttackAnimation = !machine.engineAnimator->IsIn("Laser_Start");
                return;
            }
            MeasureBossBeam(machine.laserBeamTransform, machine.laserBeamToScale, machine.secondBeamTransform);
            if (machine.engineAnimator->IsIn("Idle")) Shift<StateInactive>();
        }
        void OnLeave(State*) override { machine.laserEventEmitter->Stop(); }
    };

    struct StateFallLandAttack : StateOf<BossUfoStateMachine> {
        using StateOf::StateOf;
        // goBackToTop has to be remembered: as soon as the boss has climbed a unit, its height
        // alone would send it down again.
        bool flyingRight = false, goBackToTop = false;
        int dashesCount = 0; // sweeps still to do

        void OnEnter(State*) override {
            machine.voltageGameObject->SetActive(true);
            machine.isFollowingPlayer = false;
            flyingRight = Random(0, 2) == 1;
            // Two or three, since the upper bound is not drawn.
            dashesCount = Random(2, 4);
            machine.fallLandAttackEventEmitter->Play();
        }
        void Update() override {
            const float height = machine.Position().y - machine.yAttackPosition;
            if (goBackToTop) {
                Climb();
            } else if (height >= 1) {
                // The step is cut to what is left, so the fall can't pass yAttackPosition. It
                // counts as landed with less than a unit to go: at 60 frames a second a height of
                // 1.2 becomes 0.75, and the sweeps begin there.
                Move({0, -std::min(height, kFallSpeed * Time::Delta())});
            } else if (dashesCount >= 1) {
                Sweep();
            } else {
                goBackToTop = true;
                machine.fallLandAttackEventEmitter->Stop();
            }
        }
        void OnLeave(State*) override {
            machine.isFollowingPlayer = true;
            // OnEnter doesn't reset this, so a second landing would start with the climb if it
            // stayed set.
            goBackToTop = false;
            machine.voltageGameObject->SetActive(false);
            machine.fallLandAttackEventEmitter->Stop(); // a client may have drawn more sweeps than the host
        }

        // A sweep is counted when an end is reached, so the first may be short: it starts wherever
        // the boss came down. Two sweeps that start to the right go to the right end, then to the
        // left one.
        void Sweep() {
            const float x = machine.Position().x;
            const bool isAtEnd = flyingRight ? x >= machine.xAttackPositionRight : x <= machine.xAttackPositionLeft;
            if (isAtEnd) {
                flyingRight = !flyingRight;
                --dashesCount;
                if (flyingRight) return; // at the left end it stands for a frame
            }
            // The goal lies a unit beyond the end, 35 or -16 by default, so that the boss surely
            // reaches the end that isAtEnd looks for.
            const float goal = flyingRight ? machine.xAttackPositionRight + 1 : machine.xAttackPositionLeft - 1;
            Move({Toward(x, goal, kSweepSpeed * Time::Delta()) - x, 0});
        }
        void Climb() {
            Move({0, kClimbSpeed * Time::Delta()});
            const Vec2 here = machine.Position();
            const bool isHighEnough = here.y > machine.player->Position().y + kClimbsAbove;
            if (isHighEnough || Physics::Ray(here, {0, 1}, kHeadroom, kWalls)) Shift<StateInactive>();
        }
        // No walls are looked for here, so the fields for the sweeps must describe a free path.
        void Move(Vec2 step) const { machine.SetPosition(machine.Position() + Vec3(step)); }
    };

    Volleys ShotAlongItsLine(const Ref<Firearm>& gun, int speed) const {
        return {.firearms = {gun},
                .aimType = Volleys::AimType::InFrontOfSelf,
                .secondFirePoints = {secondFirepoint},
                .minNumBulletsInRow = 1,
                .minSpeed = speed,
                .attackEvent = attackEvent};
    }
};
COMPONENT(BossUfoStateMachine)
