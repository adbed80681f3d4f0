// The three kinds of flesh-eating plant: one bites, one spits, one has a long tongue.
#include "combat/damage/deal_damage_on_contact.h"
#include "combat/damageable_object_enemy.h"
#include "combat/gameplay_tools.h"
#include "enemies/enemy_time.h"
#include "enemies/parts/invisible_object.h"
#include "enemies/sundews/sundew_state_machine.h"
#include "engine/random.h"
#include "hazards/check_player_trigger.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kPlantKnock = 15;  // units a second, along its aim
constexpr float kPlantRhythm = 2;  // seconds that a volley or a lash of the tongue counts as under way
// Compared with EnemyTimeInState, so the pace of enemies stretches it: at a pace of 0.5 the plant
// waits 2 real seconds.
constexpr float kPlantWakesUp = 1; // seconds from showing itself to the first of these
// Attack and AttackClose name animator states and parameters alike. SundewMelee sets them as
// bools, which stay on until LetGo clears them; SundewShooting fires them as triggers.
constexpr AnimatorName kPlantIdle = "Idle", kPlantAttack = "Attack", kPlantAttackClose = "AttackClose";
}

// Turns toward a hero, bites when it points at him, and hides again when he is gone.
class SundewMelee : public SundewStateMachine, public IOnDamage {
public:
    Ref<SoundTrigger> soundAttackMelee;
    FIELDS(soundAttackMelee)
    NEEDS("headAnimator states: Idle Attack AttackClose", "headAnimator parameters: Hide Attack AttackClose?")

    void Start() override {
        SundewStateMachine::Start();
        AddActiveState<StateActive>(*this);
    }
    void Update() override {
        SundewStateMachine::Update();
        // Runs after the active state has acted. It is skipped while the damage collider is on, so
        // a bite keeps its direction once the head has left Idle.
        if (!damageCollider->IsEnabled()) FacePlayer();
        meleeSoundCooldown -= Time::Delta();
    }
    // Prey outside its arc counts as no prey: Lurk then straightens the head, and the plant hides
    // in time.
    bool CanAttackPlayer() override { return SundewStateMachine::CanAttackPlayer() && IsWithinItsArc(); }
    // A bite waits until this has run down to 0, so a hit puts it off by half a second. If the
    // head is still in Idle, a bite that has just begun is broken off too, as Lurk then calls
    // LetGo.
    void OnDamage() override { timeToAttack = kBitePause; }

private:
    static constexpr float kBitePause = 0.5f, kKeepsAiming = 0.4f, kSoundPause = 0.2f; // seconds
    static constexpr float kClose = 3;                                                 // units
    static constexpr float kOnTarget = 5, kAtRest = 0.01f;                             // degrees

    struct StateActive : StateOf<SundewMelee> {
        using StateOf::StateOf;
        // The lock runs on plain time and may fall far below 0, as only its sign counts. The other
        // one runs on the clock of enemies.
        float directionLockTimeLeft = 0, timeNotAttacking = 0;

        void OnEnter(State*) override {
            // The same state object serves each time the plant comes out. Without this, the idle
            // time that made it hide would still be over the limit and could send it back at once.
            timeNotAttacking = 0;
            machine.headAnimator->SetBool("Hide", false);
            machine.timeToAttack = kBitePause;
            machine.invisibleObject->isHidden = false;
        }

        void Update() override {
            machine.invisibleObject->isHidden = false;
            if (machine.EnemyTimeInState() > kRisen) machine.hitCollider->SetEnabled(true);
            directionLockTimeLeft -= Time::Delta();
            machine.timeToAttack -= EnemyDelta();
            const Animator& head = *machine.headAnimator;
            if (head.IsIn(kPlantIdle)) return Lurk();
            // Refilled in each frame in which the head is not in Idle, so the half second before
            // the next bite counts from its return to Idle.
            machine.timeToAttack = kBitePause;
            // Outside Idle, the collider may stay on only during the two biting animations. In
            // Idle, LetGo switches it off.
            if (!head.IsIn(kPlantAttack) && !head.IsIn(kPlantAttackClose)) machine.damageCollider->SetEnabled(false);
        }

