/*
 * Runs a flying boss in a fixed round: several fans from alternating hands, one flame attack, one
 * rocket salvo. The pause state counts the fans and picks the next attack, and the start of a
 * salvo draws the number of fans for the next round. Flight is left to `moveToPoint`, which is
 * given a new target as the round goes on. The falling rockets are run by the frame update and not
 * by a state, so they can outlast the launch; meanwhile `rocketsInAir` keeps the pause from
 * choosing.
 */
#include "bosses/main_boss_state_machine.h"
#include "bosses/move_to_point.h"
#include "bosses/pauses.h"
#include "combat/firearm.h"
#include "enemies/enemy_time.h"
#include "enemies/paths/path_points.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/random.h"

// Flies from spot to spot: at the first its hands fire fans in turn, at the second it sweeps the room with flames, and
// at the third it sends up rockets that rain down on the hero.
class W02BossMain03 : public MainBossStateMachine {
    // The values serve as indices in PlaceOf, so their order must match that of the points in the
    // scene.
    enum Spot { HighSpot, FlameSpot, RocketSpot };       // the first column of its room's flight points
    static constexpr float kAtSpot = 1;                  // units
    static constexpr float kFlamesAfter = 0.9f;          // seconds
    static constexpr float kRocketsAfterFlames = 0.8f;   // seconds
    static constexpr float kFlameHaste = 0.3f;           // so much faster at a danger factor of 1
    static constexpr float kCalmFlightSpeed = 0.5f;      // flights a second
    static constexpr int kFewestFans = 4, kMostFans = 6; // before the flames
    static constexpr int kRocketScatter = 3;             // units

public:
    Ref<Firearm> leftHandFirearm, rightHandFirearm;
    Ref<Animator> rocketsAnimator;
    std::vector<Ref<Firearm>> rocketsFirearms;
    std::vector<Ref<SceneObject>> secondFirepointsTransforms; // one behind each of their muzzles
    int numberOfRockets = 20;                                 // that go up, and as many come down
    float timeBetweenRockets = 0.4f;                          // seconds between two that come down
    Ref<Firearm> fallingRocketFirearm;                        // above the arena
    Ref<SceneObject> fallingRocketSecondFirepoint;            // below it
    int rocketsSpeed = 32;
    std::vector<Ref<Animator>> flameThrowesAnimators;
    Ref<MoveToPoint> moveToPoint;
    float initialTime = 1.5f; // seconds before the first attack
    Ref<SoundEventEmitter> startFlamethrowerEventEmitter, loopFlamethrowerEventEmitter;
    Ref<SoundEventEmitter> firearmsShotEventEmitter, rocketsEventEmitter;
    FIELDS(leftHandFirearm, rightHandFirearm, rocketsAnimator, rocketsFirearms, secondFirepointsTransforms,
           numberOfRockets, timeBetweenRockets, fallingRocketFirearm, fallingRocketSecondFirepoint, rocketsSpeed,
           flameThrowesAnimators, moveToPoint, initialTime, startFlamethrowerEventEmitter, loopFlamethrowerEventEmitter,
           firearmsShotEventEmitter, rocketsEventEmitter)
    NEEDS("animator states: IdleHigh", "animator parameters: High ShootLeft ShootRight Dead",
          "rocketsAnimator parameters: Show", "flameThrowesAnimators states: Hide",
          "flameThrowesAnimators parameters: Start")

    void Start() override {
        actualtimeBetweenRockets = timeBetweenRockets;
        AddTwice<StateInactive>(*this);
        Add<StateShooting>(*this, Fan(leftHandFirearm));
        Add<StateShooting2>(*this, Fan(rightHandFirearm));
        // The launch and the rain both take their count from `numberOfRockets`, so as many rockets
        // come down as went up.
        Add<StateShooting3>(*this, Volleys{.firearms = rocketsFirearms,
                                           .shootingType = Volleys::ShootingType::SingleFirearmSequence,
                                           .aimType = Volleys::AimType::InFrontOfSelf,
                                           .secondFirePoints = secondFirepointsTransforms,
                                           .minNumBulletsInRow = numberOfRockets,
                                           .numberOfBulletsType = Volleys::NumBullets::ConstantBulletNumber,
                                           .minSpeed = rocketsSpeed,
                                           .shotSoundEventEmitter = rocketsEventEmitter});
        fallingRocketFirearm->minSpeed = fallingRocketFirearm->maxSpeed = rocketsSpeed;

        // The order matters: `startPoint` has to take the boss's placed position before
        // SetPosition overwrites it. The boss then begins at the rocket spot with the high spot as
        // its first target.
        moveToPoint->startPoint = Position();
        SetPosition(PlaceOf(RocketSpot));
        moveToPoint->customPosition = PlaceOf(HighSpot);
        MainBossStateMachine::Start();
        AddTwice<StateFlamethrowers>(*this);
        stateInactive = &typeid(StateInactive);
    }

