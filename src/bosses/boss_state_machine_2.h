#pragma once
#include "bosses/boss_state_machine.h"

// An attack with guns, as data. A volley is one shot of one or several guns.
struct Volleys {
    enum class AimType { ToPlayer, InFrontOfSelf, RandomDirection, CustomDirection };
    enum class ShootingType {
        AllFirearms,
        SingleFirearmSequence, // one gun after the other
        ChoosenNthFirearms,    // some that are evenly spaced, others in each volley
        NthFirearmSequence     // some that are drawn once for the whole attack
    };
    enum class NumBullets { RageFactorBulletModifier, ConstantBulletNumber, EqualToFirearmsCount };
    enum class BulletsAngleType { AutogenerateAngle, GivenAngle };
    enum class BulletsSpeedType { RageFactorSpeedModifier, ConstantGivenValue };
    enum class TimeBetweenShootsType { RageFactorModifier, ConstantTime };

    // Which guns. Those that are destroyed stay in the list, because the other device is told their indices.
    std::vector<Ref<Firearm>> firearms;
    ShootingType shootingType = ShootingType::AllFirearms;
    bool randomFirstInSequence = false;
    int numberOfActiveFirearmsInSerie = 0;

    // Where to.
    AimType aimType = AimType::ToPlayer;
    std::vector<Ref<SceneObject>> secondFirePoints; // one behind each muzzle, for InFrontOfSelf

    // How many volleys, and when. Times are seconds.
    int minNumBulletsInRow = 0;
    TimeBetweenShootsType timeBetweenShootsType = TimeBetweenShootsType::RageFactorModifier;
    float constantTimeBetweenShootingRounds = 0;
    float additionalTimeBetweenBullets = 0; // before the first volley

    // The bullets of one gun in one volley.
    NumBullets numberOfBulletsType = NumBullets::RageFactorBulletModifier;
    int startNumberOfBullets = 1;
    float bulletsModifier = 0; // so many more at a danger factor of 1
    BulletsAngleType angleType = BulletsAngleType::AutogenerateAngle;
    int anglePerBullet = 10; // degrees
    BulletsSpeedType bulletsSpeedType = BulletsSpeedType::RageFactorSpeedModifier;
    int minSpeed = 0, maxSpeed = 0;

    Ref<SoundEventEmitter> attackEvent, shotSoundEventEmitter; // as the attack begins, and for each gun that fires
    Ref<Animator> additionalShootAnimator;                     // gets the trigger Shoot with each volley

    // Common attacks. Change the fields of the result for a variation.
    using Guns = std::vector<Ref<Firearm>>;
    static Volleys Steady(Guns guns, int volleys, float interval, int speed); // single bullets, faster when angry
    static Volleys Fan(Guns guns, int bullets, int speed);                    // once, as wide as each gun's `angle`
    static Volleys Scattered(Guns guns); // one slow shot from each gun, in any downward direction
};

// A boss whose attacks are mostly Volleys:
//
//     Add<StateInactive>(*this);
//     Add<StateShooting>(*this, Volleys{.firearms = {cannon}, .minNumBulletsInRow = 4, .minSpeed = 12});
//     Add<StateShooting2>(*this, Volleys{...});
class BossStateMachine2 : public BossStateMachine {
public:
    double additionalTimeBetweenAttacks = 0; // seconds
    float followPlayerZOverride = 0;
    FIELDS(additionalTimeBetweenAttacks, followPlayerZOverride)

    // Pauses, and then chooses StateShooting a few times and StateShooting2 once.
    struct StateInactive : StateOf<BossStateMachine2> {
        using StateOf::StateOf;
        int shootingTimer = 4; // pauses until the special attack

        void OnEnter(State* previousState) override;
        void Update() override;
    };

    // Fires its volleys and returns to the machine's `stateInactive`.
    class StateShootingTemplate : public StateOf<BossStateMachine2>, public Volleys {
    public:
        explicit StateShootingTemplate(BossStateMachine2& boss, Volleys volleys = {})
            : StateOf(boss), Volleys(std::move(volleys)) {}

        float shootingSpeed = 0; // about the seconds that two volleys take
        int numBullets = 0;      // volleys in this attack
        Ref<Firearm> lastFirearmInSequence;
        int ifirearm = 0; // the next gun of a sequence
        std::vector<int> chosenFirearmsIndexList;

        void OnEnter(State* previousState) override;
        void Update() override;
        void OnLeave(State* nextState) override;

    private:
        // Before the first volley.
        void KeepLivingTarget() const;
        void PrepareGuns() const;
        void PlanVolleys();
        void Load(Firearm& gun) const;
        int BulletsOfGun() const;
        void SpreadBullets(Firearm& gun) const;
        void SetBulletSpeed(Firearm& gun) const;
        int SpeedByAnger() const;
        bool HasGun() const;
        void ChooseFirearms(); // for both devices
        void DrawGunsOfAttack();
        void TellClientTheFirearms() const;
        int FirstOfSequence() const;

        void Aim() const;
        void AimOutward() const;
        void AimAnywhereBelow() const;

        float TimeOfVolley(int volley) const;
        float Duration() const;
        float SecondsForVolleys(int volleys) const { return float(volleys) * shootingSpeed / 2; }

        void FireVolley();
        bool FireNextOfSequence();
        void FireTogether() const;
        void FireSomeEvenlySpaced() const;
        int GunsInVolley() const;
        bool Fire(int index) const;

        int volleysFired_ = 0;
    };
    struct StateShooting : StateShootingTemplate {
        using StateShootingTemplate::StateShootingTemplate;
    };
    struct StateShooting2 : StateShootingTemplate { // the special attack
        using StateShootingTemplate::StateShootingTemplate;
    };
    struct StateShooting3 : StateShootingTemplate {
        using StateShootingTemplate::StateShootingTemplate;
    };

    bool canShoot = true; // false ends an attack, and begins none
    const std::type_info* stateInactive = &typeid(StateInactive);
    bool HasPaused() const; // for the usual time between two attacks, and may shoot; never on a client

    // Each of these is one frame of turning. Speeds are degrees a second.
    void FirearmToPlayerRotation(SceneObject& gun, float rotationSpeed) const; // for a gun that points left
    static void RotateFirearm(SceneObject& gun, Rotation target, float rotationSpeed);
    void RotateTransformToPlayer(float rotationLimit, float rotationSpeed, float angleDivider) const;
    void ObjectLimitedRotationToPlayer(SceneObject& objToRotate, float rotationLimit, float rotationSpeed,
                                       float angleDivider) const;
    void ObjectRotationToPlayer(SceneObject& objToRotate, float rotationSpeed, bool reflectedObject) const;

    // How a boss hovers after its target. A distance of 0 means that it doesn't look out for rock.
    struct Hovering {
        bool moveY = false;
        float yDistance = 0; // units above where the target has been lately
        float wallRaycastDistance = 0, ceilingRaycastDistance = 0;
    };
    void FollowPlayer(float speed, const Hovering& how);

private:
    float PullAcross(const Hovering& how) const;
    float PullUp(const Hovering& how) const;
    float UsualHeightOfTarget() const;
};
