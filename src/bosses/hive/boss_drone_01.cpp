/*
 * Runs a boss whose choice of attack depends on how wide its ring of mini drones is. Start creates
 * the drones, builds the attacks from their guns and then starts the base machine. StateInactive
 * is the hub: its pause either picks an attack or raises pushingDrones or pullingDrones, and
 * Update then moves the ring until it reaches its limit and dronesAwayFromBase changes. While
 * either flag is up, the pause picks nothing. A device that does not decide raises the same flags
 * from the shared requests, and the end of the move clears them.
 */
#include "bosses/pauses.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "common/search.h"
#include "enemies/orbits/circular_movement.h"
#include "engine/random.h"
#include "engine/time.h"

// Drifts after a hero inside a ring of mini drones, which fire in turn or all outward. Now and then it widens the ring
// and uses its own gun.
class BossDrone01StateMachine : public BossStateMachine2 {
    // Each name before kRequests is an index into syncedRandomValues and kRequests is the length,
    // so a new request must go in front of kRequests.
    enum Request : size_t { kWiden, kPullBack, kRequests }; // the shared values: 1 while it is asked for
    static constexpr int kWidens = 20, kSpraysOutward = 40; // percent, after the mini drones have fired in turn

public:
    float moveSpeed = 3.2f;
    Ref<Firearm> mainFirearm;
    int numberOfMiniDrones = 1;
    Ref<SceneObject> miniDronePrefab;
    int closeRadius = 10, awayRadius = 19;
    float closeRadiusSpeed = 2, awayRadiusSpeed = 0.4f; // radians a second
    float pullingDronesSpeed = 2.5f;                    // units a second, for each mini drone
    FIELDS(moveSpeed, mainFirearm, numberOfMiniDrones, miniDronePrefab, closeRadius, closeRadiusSpeed, awayRadius,
           awayRadiusSpeed, pullingDronesSpeed)

    std::vector<Ref<SceneObject>> miniDronesGameObjectsList, miniDronesSecondFirePoints;
    std::vector<Ref<Firearm>> miniDronesFirearms;
    bool canMove = false;
    bool pushingDrones = false, pullingDrones = false, dronesAwayFromBase = false;
    float actualRadius = 10, actualSpeed = 2;
    int dronesAwayShootingSeries = 2; // the ring is pulled back when this is below 0

    // The order matters: AddAttacks passes on the gun and fire point lists that GenerateMiniDrones
    // fills, so with the two swapped the attacks would be set up with empty lists.
    void Start() override {
        Body()->syncedRandomValues.assign(kRequests, 0);
        GenerateMiniDrones();
        canMove = true;
        actualRadius = float(closeRadius);
        actualSpeed = closeRadiusSpeed;

        AddTwice<StateInactive>(*this);
        AddAttacks();
        stateInactive = &typeid(StateInactive);
        BossStateMachine2::Start();
        FollowPlayer(moveSpeed);
    }

    void Update() override {
        BossStateMachine2::Update();
        if (canMove) FollowPlayer(moveSpeed);
        if (!Decides()) {
            // The value stays 1 until PushDrones or PullDrones has finished and calls
            // ClearRequest. Without that the flag would be raised again in the next frame.
            if (SharedValue(kWiden, 2) == 1) pushingDrones = true;
            if (SharedValue(kPullBack, 2) == 1) pullingDrones = true;
        }
        if (pullingDrones) PullDrones();
        if (pushingDrones) PushDrones();
    }

    void FollowPlayer(float speed) { BossStateMachine2::FollowPlayer(speed, {.wallRaycastDistance = 6}); }

    // The boss created these drones, so it removes them as well. Entries whose drone is already
    // gone are skipped.
    void OnKill() override {
        for (const Ref<SceneObject>& drone : miniDronesGameObjectsList)
            if (drone) Destroy(drone);
        BossStateMachine2::OnKill();
    }

    std::vector<Ref<SyncedObject>> SyncedParts() const override { return SyncedIn(miniDronesGameObjectsList); }

private:
    struct StateInactive : RememberingPause<BossDrone01StateMachine> {
        using RememberingPause::RememberingPause;

        void OnEnter(State* previous) override {
            RememberingPause::OnEnter(previous);
            machine.canMove = true;
        }
        void Update() override {
            // A moving ring blocks the choice, so no attack starts and no second request is made
            // before dronesAwayFromBase is up to date.
            if (machine.pushingDrones || machine.pullingDrones) return;
            if (!machine.HasWaited(float(machine.additionalTimeBetweenAttacks) + 0.4f + 0.3f * machine.Calm())) return;
            if (machine.dronesAwayFromBase)
                ChooseWithWideRing();
            else
                ChooseWithCloseRing();
        }
        // The ring turns the other way only if the coming attack differs from the one before this
        // pause. A second round of StateShooting2 in a row therefore keeps the direction, and a
        // change to StateShooting3 reverses it.
        void OnLeave(State* nextState) override {
            if (dynamic_cast<StateShooting*>(nextState))
                machine.mainFirearm->isAiming = true;
            else if (nextState != previousState)
                for (const Ref<CircularMovement>& orbit : machine.orbits) orbit->moveLeft = !orbit->moveLeft;
        }