    void Update() override {
        MainBossStateMachine::Update();
        // Being at the target is not enough, since the target may be one of the other spots. The
        // distance leaves out depth, as Vec2 keeps just x and y.
        const bool isAtHighSpot = Vec2(Position() - PlaceOf(HighSpot)).Length() < kAtSpot;
        if (moveToPoint->IsAtTarget() && isAtHighSpot) animator->SetBool("High", true);
        // The countdown runs on between salvos as well. With the default interval it is below zero
        // by the time a salvo begins, so the first rocket comes down without a wait.
        actualtimeBetweenRockets -= EnemyDelta();
        // The drop comes before the test for the end, so the salvo ends in the same frame as its
        // last drop. With 20 rockets 0.4 seconds apart, that is about 7.6 seconds after the first.
        if (actualNumberOfRockets > 0 && actualtimeBetweenRockets < 0) DropRocket();
        if (actualNumberOfRockets == 0 && rocketsInAir) EndSalvo();
        // This gives 0.5 flights a second at a danger factor of 0 and 1.5 at a factor of 1.
        moveToPoint->cosinusSpeedModifier = GetDangerFactor() + kCalmFlightSpeed;
    }

    void OnStateChange(State* previousState, State* nextState) override {
        MainBossStateMachine::OnStateChange(previousState, nextState);
        if (dynamic_cast<StateShooting*>(nextState)) animator->SetTrigger("ShootLeft");
        if (dynamic_cast<StateShooting2*>(nextState)) animator->SetTrigger("ShootRight");
        if (dynamic_cast<StateShooting3*>(nextState)) BeginSalvo();
    }

    // The machine stops without leaving its state, so the flames are put out here.
    void OnKill() override {
        MainBossStateMachine::OnKill();
        animator->SetTrigger("Dead");
        for (const Ref<Animator>& flamethrower : flameThrowesAnimators) flamethrower->Play("Hide");
        loopFlamethrowerEventEmitter->Stop();
        moveToPoint->SetEnabled(false);
    }

private:
    struct StateInactive : RememberingPause<W02BossMain03> {
        using RememberingPause::RememberingPause;
        // The count belongs to the state object and so carries over from one pause to the next;
        // BeginSalvo fills it up again.
        int shootsCount = DrawFans(); // left before the flames

        void OnEnter(State* previous) override {
            RememberingPause::OnEnter(previous);
            if (Follows<StateShooting3>()) machine.rocketsEventEmitter->Stop();
            machine.delayStateChanges = false;
        }
        void OnLeave(State*) override { machine.delayStateChanges = true; }
        void Update() override {
            if (machine.rocketsInAir) return;
            // Nothing sets this time again, so the delay applies once in the fight. It also stands
            // still while rockets are in the air.
            if (machine.initialTime > 0)
                machine.initialTime -= EnemyDelta();
            else if (Decides())
                ChooseAttack();
        }

        // Some fans, then the flames, then the rockets.
        void ChooseAttack() {
            // With a count of 4 the round is four fans, the flames, a wait of 0.8 seconds and the
            // rockets. The pause after the flames is told apart from the one before them by the
            // state it follows.
            if (shootsCount > 0)
                FireFanWhenHigh();
            else if (!Follows<StateFlamethrowers>())
                machine.Choose<StateFlamethrowers>();
            else if (machine.HasWaited(kRocketsAfterFlames))
                machine.Choose<StateShooting3>();
        }

        void FireFanWhenHigh() {
            // These early returns leave the count as it is, so a fan that has to wait for the pose
            // or the flight is not lost.
            if (!machine.animator->IsIn("IdleHigh") || !machine.HasWaited(0)) return;
            if (!machine.moveToPoint->IsAtTarget()) return;
            // A round opens with the left hand, because the pause then follows the rockets or
            // nothing; five fans go left, right, left, right, left.
            machine.Choose(Follows<StateShooting>() ? typeid(StateShooting2) : typeid(StateShooting));
            --shootsCount;
        }
    };

