/*
 * Lets an enemy aim two guns at one hero and fire them by turns. Start pairs each gun with its
 * pivot and animated part, and installs the shooting state. Whether the hero is seen, unseen or
 * being shot at, both guns turn through AimBoth. The shooting state counts time and shots, and
 * learns of a hit from a flag that OnDamage raises.
 */
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "enemies/enemy_time.h"
#include "enemies/machines/shooting_state_machine.h"
#include "enemies/parts/flippable_object.h"
#include "hero/figure/animated_rotation.h"
#include "hero/platformer_character_2d.h"

// Fires a series with two guns in turn. A hit breaks off the series, or the next one, unless the enemy is an elite.
class TwoWeaponsShootingMachine : public ShootingStateMachine {
public:
    Ref<Firearm> secondFirearm;
    Ref<SceneObject> secondFirearmFirepoint;     // behind its muzzle, as `secondFirePoint` is for the first gun
    Ref<AnimatedRotation> secondFirearmRotation; // is turned in place of the gun
    int bulletsInSeries = 3;
    float timeBetweenBullets = 0.2f; // seconds; also before the first shot and after the last
    bool isAlwaysFlippingToPlayer = false, stopShootingWhileNotSeeing = false; // during a series
    FIELDS(secondFirearm, secondFirearmFirepoint, secondFirearmRotation, bulletsInSeries, timeBetweenBullets,
           isAlwaysFlippingToPlayer, stopShootingWhileNotSeeing)

    void Start() override {
        ShootingStateMachine::Start();
        // Taken over once, so a gun assigned to the fields later isn't used. The base's gun has to
        // be at index 0, as AimBoth relies on that.
        firearms = {Hand{firearm, secondFirePoint, animatedFirearmRotation},
                    Hand{secondFirearm, secondFirearmFirepoint, secondFirearmRotation}};
        shootingState = &AddTwice<StateShooting>(*this);
    }

    void OnDamage() override {
        ShootingStateMachine::OnDamage();
        if (enemy && !enemy->isElite) stopSerieOnDamage = true;
    }

    void OnKill() override {
        ShootingStateMachine::OnKill();
        // The base can't stop this gun, as it is declared only here.
        secondFirearm->shoot = false;
    }

private:
    struct Hand {
        Ref<Firearm> gun;
        Ref<SceneObject> pivot;
        Ref<AnimatedRotation> animated;
    };

    bool SearchPlayer() override {
        const bool isSeen =
            ShootingStateMachine::SearchPlayer(/*checkCanShoot=*/false, /*overridePlayer=*/false) && HasClearLine();
        // The new target counts from the next search on; this call still reports on the old one.
        if (!isSeen) Aiming::TargetRandomHero(player);
        return isSeen;
    }

    void RotateToPlayerDirection() override {
        // The flip has to come first, because AimBoth reads which way the enemy faces and whether
        // it has just flipped.
        FlipToPlayer();
        AimBoth(isFirearmRotatable, isLookingAtPlayer, playerSeenTransform->Position());
    }

    void NotSeeingRotateToPlayerDirection() override {
        FlipToPlayer();
        AimBoth(isAlwaysFirearmRotatable, isAlwaysLookingAtPlayer, WhomItFaces()->playerCenter->Position());
    }

    // The first gun comes last, because IsAimed compares it with `targetRotation`.
    void AimBoth(bool turnsFirearms, bool turnsHead, Vec2 target) {
        if (turnsFirearms && !flippedThisFrame) {
            Aim(firearms[1], target);
            Aim(firearms[0], target);
        }
        if (turnsHead) HeadRotation(target);
    }

    // Unlike a single gun, these turn by the enemies' clock.
    void Aim(const Hand& hand, Vec2 target) {
        // Each gun aims from its own pivot, so their angles differ. For a hero at (10, 1) and
        // pivots at (0, 1) and (0, 0), the ways are (10, 0) and (10, 1).
        targetRotation = Aiming::TurnAlong(target - hand.pivot->Position(), flippableObject->facingRight,
                                           float(upFirearmLimit), float(downFirearmLimit));
        TurnGun(hand.gun, hand.animated, targetRotation, float(firearmRotationSpeed) * kTurnRate * EnemyDelta());
    }

    // Shots leave along the barrels as they stand now, even if these are still turning toward the
    // hero.
    void SetShootingDirection() const {
        for (const Hand& hand : firearms)
            hand.gun->shootingDirection = hand.gun->firePoint->Position() - hand.pivot->Position();
    }

    struct StateShooting : StateOf<TwoWeaponsShootingMachine> {
        using StateOf::StateOf;
        int bulletsCounter = 0;
        float actualSerieTime = 0;
        size_t iFirearm = 0; // the alternation goes on from series to series

        void OnEnter(State*) override {
            bulletsCounter = 0;
            actualSerieTime = 0;
        }
        void Update() override {
            actualSerieTime += EnemyDelta();
            if (machine.isAlwaysFlippingToPlayer) machine.flippableObject->FlipToPlayer(machine.WhomItFaces());
            // With the hero behind its back, the enemy keeps its guns as they are and the series
            // goes on.
            if (machine.flippableObject->isFlippedToPlayer())
                machine.AimBoth(machine.isFirearmRotatable, machine.isLookingAtPlayer,
                                machine.playerSeenTransform->Position());

            const bool isDue = actualSerieTime >= machine.timeBetweenBullets;
            // Worked out before Shoot raises the counter, so the last shot is followed by a full
            // wait. With 3 bullets and 0.2 seconds, shots come at about 0.2, 0.4 and 0.6, and the
            // end at 0.8.
            const bool isOver = isDue && bulletsCounter >= machine.bulletsInSeries;
            if (isDue && !isOver) Shoot();
            // A shot that is due in the frame of a hit has already been fired here.
            if (isOver || machine.stopSerieOnDamage) machine.EndAttack();
            machine.stopSerieOnDamage = false;
            if (machine.stopShootingWhileNotSeeing && !machine.seePlayer) machine.Shift(*machine.notSeeingState);
        }
        void Shoot() {
            machine.SetShootingDirection();
            machine.animator->SetTrigger("Shoot");
            machine.firearms[iFirearm].gun->InitShoot();
            // Swaps 0 and 1. After a full series of 3, which fires 0, 1, 0, the next one begins
            // with gun 1.
            iFirearm = 1 - iFirearm;
            ++bulletsCounter;
            actualSerieTime = 0;
        }
    };

    std::array<Hand, 2> firearms;
    // Cleared only by the shooting state's Update, so a hit taken in another state waits here for
    // the next series.
    bool stopSerieOnDamage = false;
};
COMPONENT(TwoWeaponsShootingMachine)
