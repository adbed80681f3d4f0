/*
 * Runs a boss fight as a state machine in which a pause keeps the attack counters and picks what
 * comes next. OnStateChange counts the arm lasers and volleys as they begin, and starts the head's
 * laser along with a volley. Random choices go through shared slots, which have to be written
 * before the state that reads them is entered. The laser and sweep states find their end by
 * watching animator states, so the code depends on those names. Aiming the head's laser, measuring
 * its beam and shooting from the sides run in the boss's own Update, beside the current state.
 */
#include "bosses/hive/boss_beam.h"
#include "bosses/main_boss_state_machine.h"
#include "bosses/pauses.h"
#include "combat/damageable_object_enemy.h"
#include "enemies/enemy_time.h"
#include "engine/random.h"
#include "hazards/check_player_trigger.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

// Hangs in the middle of his room and goes through three phases of five attacks each: lasers from his arms, volleys
// from their cannons, and sweeps of the laser in his head. Outside the volleys his upper arms keep shooting.
class W03BossMain03 : public MainBossStateMachine {
    static constexpr int kAttacksOfAPhase = 5;
    static constexpr int kLaserTypes = 3, kIdlePoses = 3;
    static constexpr float kUpperArmTurnSpeed = 180; // degrees a second
    // The order matters. LeftLaser and RightLaser also index the two-element arrays of
    // StateArmLaserAttack, so they must stay 0 and 1, and SharePair needs the two values of a pair
    // to be neighbours.
    enum Shared : size_t { LeftLaser, RightLaser, UpperArmsPose, BodyPose, kSharedValues };
    // Values of the arms' State parameter: the code waits for Attack01 after LaserPose and for
    // Attack02 after CannonPose.
    enum ArmPose { LaserPose = 1, CannonPose };

public:
    // In each list the left one comes first.
    std::vector<Ref<Animator>> armsAnimators;
    std::vector<Ref<SceneObject>> armsCannonsGameObjects;
    std::vector<Ref<Firearm>> armsCannonsFirearms;
    std::vector<Ref<Animator>> upperArmsAnimators;
    std::vector<Ref<SceneObject>> upperArmsGameObjects; // they point down, and the right one is below a mirrored object
    float timeBetweenSideAttacks = 2;                   // seconds
    float sideShootDelay = 2;                           // seconds until the first side shot of the fight
    std::vector<Ref<SceneObject>> beamTransforms, beamsToScale, secondBeamTransforms;
    Ref<Animator> headLaserAnimator;
    Ref<SceneObject> headLaserBeamTransform, headLaserBeamToScale, headLaserSecondBeamTransform; // it points up
    FIELDS(armsAnimators, armsCannonsGameObjects, armsCannonsFirearms, upperArmsAnimators, upperArmsGameObjects,
           timeBetweenSideAttacks, sideShootDelay, beamTransforms, beamsToScale, secondBeamTransforms,
           headLaserAnimator, headLaserBeamTransform, headLaserBeamToScale, headLaserSecondBeamTransform)
    NEEDS("animator parameters: State", "armsAnimators states: Attack01 Attack02", "armsAnimators parameters: State",
          "armsCannonsGameObjects states: Idle Laser01_End Laser02_End Laser03_End",
          "armsCannonsGameObjects parameters: LaserType Laser", "upperArmsAnimators parameters: State",
          "headLaserAnimator states: Idle RotateFromRight RotateFromLeft",
          "headLaserAnimator parameters: Shoot_01 RotateFromRight RotateFromLeft")

