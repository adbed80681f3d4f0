/*
 * Runs a helicopter boss that goes back and forth between a pause and its attacks with rockets or
 * bombs. Start gives each attack its guns and shot rules, and the pause keeps the count that picks
 * the next attack. Update sets the flight speed from the rage and may turn the whole body. The bay
 * doors are worked from two places: OnStateChange opens them as a bomb attack begins, and the
 * pause after it shuts them if enough health is left.
 */
#include "bosses/move_to_point.h"
#include "bosses/pauses.h"
#include "combat/firearm.h"
#include "engine/animation/animator.h"
#include "engine/random.h"

// A helicopter with rockets at its sides and a bomb bay. Below half of its health the bay stays open, and every second
// attack is a bomb.
class BossHeli03StateMachine : public BossStateMachine2 {
public:
    bool isRotatingToPlayer = false; // it aims with its whole body, and not with the rockets
    float angleRotationLimit = 0, angleRotatationDivider = 1;
    float minMovementSpeed = 0.27f, maxMovementSpeed = 0.4f; // flights a second
    Ref<Animator> mainAnimator;
    Ref<Firearm> bombFirearm;
    Ref<SceneObject> secondBombFirepoint;
    Ref<Animator> bombDoorsAnimator;
    std::vector<Ref<Firearm>> sideRocketsFirearms;
    std::vector<Ref<SceneObject>> secondFirepointsList;
    int bulletSpeed = 12, numberOfBullets = 1;
    Ref<MoveToPoint> moveToPoint;
    FIELDS(isRotatingToPlayer, angleRotationLimit, angleRotatationDivider, minMovementSpeed, maxMovementSpeed,
           mainAnimator, bombFirearm, secondBombFirepoint, bombDoorsAnimator, sideRocketsFirearms, secondFirepointsList,
           bulletSpeed, numberOfBullets, moveToPoint)
    NEEDS("mainAnimator parameters: Attack", "bombDoorsAnimator parameters: Open")

    void Start() override {
        using enum Volleys::AimType;
        AddTwice<StateInactive>(*this);
        Add<StateShooting2>(*this, Volleys{.firearms = {bombFirearm},
                                           .aimType = InFrontOfSelf,
                                           .secondFirePoints = {secondBombFirepoint},
                                           .minNumBulletsInRow = 1,
                                           .minSpeed = 2});
        // The flag isRotatingToPlayer is read here once, at the start. Changing it later still
        // switches the turning in Update, but the rockets keep the aim that was chosen here.
        Add<StateShooting>(*this, Volleys{.firearms = sideRocketsFirearms,
                                          .aimType = isRotatingToPlayer ? InFrontOfSelf : ToPlayer,
                                          .secondFirePoints = secondFirepointsList,
                                          .minNumBulletsInRow = 1,
                                          .numberOfBulletsType = Volleys::NumBullets::ConstantBulletNumber,
                                          .startNumberOfBullets = numberOfBullets,
                                          .angleType = Volleys::BulletsAngleType::GivenAngle,
                                          .minSpeed = bulletSpeed});
        stateInactive = &typeid(StateInactive);
        BossStateMachine2::Start();
    }

    void Update() override {
        BossStateMachine2::Update();
        // This multiplies the speed again in every frame, so it soon comes to one of its limits: the lower one while
        // the rage is below 0.1, the upper one above that.
        float& speed = moveToPoint->cosinusSpeedModifier;
        // With the default limits and a rage of 0.2, a speed of 0.27 doubles to 0.54 and is cut to
        // 0.4 within one frame. The lower limit must not exceed the upper one, or std::clamp has
        // undefined behaviour.
        speed = std::clamp(speed * rageFactor * 10, minMovementSpeed, maxMovementSpeed);
        if (isRotatingToPlayer)
            RotateTransformToPlayer(angleRotationLimit, float(headRotatationSpeed), angleRotatationDivider);
    }

    void OnStateChange(State* previousState, State* nextState) override {
        BossStateMachine2::OnStateChange(previousState, nextState);
        // A null previousState fails this cast too, so entering the very first state sets off no
        // clip.
        if (!dynamic_cast<StateInactive*>(previousState)) return;
        if (dynamic_cast<StateShooting*>(nextState)) mainAnimator->SetTrigger("Attack");
        if (dynamic_cast<StateShooting2*>(nextState)) bombDoorsAnimator->SetBool("Open", true);
    }

private:
    struct StateInactive : RememberingPause<BossHeli03StateMachine> {
        using RememberingPause::RememberingPause;
        int shootingTimer = 4; // rocket attacks until the bomb

        bool HasBombed() const { return Follows<StateShooting2>(); }

        void OnEnter(State* previous) override {
            RememberingPause::OnEnter(previous);
            if (!HasBombed()) {
                --shootingTimer;
            } else if (machine.HealthShare() > 0.5f) {
                // The number drawn is how many rocket attacks come before the next bomb, as each
                // pause after rockets takes one off: 2 gives rockets, rockets, bomb.
                shootingTimer = Random(1, 4);
                machine.bombDoorsAnimator->SetBool("Open", false);
            } else {
                // One rocket attack follows, then the next pause lowers the count to 0 and the
                // bomb is due. The doors are not touched, so they stay open. Exactly half health
                // also ends up here.
                shootingTimer = 1;
            }
        }
        void Update() override {
            const float restAfterBomb = HasBombed() ? 0.6f : 0;
            const bool hasPaused = machine.HasWaited(UsualLength() + restAfterBomb);
            if (!machine.canShoot || !hasPaused) return;
            if (shootingTimer < 1)
                machine.Choose<StateShooting2>();
            else
                machine.Choose<StateShooting>();
        }
    };
};
COMPONENT(BossHeli03StateMachine)