    // The flamethrowers' animation is the whole attack.
    struct StateFlamethrowers : StateOf<W02BossMain03> {
        using StateOf::StateOf;
        bool attacking = false;

        void OnEnter(State*) override {
            machine.animator->SetBool("High", false);
            machine.LeaveFor(FlameSpot);
            machine.startFlamethrowerEventEmitter->Play();
        }
        void Update() override {
            if (!After(kFlamesAfter)) return;
            const std::vector<Ref<Animator>>& flamethrowers = machine.flameThrowesAnimators;
            // The speed is written again in each frame, so a rise in danger during the attack
            // quickens flames that already burn. At a factor of 1 they run at 1.3 times the usual
            // speed.
            for (const Ref<Animator>& flamethrower : flamethrowers)
                flamethrower->speed = 1 + kFlameHaste * machine.GetDangerFactor();
            // The flames wait for the arrival at the flame spot. `attacking` then keeps the
            // trigger and the sound from being started again in the frames that follow.
            if (machine.moveToPoint->IsAtTarget() && !attacking) Ignite();
            // The first flamethrower stands for all of them, so their animations should be equally
            // long.
            const bool areFlamesOut = flamethrowers.at(0)->IsIn("Hide");
            if (areFlamesOut) {
                attacking = false;
                machine.moveToPoint->customPosition = machine.PlaceOf(RocketSpot);
                Shift<StateInactive>();
            }
        }
        void Ignite() {
            attacking = true;
            machine.loopFlamethrowerEventEmitter->Play();
            for (const Ref<Animator>& flamethrower : machine.flameThrowesAnimators) flamethrower->SetTrigger("Start");
        }
        void OnLeave(State*) override { machine.loopFlamethrowerEventEmitter->Stop(); }
    };

    // The upper bound of Random is exclusive, hence the + 1: the draw is 4, 5 or 6.
    static int DrawFans() { return Random(kFewestFans, kMostFans + 1); }

    Volleys Fan(const Ref<Firearm>& hand) const {
        Volleys fan = Volleys::Fan({hand}, 10, 10);
        fan.shotSoundEventEmitter = firearmsShotEventEmitter;
        return fan;
    }

    Vec3 PlaceOf(Spot spot) const {
        return moveToPoint->Columns()->zonesTransforms.at(0).columnsTransforms.at(spot)->Position();
    }

    void LeaveFor(Spot spot) const {
        moveToPoint->customPosition = PlaceOf(spot);
        moveToPoint->isOnCustomPosition = false;
    }

    void BeginSalvo() {
        LeaveFor(RocketSpot);
        rocketsAnimator->SetBool("Show", true);
        rocketsInAir = true;
        actualNumberOfRockets = numberOfRockets;
        // The count has run down to 0 by now. Without a new draw the pause after the salvo would
        // go straight to the flames again.
        FindStateByType<StateInactive>()->shootsCount = DrawFans();
    }

    void EndSalvo() {
        // Clearing the flag releases the waiting pause and keeps Update from ending the salvo
        // again in the next frame.
        rocketsInAir = false;
        moveToPoint->customPosition = PlaceOf(HighSpot);
        rocketsAnimator->SetBool("Show", false);
    }

    void DropRocket() {
        // One draw serves both points. With the same x above and below, the rocket falls straight
        // down wherever the two points stood before.
        const float x = TargetCenter().x + float(Random(-kRocketScatter, kRocketScatter));
        SceneObject &from = *fallingRocketFirearm->firePoint, &to = *fallingRocketSecondFirepoint;
        for (SceneObject* point : {&from, &to}) point->SetPosition(Vec3(x, point->Position().y, point->Position().z));
        fallingRocketFirearm->shootingDirection = Vec2(to.Position() - from.Position()).Unit();
        fallingRocketFirearm->InitShoot();
        --actualNumberOfRockets;
        actualtimeBetweenRockets = timeBetweenRockets;
    }

    bool rocketsInAir = false;
    int actualNumberOfRockets = 0;      // that have yet to come down
    float actualtimeBetweenRockets = 0; // seconds until the next one does
};
COMPONENT(W02BossMain03)