    void Start() override {
        // SharePair writes with at(), which throws if the slot does not exist yet.
        Body()->syncedRandomValues.assign(kSharedValues, 0);
        animator = GetComponentInChildren<Animator>();
        AddTwice<StateInactive>(*this);
        AddTwice<StateArmLaserAttack>(*this);
        AddTwice<StateLaserRotationAttack>(*this);
        Add<StateShooting>(*this, Volleys::Fan(armsCannonsFirearms, 10, 5));
        MainBossStateMachine::Start();
        stateInactive = &typeid(StateInactive);
        // Inactive zones are included because a beam can be switched off at this moment and still
        // needs its damage later.
        for (const Ref<CheckPlayerTrigger>& zone : GetComponentsInChildren<CheckPlayerTrigger>(kInactiveToo))
            zone->damageInfo = damageableObject->damageInfo;
    }

    void Update() override {
        MainBossStateMachine::Update();
        if (headLaserAimAttack) AimHeadLaser();
        if (headLaserBeamTransform->IsActive())
            MeasureBossBeam(headLaserBeamTransform, headLaserBeamToScale, headLaserSecondBeamTransform);
        // The upper arms go on turning while side shots are off; canSideShoot holds back only the
        // shooting.
        ObjectRotationToPlayer(*upperArmsGameObjects.at(0), kUpperArmTurnSpeed, false);
        ObjectRotationToPlayer(*upperArmsGameObjects.at(1), kUpperArmTurnSpeed, true);
        if (canSideShoot) ShootFromSides();
    }

    void OnStateChange(State* previousState, State* nextState) override {
        MainBossStateMachine::OnStateChange(previousState, nextState);
        // The cast gives null for a null state as well as for an attack, so only changes out of a
        // pause are counted.
        StateInactive* pause = dynamic_cast<StateInactive*>(previousState);
        if (!pause) return;
        if (dynamic_cast<StateShooting*>(nextState)) {
            ++pause->shootingCount;
            headLaserAnimator->SetTrigger("Shoot_01");
            headLaserAimAttack = true;
            // Taken once as the volley begins and then kept, so the hero can step out of the
            // beam's line.
            headLaserDirection = TargetCenter() - Vec2(headLaserBeamTransform->Position());
            // After GoOn this sets the same values again, which changes nothing; it makes them
            // right if the volley was entered in another way.
            pause->RaiseCannons();
        } else if (dynamic_cast<StateArmLaserAttack*>(nextState)) {
            ++pause->cannonLaserAttackTimesCount;
            // Resetting this in EndVolleys would be too early: with five lasers still counted,
            // GoOn would begin the volleys again and never reach the sweeps.
            pause->shootingCount = 0;
        }
    }

    void OnKill() override {
        constexpr float kFade = 0.2f; // seconds
        for (size_t arm = 0; arm < armsCannonsGameObjects.size(); ++arm) Cannon(arm).CrossFade("Idle", kFade);
        for (const Ref<SceneObject>& beam : beamTransforms) beam->SetActive(false);
        headLaserAnimator->CrossFade("Idle", kFade);
        MainBossStateMachine::OnKill();
    }

private:
    struct StateInactive : RememberingPause<W03BossMain03> {
        using RememberingPause::RememberingPause;
        static constexpr float kRestAfterVolley = 1.7f; // seconds, in which the head's laser burns
        // Together these tell the phase, tested in the order lasers, volleys, sweeps. With 5, 5
        // and 2, two sweeps have been chosen and three are to come.
        int cannonLaserAttackTimesCount = 0, shootingCount = 0, headLaserRotateAttack = 0;
        bool isGoingToShoot = false; // the phase of volleys is under way

        void OnEnter(State* previous) override {
            RememberingPause::OnEnter(previous);
            // Decided only on entering a pause. The pause after the fifth volley begins before
            // EndVolleys runs, so side shots return only with the pause after the first sweep.
            machine.canSideShoot = !isGoingToShoot;
            for (const Ref<Animator>& arm : machine.upperArmsAnimators)
                arm->SetInt("State", machine.SharedValue(UpperArmsPose, kIdlePoses));
            machine.animator->SetInt("State", machine.SharedValue(BodyPose, kIdlePoses));
        }
        void OnLeave(State*) override {
            // Rolled on leaving, so that the poses are already shared when the next pause reads
            // them.
            if (Decides()) machine.SharePair(UpperArmsPose, Random(0, kIdlePoses), Random(0, kIdlePoses));
        }
        void Update() override {
            const bool areVolleysOver = isGoingToShoot && shootingCount >= kAttacksOfAPhase;
            if (areVolleysOver)
                EndVolleys();
            else if (machine.HasWaited(Pause()) && World::FindInstance()->CanEnemiesAttack())
                GoOn();
        }