        // Turns its head to its prey, and bites when it points at it. Close prey it finds straight ahead. Without any
        // it straightens up, and hides after a while.
        void Lurk() {
            machine.FacePlayer();
            float target = machine.TargetRotation();
            CountBusyEnemy(); // RandomDirectionShooters take turns by this count
            const bool canAttackPlayer = machine.CanAttackPlayer();
            const bool looksAhead = !canAttackPlayer || machine.playerDistance < kClose;
            // A bite sets the lock to 0.4 seconds, and until that is over the head follows even
            // close prey. Afterwards a hero 2 units away gives a target of 0: a head at 3 degrees
            // is less than 5 off and may bite, while one at 20 degrees has to turn back first.
            if (looksAhead && directionLockTimeLeft < 0) target = 0;

            // Read before the head turns, so the bite is judged by where it pointed at the start
            // of this step. The target is divided by kDegrees below to bring it to the same unit.
            const float current = machine.rotatedTransform->WorldRotation().Signed();
            machine.TurnHeadToward(target);
            const bool isOnTarget = std::abs(Rotation(target / kDegrees - current).Signed()) < kOnTarget;
            if (canAttackPlayer && isOnTarget && machine.timeToAttack <= 0)
                Bite();
            else
                LetGo();
            // Straightening up still counts as busy, so the time until it hides begins only when
            // the head is back within 0.01 degrees.
            const bool isAtRest = !canAttackPlayer && std::abs(current) <= kAtRest;
            HideUnless(!isAtRest);
        }

        // Clears the bools that Bite has set, which lets the next Bite count as a new one and
        // switch the collider on. Facing down, Bite never uses AttackClose, so that optional
        // parameter is left alone.
        void LetGo() {
            machine.damageCollider->SetEnabled(false); // a stun may have broken off its bite
            machine.headAnimator->SetBool(kPlantAttack, false);
            if (machine.direction != Direction::Down) machine.headAnimator->SetBool(kPlantAttackClose, false);
        }

        // Lurk calls this frame after frame until the animator leaves Idle. The bools tell whether
        // the bite has begun already, and only the first call switches the collider on.
        void Bite() {
            Animator& head = *machine.headAnimator;
            const bool snaps = head.HasParameter(kPlantAttackClose) && head.GetBool(kPlantAttackClose);
            const bool hasBegun = snaps || head.GetBool(kPlantAttack);
            // Set before the collider goes on, so that the first touch already pushes along the
            // current aim: (0, 1) becomes (0, 15). The collider's object must carry a
            // CheckPlayerTrigger.
            machine.damageCollider->GetComponent<CheckPlayerTrigger>()->damageVelocity =
                machine.directionVector * kPlantKnock;
            if (!hasBegun) machine.damageCollider->SetEnabled(true);
            if (directionLockTimeLeft <= 0) directionLockTimeLeft = kKeepsAiming;

            const bool isClose = machine.playerDistance < kClose && machine.direction != Direction::Down;
            head.SetBool(isClose ? kPlantAttackClose : kPlantAttack, true);
            machine.PlayBite();
        }

        // One busy frame puts the count back to 0, so it takes an unbroken rest longer than
        // timeIdleUntilHides.
        void HideUnless(bool isBusy) {
            timeNotAttacking = isBusy ? 0 : timeNotAttacking + EnemyDelta();
            const bool hides = timeNotAttacking > machine.timeIdleUntilHides;
            machine.headAnimator->SetBool("Hide", hides);
            if (!hides) return;
            if (machine.rootsCollider) machine.rootsCollider->SetEnabled(true);
            // Takes effect at the start of the next update, and throws if the machine's list has
            // no StateHidden.
            Shift<StateHidden>();
        }
    };

    void PlayBite() {
        // Bite asks for the sound in each of its frames; the cooldown lets it through at most once
        // in 0.2 seconds.
        if (!soundAttackMelee || meleeSoundCooldown >= 0) return;
        soundAttackMelee->Play(Object());
        meleeSoundCooldown = kSoundPause;
    }

    float timeToAttack = 0, meleeSoundCooldown = 0; // seconds
};
COMPONENT(SundewMelee)

