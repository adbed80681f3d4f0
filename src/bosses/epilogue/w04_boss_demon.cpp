/*
 * Runs a boss whose attack states only prepare a shot, while animation events release it. The
 * inactive state waits out the pause and picks an attack at random. The attack state then settles
 * which hands take part and sets the animator triggers, and ReceiveEvent fires the matching
 * firearms when the animation calls for it. The states and the event handler share
 * isWaitingForEvent, which together with the three animators decides when an attack is over.
 */
#include "bosses/boss_state_machine_2.h"
#include "combat/firearm.h"
#include "common/parts/forwarders.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "world/gameplay_tools.h"

// Stays in place, and either slams his hands on the ground, from where shots spray, or fires from them at the hero.
class W04BossDemon : public BossStateMachine2, public IAnimationEventListener {
    static constexpr float kHeadLimit = 28, kHeadSpeed = 150; // degrees, and degrees a second
    static constexpr int kBurstsOfOneHand = 3;
    static constexpr float kBurstPause = 0.14f; // seconds

public:
    // The order counts, because ShootingHands casts the numbers 0, 1 and 2 to these values.
    enum class AttackType { Left, Right, Both };

    Ref<Firearm> leftHandFirearm, rightHandFirearm;
    Ref<Animator> leftHandAnimator, rightHandAnimator;
    Ref<Firearm> leftGroundFirearm, rightGroundFirearm;
    // A slam of one hand brings three bursts of 9, so 27 bullets; one of both hands brings a
    // single burst of 5 from each, so 10.
    int singleHandGroundBullets = 9, bothHandGroundBullets = 5; // in one burst of one hand
    FIELDS(leftHandFirearm, rightHandFirearm, leftHandAnimator, rightHandAnimator, leftGroundFirearm,
           rightGroundFirearm, singleHandGroundBullets, bothHandGroundBullets)
    NEEDS("animator states: Idle", "animator parameters: AttackDown Shoot", "animator events: ShootDown Shoot",
          "leftHandAnimator states: Idle", "leftHandAnimator parameters: AttackDown Shoot",
          "rightHandAnimator states: Idle", "rightHandAnimator parameters: AttackDown Shoot")

    void Start() override {
        GameplayTools::EpilogueForceSetting(Level::EpilogueSetting::Demon);
        AddTwice<StateInactive>(*this);
        AddTwice<StateHandAttackDown>(*this);
        AddTwice<StateShootingUP>(*this);
        BossStateMachine2::Start();
        stateInactive = &typeid(StateInactive);
    }

    void Update() override {
        BossStateMachine2::Update();
        ObjectLimitedRotationToPlayer(*head, kHeadLimit, kHeadSpeed, 1);
    }

    void ReceiveEvent(const std::string& eventName) override {
        if (eventName == "ShootDown")
            FireFromGround();
        else if (eventName == "Shoot")
            FireFromHands();
        else
            return;
        // Other events return before this line, so they can't end the wait for a shot.
        isWaitingForEvent = false;
    }

private:
    struct StateInactive : StateOf<W04BossDemon> {
        using StateOf::StateOf;
        void Update() override {
            if (!machine.HasPaused()) return;
            const bool slams = Random(0, 2) == 1;
            if (slams)
                machine.Choose<StateHandAttackDown>();
            else
                machine.Choose<StateShootingUP>();
        }
    };

    // Slams with the right hand, then with both, then with the left one, and so on.
    struct StateHandAttackDown : StateOf<W04BossDemon> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            // The new hands are stored first, since FireFromGround reads them later, when the
            // event comes. As the field starts at Left, the first slam is with the right hand.
            machine.attackType = HandsAfter(machine.attackType);
            LoadGround(machine.attackType);
            machine.Pose("AttackDown", machine.attackType);
            // The animators may still be in Idle just after the trigger is set. Without this flag
            // IsAtRest could then hold at once, and the state would end before the slam.
            machine.isWaitingForEvent = true;
        }
        static AttackType HandsAfter(AttackType hands) {
            if (hands == AttackType::Left) return AttackType::Right;
            return hands == AttackType::Right ? AttackType::Both : AttackType::Left;
        }
        // A hand that takes no part keeps its old count, which doesn't matter because
        // FireFromGround leaves its firearm out.
        void LoadGround(AttackType hands) const {
            const bool areBoth = hands == AttackType::Both;
            const int bullets = areBoth ? machine.bothHandGroundBullets : machine.singleHandGroundBullets;
            if (UsesLeft(hands)) machine.leftGroundFirearm->numberOfBullets = bullets;
            if (UsesRight(hands)) machine.rightGroundFirearm->numberOfBullets = bullets;
        }
        void Update() override {
            if (machine.IsAtRest()) Shift<StateInactive>();
        }
    };

    // A single hand doesn't hold him up: it fires while he already pauses.
    struct StateShootingUP : StateOf<W04BossDemon> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            // Draws 0 to 3. Two of the four numbers stand for both hands.
            machine.shootAttackType = Random(0, 4);
            machine.Pose("Shoot", machine.ShootingHands());
            if (machine.ShootingHands() == AttackType::Both) machine.isWaitingForEvent = true;
        }
        void Update() override {
            if (machine.IsAtRest()) Shift<StateInactive>();
        }
    };

    static bool UsesLeft(AttackType hands) { return hands != AttackType::Right; }
    static bool UsesRight(AttackType hands) { return hands != AttackType::Left; }
    // Folds 3 onto Both: min(3, 2) is 2, while 0 and 1 pass through as Left and Right.
    AttackType ShootingHands() const { return AttackType(std::min(shootAttackType, int(AttackType::Both))); }

    // The body gets the trigger in any case, a hand only if it takes part. IsAtRest asks all three
    // animators, so the attack lasts as long as the slowest of them.
    void Pose(AnimatorName trigger, AttackType hands) const {
        animator->SetTrigger(trigger);
        if (UsesLeft(hands)) leftHandAnimator->SetTrigger(trigger);
        if (UsesRight(hands)) rightHandAnimator->SetTrigger(trigger);
    }

    bool IsAtRest() const {
        return !isWaitingForEvent && leftHandAnimator->IsIn("Idle") && rightHandAnimator->IsIn("Idle") &&
               animator->IsIn("Idle");
    }

    void FireFromGround() {
        if (attackType == AttackType::Both) {
            leftGroundFirearm->InitShoot();
            rightGroundFirearm->InitShoot();
        } else {
            // The bursts run in a routine, apart from the states, so they don't hold up the return
            // to the pause. The third follows the first after about 0.28 seconds.
            StartRoutine(
                SingleHandShootingCoroutine(attackType == AttackType::Left ? leftGroundFirearm : rightGroundFirearm));
        }
    }

    // Asks IsEnabled, because the demon's death switches the machine off but doesn't end a routine.
    Routine SingleHandShootingCoroutine(Ref<Firearm> firearm) {
        // IsEnabled is asked again before each burst, so a death during the pause drops those
        // still to come.
        for (int burst = 0; burst < kBurstsOfOneHand && IsEnabled(); ++burst) {
            firearm->InitShoot();
            co_await Seconds(kBurstPause);
        }
    }

    void FireFromHands() const {
        if (UsesLeft(ShootingHands())) ShootAtTarget(*leftHandFirearm);
        if (UsesRight(ShootingHands())) ShootAtTarget(*rightHandFirearm);
    }

    AttackType attackType = AttackType::Left; // of the last slam
    int shootAttackType = 0;                  // 0 is the left hand, 1 the right one, 2 and 3 are both
    bool isWaitingForEvent = false;
};
COMPONENT(W04BossDemon)