        void EndVolleys() {
            isGoingToShoot = false;
            // Otherwise AimHeadLaser would overwrite the beam's rotation during the sweeps.
            machine.headLaserAimAttack = false;
            headLaserRotateAttack = 0;
        }
        float Pause() const {
            // Applies after the fifth volley too, so the first sweep also waits for the longer
            // rest.
            const float rest = Follows<StateShooting>() ? kRestAfterVolley : 0;
            return UsualLength() + float(machine.additionalTimeBetweenAttacks) + rest;
        }

        // Each phase has its number of attacks: lasers from the arms, volleys, and sweeps of the head's laser.
        void GoOn() {
            // The arms keep the cannon pose until the next arm laser, so Attack02 alone would also
            // be true during the sweeps and bring the volleys back; isGoingToShoot rules that out.
            const bool areCannonsRaised = isGoingToShoot && machine.armsAnimators.at(0)->IsIn("Attack02");
            if (areCannonsRaised) {
                machine.Choose<StateShooting>();
            } else if (cannonLaserAttackTimesCount < kAttacksOfAPhase) {
                // Has to come before the choice, since the attack reads the shared types in
                // OnEnter.
                machine.FindStateByType<StateArmLaserAttack>()->GenerateArmStates();
                machine.Choose<StateArmLaserAttack>();
            } else if (shootingCount < kAttacksOfAPhase) {
                // Runs again on each Update until the left arm reaches Attack02, setting the same
                // values each time; only then is a volley chosen.
                RaiseCannons();
            } else if (headLaserRotateAttack < kAttacksOfAPhase) {
                machine.Choose<StateLaserRotationAttack>();
                ++headLaserRotateAttack;
            } else {
                // Starts no attack by itself: the next call finds 0 lasers and begins the cycle
                // again. The volley count is cleared by the first laser, the sweep count by
                // EndVolleys.
                cannonLaserAttackTimesCount = 0;
            }
        }
        void RaiseCannons() {
            machine.PoseArms(CannonPose);
            machine.canSideShoot = false;
            isGoingToShoot = true;
        }
    };

    // Each cannon plays one of its laser animations, never the same twice running.
    struct StateArmLaserAttack : StateOf<W03BossMain03> {
        using StateOf::StateOf;
        static constexpr float kShortest = 0.3f;         // seconds
        std::array<int, 2> armStates{}, lastArmStates{}; // the laser types of this attack, and of the one before
        bool attackStarted = false, wasEnding = false;

        void GenerateArmStates() const {
            // Adds 1 or 2 and wraps round, so the result differs from the last type. After type 2
            // the sums 3 and 4 give 0 and 1.
            const auto another = [](int last) { return (last + Random(1, kLaserTypes)) % kLaserTypes; };
            machine.SharePair(LeftLaser, another(lastArmStates[LeftLaser]), another(lastArmStates[RightLaser]));
        }