        // Counts down one main gun attack for each pause. Starting from 2, attacks come at 2, 1
        // and 0, which makes three, and at -1 the ring is called back and a new count is drawn for
        // the next time.
        void ChooseWithWideRing() {
            const bool isSeriesOver = machine.dronesAwayShootingSeries < 0;
            if (!isSeriesOver) {
                --machine.dronesAwayShootingSeries;
                return machine.Choose<StateShooting>();
            }
            machine.pullingDrones = true;
            machine.dronesAwayShootingSeries = Random(2, 4);
            machine.ShareValue(kPullBack, 1);
        }
        void ChooseWithCloseRing() {
            // The round in turn comes first after any other attack, also when the ring has just
            // been pulled back after the main gun. The draw below happens only once such a round
            // has been fired.
            if (!Follows<StateShooting2>()) return machine.Choose<StateShooting2>();
            // A draw of 0 to 19 widens the ring, 20 to 59 fires outward, and 60 or more repeats
            // the round in turn.
            const int drawn = Random(0, 100);
            if (drawn < kWidens) {
                machine.pushingDrones = true;
                machine.ShareValue(kWiden, 1);
            } else if (drawn < kWidens + kSpraysOutward) {
                // The boss stops following the hero for this attack. OnEnter of the next pause
                // lets it move again.
                machine.canMove = false;
                machine.Choose<StateShooting3>();
            } else {
                machine.Choose<StateShooting2>();
            }
        }
    };

    void AddAttacks() {
        Add<StateShooting>(*this, Volleys{.firearms = {mainFirearm},
                                          .shootingType = Volleys::ShootingType::SingleFirearmSequence,
                                          .minNumBulletsInRow = 5,
                                          .numberOfBulletsType = Volleys::NumBullets::ConstantBulletNumber,
                                          .anglePerBullet = 0,
                                          .bulletsSpeedType = Volleys::BulletsSpeedType::ConstantGivenValue,
                                          .minSpeed = 20,
                                          .maxSpeed = 20,
                                          .shotSoundEventEmitter = attackEvent});

        Volleys inTurn = Volleys::Steady(miniDronesFirearms, 8, 0.3f, 20);
        inTurn.shootingType = Volleys::ShootingType::SingleFirearmSequence;
        inTurn.randomFirstInSequence = true;
        inTurn.shotSoundEventEmitter = attackEvent;
        Add<StateShooting2>(*this, inTurn);

        Volleys outward = Volleys::Steady(miniDronesFirearms, 10, 0.3f, 16);
        outward.aimType = Volleys::AimType::InFrontOfSelf;
        outward.secondFirePoints = miniDronesSecondFirePoints;
        outward.shotSoundEventEmitter = attackEvent;
        Add<StateShooting3>(*this, outward);
    }

    void GenerateMiniDrones() {
        for (int i = 0; i < numberOfMiniDrones; ++i) {
            const Ref<SceneObject> drone = Instantiate(miniDronePrefab, Position());
            if (const Ref<CircularMovement> orbit = drone->GetComponent<CircularMovement>()) {
                orbit->center = Object();
                // The division is done in whole degrees: 8 drones stand 45 apart, while 7 stand 51
                // apart with a last gap of 54.
                orbit->startAngle = float(360 / numberOfMiniDrones * i);
                orbit->radius = float(closeRadius);
                orbit->moveSpeed = closeRadiusSpeed;
                orbits.push_back(orbit);
            }
            // The fire points, drones and guns get one entry for each drone, so the same index
            // means the same drone in all three. The orbits list skips a drone without
            // CircularMovement and must not be indexed alongside them.
            miniDronesSecondFirePoints.push_back(CommonTools::FindInHierarchy(*drone, "SecondFirePoint"));
            miniDronesGameObjectsList.push_back(drone);
            miniDronesFirearms.push_back(drone->GetComponentInChildren<Firearm>());
        }
    }

    // The ring takes one step for each drone, so a full ring moves faster than a sparse one.
    void PullDrones() {
        for (const Ref<CircularMovement>& orbit : orbits) {
            actualRadius = std::max(actualRadius - Time::Delta() * pullingDronesSpeed, float(closeRadius));
            actualSpeed = std::max(actualSpeed - Time::Delta(), closeRadiusSpeed);
            orbit->radius = actualRadius;
            orbit->moveSpeed = actualSpeed;
        }
        // The first orbit is set earliest in the loop, so its radius is the largest of the ring in
        // this frame. Once it is down to closeRadius, the others are too. At least one orbit must
        // exist, as at(0) throws on an empty list.
        if (orbits.at(0)->radius > float(closeRadius)) return;
        pullingDrones = false;
        dronesAwayFromBase = false;
        ClearRequest(kPullBack);
    }

    void PushDrones() {
        for (const Ref<CircularMovement>& orbit : orbits) {
            // The radius is shared and grows once for each orbit. At 2.5 units a second, 8 drones
            // widen the ring by 20 a second and get from 10 to 19 in about 0.45 seconds, while a
            // single one needs 3.6.
            actualRadius = std::min(actualRadius + Time::Delta() * pullingDronesSpeed, float(awayRadius));
            actualSpeed = std::min(actualSpeed + Time::Delta(), awayRadiusSpeed);
            orbit->radius = actualRadius;
            orbit->moveSpeed = actualSpeed;
        }
        if (orbits.at(0)->radius < float(awayRadius)) return;
        pushingDrones = false;
        dronesAwayFromBase = true;
        ClearRequest(kWiden);
    }

    void ClearRequest(Request request) const {
        // A shorter list would make the write below go out of bounds. Entries added by the resize
        // are 0, which means that nothing is asked for.
        damageableObject->syncedRandomValues.resize(kRequests); // the other device may have sent any number
        damageableObject->syncedRandomValues[request] = 0;
    }

    std::vector<Ref<CircularMovement>> orbits;
};
COMPONENT(BossDrone01StateMachine)