// Spits fans of seeds, and snaps at a hero who stays beside it. It never hides again.
class SundewShooting : public SundewStateMachine {
public:
    Ref<CheckPlayerTrigger> checkPlayerTrigger; // where it snaps
    Ref<SceneObject> createdProjectile, FirePoint;
    float arcStart = 0, arcEnd = 0; // degrees from the right, counter-clockwise
    float ammoSpeed = 0;
    int minProjectiles = 0, maxProjectiles = 0; // it spits fewer than the second
    int attackDamage = 10;                      // of a snap
    float timeBetweenAttackClose = 0.9f;        // seconds
    Ref<SoundTrigger> soundShooting;
    FIELDS(checkPlayerTrigger, createdProjectile, FirePoint, arcStart, arcEnd, ammoSpeed, minProjectiles,
           maxProjectiles, attackDamage, timeBetweenAttackClose, soundShooting)
    NEEDS("headAnimator states: Idle AttackClose", "headAnimator parameters: Attack AttackClose")

    void Start() override {
        SundewStateMachine::Start();
        AddActiveState<StateActive>(*this);
        // Must be there before the first volley, since ShootRound reads isFrozen from it.
        damageableObject = GetComponent<DamageableObjectEnemy>();
    }
    void Disabled() override {
        StopRoutines();
        // A stopped ShootRound never gets to clear this itself. Left true, it would keep the plant
        // from ever starting another volley.
        hasBeenStarted = false;
        // Makes the waits for hitCollider, the first snap and the first volley start again from 0.
        ResetTimeInActiveState();
    }

private:
    static constexpr float kSnapsAfter = 0.6f, kSnapLands = 0.15f; // seconds
    static constexpr Vec2 kSnapKnock{0, 10};

    struct StateActive : StateOf<SundewShooting> {
        using StateOf::StateOf;
        // On from the first moment, while hitCollider waits for kRisen.
        void OnEnter(State*) override { machine.damageCollider->SetEnabled(true); }
        void Update() override {
            machine.invisibleObject->isHidden = false;
            if (machine.TimeInActiveState() > kRisen) machine.hitCollider->SetEnabled(true);
            // After the first 0.6 seconds, a hero in the trigger keeps new volleys from starting,
            // even while no snap is due. A volley already under way runs on.
            if (machine.checkPlayerTrigger->playerInside && machine.TimeInActiveState() > kSnapsAfter)
                machine.PrepareSnap();
            else if (machine.EnemyTimeInState() > kPlantWakesUp && !machine.hasBeenStarted)
                machine.StartRoutine(machine.ShootRound());
        }
    };

    // Called in each frame with a hero in the trigger, but counts only those in which the head
    // rests in Idle. The count is kept when he leaves: after two visits of 0.5 seconds each it is
    // past 0.9, and the plant snaps.
    void PrepareSnap() {
        if (!headAnimator->IsIn(kPlantIdle) || headAnimator->InTransition()) return;
        actualTimeBetweenAttackClose += EnemyDelta();
        if (actualTimeBetweenAttackClose <= timeBetweenAttackClose) return;
        actualTimeBetweenAttackClose = 0;
        headAnimator->SetTrigger(kPlantAttackClose);
        StartRoutine(DealDamageAfter(kSnapLands));
    }

    Routine DealDamageAfter(float time) {
        co_await Seconds(time);
        // Read only after the wait, so what matters is who is in the trigger when the snap lands,
        // not who set it off.
        if (const Aiming::Hero hero = checkPlayerTrigger->playerInsidePlatformerCharacter2D)
            hero->DamagePlayer(attackDamage, kSnapKnock, {.source = DamageSource::Sundew02});
    }

    Routine ShootRound() {
        hasBeenStarted = true;
        // A plant that is frozen or snapping skips this volley but still waits out the 2 seconds
        // below before it tries again.
        if (!headAnimator->IsIn(kPlantAttackClose) && !damageableObject->isFrozen) {
            headAnimator->SetTrigger(kPlantAttack);
            // With minProjectiles 3 and maxProjectiles 6 this makes 3, 4 or 5 seeds.
            GameplayTools::CreateProjectiles(createdProjectile, FirePoint->Position(),
                                             Random(minProjectiles, maxProjectiles), arcStart, arcEnd, ammoSpeed,
                                             ammoSpeed);
            if (soundShooting) soundShooting->Play(Object());
        }
        co_await Seconds(kPlantRhythm);
        hasBeenStarted = false;
    }

    Ref<DamageableObjectEnemy> damageableObject;
    bool hasBeenStarted = false; // a volley is under way
    float actualTimeBetweenAttackClose = 0;
};
COMPONENT(SundewShooting)