        void OnEnter(State*) override {
            machine.PoseArms(LaserPose);
            attackStarted = false;
            for (const Shared arm : {LeftLaser, RightLaser}) armStates[arm] = machine.SharedValue(arm, kLaserTypes);
        }
        void Update() override {
            const Animator& left = machine.Cannon(0);
            if (machine.armsAnimators.at(0)->IsIn("Attack01")) {
                // Waits for the arms to reach their pose, and fires once for each attack.
                if (!attackStarted) Fire();
                for (size_t i = 0; i < machine.beamTransforms.size(); ++i)
                    MeasureBossBeam(machine.beamTransforms[i], machine.beamsToScale.at(i),
                                    machine.secondBeamTransforms.at(i));
                // The cannon is also idle before its laser starts, so Idle ends the attack only
                // straight after an ending animation. The shortest time shrinks with the pace: at
                // 1.5 it is 0.2 seconds. Only the left cannon is watched.
                if (After(kShortest / Pace()) && wasEnding && left.IsIn("Idle")) Shift<StateInactive>();
            }
            // Must follow the check above, which compares this Update with the one before.
            wasEnding = left.IsIn("Laser01_End") || left.IsIn("Laser02_End") || left.IsIn("Laser03_End");
        }

        void Fire() {
            attackStarted = true;
            lastArmStates = armStates;
            for (size_t arm = 0; arm < armStates.size(); ++arm) {
                machine.Cannon(arm).SetInt("LaserType", armStates[arm]);
                machine.Cannon(arm).SetTrigger("Laser");
            }
        }
    };

    // The head's laser sweeps the room, from the hero's side.
    struct StateLaserRotationAttack : StateOf<W03BossMain03> {
        using StateOf::StateOf;
        bool waitingForAttackAnimation = false;

        void OnEnter(State*) override {
            // Clears the aim left by the last volley. The beam points up when unrotated, so 180
            // turns it straight down.
            machine.headLaserBeamTransform->SetLocalRotation(Rotation(180));
            const bool isRight = machine.player->Position().x > machine.Position().x;
            machine.headLaserAnimator->SetTrigger(isRight ? "RotateFromRight" : "RotateFromLeft");
            waitingForAttackAnimation = true;
        }
        void Update() override {
            const Animator& laser = *machine.headLaserAnimator;
            // Just after the trigger the animator may still be in Idle, so Idle means the end only
            // once a sweep has been seen.
            if (!waitingForAttackAnimation && laser.IsIn("Idle")) Shift<StateInactive>();
            if (laser.IsIn("RotateFromRight") || laser.IsIn("RotateFromLeft")) waitingForAttackAnimation = false;
        }
    };

    Animator& Cannon(size_t arm) const { return *armsCannonsGameObjects.at(arm)->GetComponentInChildren<Animator>(); }

    // Sends the values at `index` and after it in one message.
    void SharePair(Shared index, int first, int second) {
        // Must be written before ShareValue sends the message, or the old first value would go
        // out.
        damageableObject->syncedRandomValues.at(index) = first;
        ShareValue(index + 1, second);
    }

    void PoseArms(ArmPose pose) const {
        for (const Ref<Animator>& arm : armsAnimators) arm->SetInt("State", pose);
    }

    // The laser follows only a hero who is below it.
    void AimHeadLaser() const {
        // Subtracting 180 allows for a beam that points up: a turn of 0 becomes -180, the same
        // direction as the 180 at the start of a sweep.
        headLaserBeamTransform->SetLocalRotation(Rotation(HangingTurn(headLaserDirection) - 180));
    }

    void ShootFromSides() {
        if (sideShootDelay > 0) sideShootDelay -= EnemyDelta();
        // Counts down only while side shots are allowed, so a wait with 0.5 seconds left still has
        // 0.5 left after the volleys. During the first delay it falls below zero, so the first
        // shot comes as soon as that delay ends.
        actualTimeBetweenAttacks -= EnemyDelta();
        if (sideShootDelay > 0 || actualTimeBetweenAttacks > 0) return;
        actualTimeBetweenAttacks = timeBetweenSideAttacks;
        for (const Ref<SceneObject>& arm : upperArmsGameObjects) ShootAtTarget(*arm->GetComponent<Firearm>());
    }

    float actualTimeBetweenAttacks = 0; // seconds until the next side shot
    bool canSideShoot = false;
    bool headLaserAimAttack = false; // the head's laser keeps `headLaserDirection`
    Vec2 headLaserDirection;
};
COMPONENT(W03BossMain03)
