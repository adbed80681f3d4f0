/*
 * Alternates between two attacks with a pause after each. The inactive state remembers which state
 * came before it and chooses the other attack. For the ring, the attack state sets up the shared
 * ringFirearm, lets it circle, launches it, and waits until its shoot flag is down. Start has to
 * make both pools before that, because the ring is handed the index of one of them.
 */
#include "bosses/boss_state_machine_2.h"
#include "bosses/move_to_point.h"
#include "combat/projectiles/ammo.h"
#include "common/object_pool.h"
#include "enemies/orbits/moving_circle_firearm.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "world/gameplay_tools.h"

// Flies from point to point. In turn he sends a ring of shots at the hero, and fires a single one from his hand.
class W04BossVampire : public BossStateMachine2 {
    static constexpr int kPooledShots = 7; // of each kind

public:
    Ref<MovingCircleFirearm> ringFirearm;
    Ref<Firearm> handFirearm;
    Ref<SceneObject> secondFirepoint; // behind the hand's muzzle
    Ref<SceneObject> ammoSequential;  // the template of shots that leave the ring one by one
    Ref<SceneObject> ammoCircle;      // and of those that leave together
    FIELDS(ringFirearm, handFirearm, secondFirepoint, ammoSequential, ammoCircle)
    NEEDS("animator parameters: Direction Shoot")

    void Start() override {
        GameplayTools::EpilogueForceSetting(Level::EpilogueSetting::Vampire);
        AddTwice<StateInactive>(*this);
        AddTwice<StateAttack>(*this);
        Add<StateShooting>(*this, Volleys{.firearms = {handFirearm},
                                          .aimType = Volleys::AimType::InFrontOfSelf,
                                          .secondFirePoints = {secondFirepoint},
                                          .minNumBulletsInRow = 1,
                                          .numberOfBulletsType = Volleys::NumBullets::ConstantBulletNumber,
                                          .bulletsModifier = 1,
                                          .minSpeed = 25});
        BossStateMachine2::Start();
        stateInactive = &typeid(StateInactive);
        ammoSeqIdx = ObjectPool::Get()->CreatePrefabsPoolIfNeeded(ammoSequential, kPooledShots, true, true);
        ammoCircIdx = ObjectPool::Get()->CreatePrefabsPoolIfNeeded(ammoCircle, kPooledShots, true, true);
    }

    void Update() override {
        BossStateMachine2::Update();
        // Passes on the direction of flight each frame, so the animation follows the movement
        // whichever attack is running.
        animator->SetInt("Direction", int(GetComponent<MoveToPoint>()->flyingHorizontalDirection));
    }

private:
    struct StateInactive : StateOf<W04BossVampire> {
        using StateOf::StateOf;
        State* machinePreviousState = nullptr;

        // Kept because the choice falls only later, in Update, once the pause is over.
        void OnEnter(State* previousState) override { machinePreviousState = previousState; }
        void Update() override {
            if (!machine.HasPaused()) return;
            // The cast gives null after a volley and also if there was no state before, so both
            // cases lead to the ring.
            const bool hasJustSentRing = dynamic_cast<StateAttack*>(machinePreviousState);
            if (hasJustSentRing)
                machine.Choose<StateShooting>();
            else
                machine.Choose<StateAttack>();
        }
    };

    // The ring circles round him for a moment. Then it flies off whole, or shot by shot, each aimed anew.
    struct StateAttack : StateOf<W04BossVampire> {
        using StateOf::StateOf;
        static constexpr float kCirclesFor = 0.7f; // seconds
        bool hasAlreadyShot = false, launchAll = false;

        void OnEnter(State*) override {
            // A state object that is entered again would still hold true from its last ring, and
            // Launch would never run.
            hasAlreadyShot = false;
            launchAll = Random(0, 2) == 1;
            MovingCircleFirearm& ring = *machine.ringFirearm;
            // Mode, template and pool index belong together: all three follow launchAll, and they
            // are set before InitalizeOrbitalBullets puts them to use.
            ring.launchAllAtOnce = launchAll;
            ring.ammo = (launchAll ? machine.ammoCircle : machine.ammoSequential)->GetComponent<Ammo>();
            ring.ammoListIdx = launchAll ? machine.ammoCircIdx : machine.ammoSeqIdx;
            machine.animator->SetTrigger("Shoot");
            ring.InitalizeOrbitalBullets(/*moveLeft=*/Random(0, 2) == 1);
        }
        void Update() override {
            // Refreshed in every frame, also after the launch, so that shots still waiting in the
            // ring have the hero's present place to aim at.
            machine.ringFirearm->targetPosition = machine.TargetCenter();
            const bool hasCircled = machine.EnemyTimeInState() > kCirclesFor;
            if (!hasAlreadyShot && hasCircled) Launch();
            // The shoot flag may also be down while the ring still circles. Without hasAlreadyShot
            // the state could end before anything was launched.
            const bool isRingGone = hasAlreadyShot && !machine.ringFirearm->shoot;
            if (isRingGone) Shift<StateInactive>();
        }
        void Launch() {
            MovingCircleFirearm& ring = *machine.ringFirearm;
            if (launchAll) ring.actualShootDelay = -1; // no wait is left
            // Aims from the ring's own position at the moment of launch, and has to come before
            // InitShoot. With the ring at (0, 0) and the target at (3, 4) the direction is (0.6,
            // 0.8).
            ring.shootingDirection = (machine.TargetCenter() - Vec2(ring.Position())).Unit();
            ring.InitShoot();
            hasAlreadyShot = true;
        }
    };

    // Both are -1 until Start has made the pools.
    int ammoSeqIdx = -1, ammoCircIdx = -1;
};
COMPONENT(W04BossVampire)