// Aims above a hero and lashes out with as much of its tongue as it needs. It never hides again.
class SundewTongueAttack : public SundewStateMachine, public IOnDamage {
public:
    float longAttack = 0, mediumAttack = 0; // the distances beyond which it uses these lengths
    Ref<SoundTrigger> soundTongueAttack;
    FIELDS(longAttack, mediumAttack, soundTongueAttack)
    NEEDS("greenHeadAnimator states: Hidden Show Idle",
          "greenHeadAnimator parameters: Hit Attack_Long Attack_Medium Attack_Short")

    void Start() override {
        SundewStateMachine::Start();
        AddActiveState<StateActive>(*this);
        targetOffset = kAbove;
    }
    void Update() override {
        SundewStateMachine::Update();
        // Left out while the head is in any other state, so that a lash doesn't turn after the
        // hero.
        if (IsCalm()) FacePlayer();
    }
    void Disabled() override {
        StopRoutines();
        // The stopped TongueShot can't clear it any more, and no lash would start again. Unlike in
        // SundewShooting, the time in the state isn't reset.
        hasBeenStarted = false;
    }
    bool CanAttackPlayer() override { return SundewStateMachine::CanAttackPlayer() && IsWithinItsArc(); }
    // Stays set until the next lash clears it in TongueShot.
    void OnDamage() override { greenHeadAnimator->SetBool("Hit", true); }

private:
    static constexpr Vec2 kAbove{0, 3};
    static constexpr float kRest = 1.5f; // seconds between two lashes

    struct StateActive : StateOf<SundewTongueAttack> {
        using StateOf::StateOf;
        float timeNotAttacking = 0;

        void Update() override {
            if (machine.TimeInActiveState() > kRisen) machine.hitCollider->SetEnabled(true);
            machine.invisibleObject->isHidden = false;
            if (machine.greenHeadAnimator->IsIn(kPlantIdle)) Lurk();
            // Renewed in each frame, before the collider may go on, so that a touch pushes along
            // the current aim. Here the collider's object must carry a DealDamageOnContact.
            machine.damageCollider->GetComponent<DealDamageOnContact>()->damageVelocity =
                machine.directionVector * kPlantKnock;
            if (machine.isLockedDirection || !machine.IsCalm()) machine.damageCollider->SetEnabled(true);
        }

        void Lurk() {
            machine.FacePlayer();
            const float target = machine.TargetRotation();
            CountBusyEnemy(); // RandomDirectionShooters take turns by this count
            const bool canAttackPlayer = machine.CanAttackPlayer();
            machine.TurnHeadToward(target);
            // Grows only in Idle and with no lash under way, so the rest comes on top of the 2
            // seconds of a lash.
            if (!machine.hasBeenStarted) timeNotAttacking += Time::Delta();
            // The pace is applied to the whole sum: at a pace of 0.5 the rest takes more than 3
            // real seconds. As the sum starts at 0, even the first lash has to wait for this rest,
            // not just for kPlantWakesUp.
            const bool isRested = machine.EnemyTimeInState() > kPlantWakesUp && timeNotAttacking * EnemyPace() > kRest;
            if (!canAttackPlayer || !isRested) return;
            const bool isInView = machine.CalcPlayerDistance() < machine.viewDistance && machine.IsSeeingPlayer();
            // The rest isn't used up here, so the lash comes as soon as the hero is in view.
            if (!isInView) return;
            timeNotAttacking = 0;
            if (!machine.hasBeenStarted) machine.StartRoutine(machine.TongueShot());
        }
    };

    bool IsCalm() const {
        const Animator& head = *greenHeadAnimator;
        return head.IsIn("Hidden") || head.IsIn("Show") || head.IsIn(kPlantIdle);
    }

    Routine TongueShot() {
        hasBeenStarted = true;
        greenHeadAnimator->SetBool("Hit", false);
        if (soundTongueAttack) soundTongueAttack->Play(Object());
        const float distance = CalcPlayerDistance();
        if (distance > longAttack)
            greenHeadAnimator->SetTrigger("Attack_Long");
        else if (distance > mediumAttack && distance < longAttack)
            greenHeadAnimator->SetTrigger("Attack_Medium");
        else if (distance < mediumAttack)
            greenHeadAnimator->SetTrigger("Attack_Short");
        // The lash counts as under way for this long, whatever the animator does meanwhile.
        co_await Seconds(kPlantRhythm);
        hasBeenStarted = false;
    }

    bool hasBeenStarted = false; // a lash is under way
};
COMPONENT(SundewTongueAttack)
