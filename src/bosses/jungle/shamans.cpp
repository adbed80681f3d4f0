// The three great shamans. The totems and the points to travel to stand beside a shaman in the same template.
#include "bosses/boss_state_machine_2.h"
#include "bosses/drone_ring.h"
#include "bosses/mini_boss.h"
#include "bosses/move_to_point.h"
#include "bosses/teleport_points.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "common/parts/forwarders.h"
#include "enemies/parts/dependent_on_objects_enemy_shield.h"
#include "enemies/parts/flippable_object.h"
#include "enemies/paths/path_points.h"
#include "enemies/shamans/shamans_totem.h"
#include "enemies/shooters/shooting_object.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/collider.h"
#include "engine/scenes/scene.h"
#include "hazards/check_player_trigger.h"
#include "hero/platformer_character_2d.h"

namespace ShamanBoss {
namespace {
constexpr float kOpeningPause = 0.5f; // seconds before the first attack, at any pace

void Face(const BossStateMachine& shaman) {
    shaman.GetComponentInChildren<FlippableObject>()->FlipToPlayer(shaman.player);
}

// The head follows the player on each call, while the body flips only if `turnsRound` is true. The
// callers pass false in states in which the body must keep its side.
void Watch(const BossStateMachine& shaman, bool turnsRound) {
    if (turnsRound) Face(shaman);
    ShootingObject::HeadRotation(shaman.head, shaman.player->Object());
}

// A pause ends in one of two ways: the full wait has passed, or this is an opening pause and
// `kOpeningPause` has passed on the device that decides. With `seconds` at 2.7, an opening pause
// can therefore end after 0.5 seconds, while a later one has to meet `HasWaited(2.7)`.
bool HasPaused(const BossStateMachine& shaman, float seconds, bool isOpening) {
    return shaman.HasWaited(seconds) || (isOpening && shaman.Decides() && shaman.TimeInActiveState() >= kOpeningPause);
}

// With no points the shaman stays where he is, because there would be no valid index to look up.
// Otherwise the target and the shaman's own place together decide the index.
Vec3 NextPlace(const BossStateMachine& shaman, const std::vector<Ref<SceneObject>>& points) {
    if (points.empty()) return shaman.Position();
    return points[NextTeleportPoint(points, shaman.TargetCenter(), shaman.Position())]->Position();
}

// A shaman appears behind his shield, and can't be hurt until Expose.
void ShowShielded(const BossStateMachine& shaman) {
    shaman.animator->SetTrigger("Show");
    shaman.damageableObject->shieldAnimator->SetTrigger("Show");
    shaman.damageableObject->isInvulnerable = true;
}

void Expose(const BossStateMachine& shaman) {
    // The search includes inactive objects, so thorns that are switched off at this moment are
    // found and disabled too. A shaman without thorns skips this and still becomes vulnerable.
    if (const auto thorns = shaman.GetComponentInChildren<CheckPlayerTrigger>(kInactiveToo)) thorns->SetEnabled(false);
    shaman.damageableObject->isInvulnerable = false;
}
}
}

// Can't be hurt while a totem stands. After that he casts slow fans, and after every few reappears near his target.
class BossShamanGreenStateMachine : public BossStateMachine {
    static constexpr float kWaitAfterShield = 2;                 // seconds; the opening pause cuts it short
    static constexpr float kGoneAfter = 0.5f, kBackAfter = 0.4f; // parts of the animations Hide and Show

public:
    Ref<Firearm> firearm;
    Ref<SoundEventEmitter> teleportSoundEventEmitter;
    FIELDS(firearm, teleportSoundEventEmitter)
    NEEDS("animator parameters: Show Action Attack Hide", "animator states: Hide Hidden Show Active",
          "damageableObject.shieldAnimator parameters: Show Dead")

    void Start() override {
        Add<StateShielded>(*this);
        Add<StateInactive>(*this);
        Add<StateShooting>(*this);
        Add<StateTeleporting>(*this);
        BossStateMachine::Start();
        // `StateShielded` takes an empty list to mean that no totem stands. The list must be
        // filled before that state's first update, or the shield would break at once.
        totems = FindAllIn<ShamansTotem>(Object().GetScene());
        ShamanBoss::ShowShielded(*this);
        teleportPoints = TeleportPointsBeside(Object());
    }

    void Update() override {
        BossStateMachine::Update();
        // While he teleports his body keeps its side, and `Reappear` turns him once at the new
        // place. His head follows the player even then.
        ShamanBoss::Watch(*this, !dynamic_cast<StateTeleporting*>(CurrentState()));
    }

    std::vector<Ref<SyncedObject>> SyncedParts() const override { return SyncedIn(totems); }

private:
    // This state holds the boss's clock at 0, so it runs only once in each activation delay and he gathers no rage.
    struct StateShielded : StateOf<BossShamanGreenStateMachine> {
        using StateOf::StateOf;
        // Paired with `OnLeave`, which sets it back to false. A new way out of this state has to
        // pass through `OnLeave` too, or the delay would stay on for the fight.
        void OnEnter(State*) override { machine.delayStateChanges = true; }
        void Update() override {
            machine.lifeTime = 0;
            // A totem reference that has become null counts as fallen, just like one that no
            // longer stands. One standing totem is enough to keep the shield.
            const bool isShielded =
                std::ranges::any_of(machine.totems, [](const auto& totem) { return totem && totem->Stands(); });
            if (!isShielded) BreakShield();
        }
        // Runs once, because it ends by leaving the state whose update calls it. The shift comes
        // last: `OnLeave` then makes him vulnerable, and `StateInactive` finds its longer wait
        // already set.
        void BreakShield() {
            Animator& shield = *machine.damageableObject->shieldAnimator;
            shield.SetTrigger("Dead");
            shield.Object().SetActive(false);
            machine.animator->SetTrigger("Action");
            // This lengthens just the pause that follows, since `StateInactive::OnLeave` puts
            // `waitTime` back to 0. With `Calm()` at 1 that pause is 2 + 0.7 + 0.3 = 3 seconds
            // instead of 1, unless the opening pause ends it sooner.
            machine.FindStateByType<StateInactive>()->waitTime = kWaitAfterShield;
            Shift<StateInactive>();
        }
        void OnLeave(State*) override {
            ShamanBoss::Expose(machine);
            machine.delayStateChanges = false;
        }
    };

    // The gun's own delay leaves time for the animation to announce the fan.
    struct StateShooting : MiniBoss::Burst<BossShamanGreenStateMachine> {
        using Burst::Burst;
        // Sets up the gun anew for each fan, because speed, width and spacing depend on how the
        // fight stands at this moment.
        void OnEnter(State*) override {
            Firearm& gun = *machine.firearm;
            machine.AimAtTarget(gun);
            // A smaller `Slowness()` gives faster bullets: 1 makes a speed of 9, and 0.5 makes 10.
            MiniBoss::SetSpeed(gun, 1 / machine.Slowness() + 8);
            // The width of the fan grows with both factors, from 8 bullets when both are 0 to 1 +
            // 5 + 8 = 14 when both are 1.
            gun.numberOfBullets = Round(machine.rageFactor + 5 * machine.healthFactor + 8);
            shootingSpeed = MiniBoss::Spacing(machine, machine.Slowness() / 1.5f);
            // Counts shots of the burst, not bullets. The whole fan is one shot, and its width is
            // in the gun's `numberOfBullets`.
            numBullets = 1;
        }
        void Update() override {
            // Aims again in each frame, so the fan goes to where the target is when the shot falls
            // due and not to where it was when the state began.
            machine.AimAtTarget(*machine.firearm);
            // The time before the first shot passes idle. `AfterOnce` keeps the later frames of
            // this state from firing the fan again.
            if (AfterOnce(TimeOf(1))) {
                machine.firearm->InitShoot();
                machine.animator->SetTrigger("Attack");
                machine.attackEvent->Play();
            }
            if (HasRested(1)) Shift<StateInactive>();
        }
    };

    struct StateTeleporting : StateOf<BossShamanGreenStateMachine> {
        using StateOf::StateOf;
        // Tells the frames before he vanished from those after. It lets `Reappear` run once
        // although `Hidden` lasts several frames, and it keeps the state from ending early while
        // the animator is still in `Active` and has yet to act on the trigger `Hide`.
        bool hasHidden = false;

        void OnEnter(State*) override {
            machine.animator->SetTrigger("Hide");
            // Hiding and showing get faster with danger, up to 1.25 times the speed at a danger
            // factor of 1. `OnLeave` must undo this, or his other animations would run fast as
            // well.
            machine.animator->speed = 1 + 0.25f * machine.GetDangerFactor();
            hasHidden = false;
            machine.teleportSoundEventEmitter->Play();
        }
        // The animator leads this state and the code follows it: the collider goes off during
        // `Hide`, he moves during `Hidden`, the collider comes back during `Show`, and `Active`
        // ends the state.
        void Update() override {
            const Animator& figure = *machine.animator;
            if (figure.IsIn("Hide") && figure.StateTime() > kGoneAfter) SetSolid(false);
            if (figure.IsIn("Show") && figure.StateTime() > kBackAfter) SetSolid(true);
            if (figure.IsIn("Hidden") && !hasHidden) {
                hasHidden = true;
                Reappear();
            }
            const bool hasArrived = hasHidden && figure.IsIn("Active");
            if (hasArrived) Shift<StateInactive>();
        }
        void OnLeave(State*) override {
            // The collider returns here whatever the animation did, so that a `Show` which is cut
            // short or passes between two frames can't leave him without one.
            SetSolid(true);
            machine.animator->speed = 1;
        }
        void Reappear() {
            machine.animator->SetTrigger("Show");
            if (After(kGoneAfter / Pace())) SetSolid(false);
            // Moving comes before turning, because the player may be on his other side at the new
            // place.
            machine.SetPosition(ShamanBoss::NextPlace(machine, machine.teleportPoints));
            ShamanBoss::Face(machine);
        }
        void SetSolid(bool isSolid) const { machine.GetComponent<Collider>()->SetEnabled(isSolid); }
    };

    struct StateInactive : CountingPause<BossShamanGreenStateMachine, StateShooting, StateTeleporting> {
        using CountingPause::CountingPause;
        float waitTime = 0; // seconds more than usual
        bool followsShield = false;

        // `followsShield` is worked out anew at each entry, so it holds for the first pause after
        // the shield and is false for the later ones. A null `previousState` gives false as well.
        void OnEnter(State* previousState) override {
            CountingPause::OnEnter(previousState);
            followsShield = dynamic_cast<StateShielded*>(previousState);
        }
        void Update() override {
            const float pause = waitTime + 0.7f + 0.3f * machine.Calm();
            // `HasPaused` has already done the waiting, so the attack is chosen with no further
            // delay. Passing `pause` on here would stop the opening pause from cutting the wait
            // short.
            if (ShamanBoss::HasPaused(machine, pause, followsShield)) AttackAfter(0);
        }
        void OnLeave(State*) override { waitTime = 0; }
    };

    std::vector<Ref<SceneObject>> teleportPoints;
    std::vector<Ref<ShamansTotem>> totems;
};
COMPONENT(BossShamanGreenStateMachine)

// Casts rings and single quick shots, and flies from point to point. Thorns grow wherever she stands.
class BossShamanBlueStateMachine : public BossStateMachine, public IAnimationEventListener {
    static constexpr int kMostCirclesInRow = 2;

public:
    Ref<Firearm> circleFirearm, singleFirearm;
    // Rises when a cast begins and goes down when she takes off or dies. During a flight and the
    // pause after it, it stays down until the next cast.
    Ref<SceneObject> groundTrap;
    FIELDS(circleFirearm, singleFirearm, groundTrap)
    NEEDS("animator parameters: Attack_01 Attack_02 Move", "animator states: Idle",
          "animator events: Shoot_01 Shoot_02")

    void Start() override {
        Add<StateInactive>(*this);
        Add<StateShooting>(*this);
        Add<StateShooting2>(*this);
        Add<StateTeleporting>(*this);
        BossStateMachine::Start();
        flight = GetComponent<MoveToPoint>();
        teleportPoints = TeleportPointsBeside(Object());
        // The grid is optional. Each child of her parent object, herself included, becomes a zone
        // of its own, named after the number of zones before it: an empty list gives "0", "1",
        // "2", and a list that already holds three goes on with "3".
        if (const Ref<PathPoints> grid = GetComponent<PathPoints>())
            for (const Ref<SceneObject>& child : Object().Parent()->Children())
                grid->zonesTransforms.push_back({std::to_string(grid->zonesTransforms.size()), {child}});
    }

    void Update() override {
        BossStateMachine::Update();
        // Both shooting states derive from `Casting`, so this one test keeps her body from turning
        // in either of them.
        ShamanBoss::Watch(*this, !dynamic_cast<Casting*>(CurrentState()));
    }

    // Stops the mover and lowers the trap before the base class handles the death, so that a dead
    // shaman neither flies on nor leaves her thorns standing.
    void OnKill() override {
        flight->SetEnabled(false);
        groundTrap->SetActive(false);
        BossStateMachine::OnKill();
    }

    // The animation decides the moment of the shot, and the name of the event picks the gun.
    // Clearing `isWaitingForEvent` is what later lets `Casting::Update` end the state, so an event
    // that is renamed in the animation would leave her stuck in her cast.
    void ReceiveEvent(const std::string& eventName) override {
        if (eventName != "Shoot_01" && eventName != "Shoot_02") return;
        ShootAtTarget(eventName == "Shoot_01" ? *circleFirearm : *singleFirearm);
        isWaitingForEvent = false;
    }

private:
    struct StateInactive : RememberingPause<BossShamanBlueStateMachine> {
        using RememberingPause::RememberingPause;
        // Outlives the single pause, because it has to count over several flights. A single shot
        // sets it back to 0.
        int shootingCircleInRow = 0;

        void Update() override {
            // No attack begins while she is in the air. The test for `IsEnabled` matters before
            // her first flight, when the mover may still be off. After that it stays enabled until
            // she dies, and `IsAtTarget` alone decides.
            const bool isOnHerWay = machine.flight->IsEnabled() && !machine.flight->IsAtTarget();
            if (isOnHerWay) return;
            const float pause = machine.Chilled(0.2f) + 0.3f * machine.Calm();
            // There is no previous state only at the start of the fight, which is when the short
            // opening pause may apply.
            const bool isOpening = !previousState;
            if (ShamanBoss::HasPaused(machine, pause, isOpening)) ChooseAttack();
        }
        // She casts in each place, and one time in three once more.
        void ChooseAttack() {
            // `Random` leaves out its upper bound, so it draws 0, 1 or 2. After a flight, two
            // draws in three give a circle, unless two circles came in a row: circle, flight,
            // circle, flight then forces a single shot. After a cast, one draw in three adds a
            // cast of the other kind, and the rest send her flying. That extra circle can't break
            // the limit, since it follows a single shot, which has reset the count.
            const bool isOneInThree = Random(0, 3) == 1;
            if (!Follows<Casting>())
                Cast(!isOneInThree && shootingCircleInRow < kMostCirclesInRow);
            else if (isOneInThree)
                Cast(!Follows<StateShooting>());
            else
                machine.Choose<StateTeleporting>();
        }
        void Cast(bool isCircle) {
            shootingCircleInRow = isCircle ? shootingCircleInRow + 1 : 0;
            if (isCircle)
                machine.Choose<StateShooting>();
            else
                machine.Choose<StateShooting2>();
        }
    };

    // The animation times the shot. The trap rises here, so that it does so on both devices.
    struct Casting : StateOf<BossShamanBlueStateMachine> {
        using StateOf::StateOf;
        void Begin(Firearm& gun, AnimatorName trigger) const {
            machine.groundTrap->SetActive(true);
            machine.AimAtTarget(gun);
            // Must be set before the first `Casting::Update`. The animator may still be in `Idle`
            // then, and without the flag the cast would end before it began.
            machine.isWaitingForEvent = true;
            machine.animator->SetTrigger(trigger);
            machine.attackEvent->Play();
        }
        void Update() override {
            // Needs both conditions: the flag shows that the shot is out, and `Idle` that the
            // animation has played to its end.
            if (!machine.isWaitingForEvent && machine.animator->IsIn("Idle")) Shift<StateInactive>();
        }
    };

    struct StateShooting : Casting {
        using Casting::Casting;
        void OnEnter(State*) override { Begin(*machine.circleFirearm, "Attack_01"); }
    };

    struct StateShooting2 : Casting {
        using Casting::Casting;
        void OnEnter(State*) override {
            // Much faster than a ring of the other shamans' kind: a `Slowness()` of 1 gives 25,
            // and 0.5 gives 26.
            MiniBoss::SetSpeed(*machine.singleFirearm, 1 / machine.Slowness() + 24);
            Begin(*machine.singleFirearm, "Attack_02");
        }
        void Update() override {
            // The aim follows the target until the animation releases the shot. It comes before
            // the base update, which may leave the state.
            machine.AimAtTarget(*machine.singleFirearm);
            Casting::Update();
        }
    };

    struct StateTeleporting : StateOf<BossShamanBlueStateMachine> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            MoveToPoint& mover = *machine.flight;
            mover.SetEnabled(true);
            mover.customPosition = ShamanBoss::NextPlace(machine, machine.teleportPoints);
            // The mover still describes the last flight, and a client's waits at the end of it.
            mover.isOnCustomPosition = false;
            // The flight starts from where she is now, with its progress back at 0. With the old
            // values the mover could report its target as reached, and the state would end without
            // a flight.
            mover.startPoint = machine.Position();
            mover.speedInterpolator = 0;
            machine.groundTrap->SetActive(false);
            machine.animator->SetBool("Move", true);
        }
        void Update() override {
            if (machine.flight->IsAtTarget()) Shift<StateInactive>();
        }
        void OnLeave(State*) override {
            machine.GetComponent<Collider>()->SetEnabled(true);
            machine.animator->SetBool("Move", false);
        }
    };

    Ref<MoveToPoint> flight;
    std::vector<Ref<SceneObject>> teleportPoints;
    // Set by `Casting::Begin`, cleared by `ReceiveEvent`, and read by `Casting::Update`.
    bool isWaitingForEvent = false;
};
COMPONENT(BossShamanBlueStateMachine)

// Can't be hurt while his drones circle him, and they get faster as they get fewer. After that he only shoots.
class BossShamanRedStateMachine : public BossStateMachine2, public IAnimationEventListener {
    static constexpr float kOrbit = 7;                                // units
    static constexpr float kOrbitSpeed = 0.4f, kFasterPerLoss = 0.1f; // radians a second
    static constexpr float kDronesFireAfter = 1;                      // seconds
    static constexpr int kBullets = 3;

public:
    Ref<Firearm> firearm;
    Ref<DependentOnObjectsEnemyShield> dependentOnObjectsEnemyShield;
    FIELDS(firearm, dependentOnObjectsEnemyShield)
    NEEDS("animator parameters: Show Attack", "animator events: Shoot",
          "damageableObject.shieldAnimator parameters: Show")

    void Start() override {
        Add<StateShielded>(*this);
        Add<StateInactive>(*this);
        Add<StateShooting>(*this);
        BossStateMachine2::Start();
        ShamanBoss::ShowShielded(*this);
    }

    void Update() override {
        BossStateMachine2::Update();
        ShamanBoss::Watch(*this, true);
    }

    void ReceiveEvent(const std::string& eventName) override {
        if (eventName != "Shoot") return;
        attackEvent->Play();
        ShootAtTarget(*firearm);
        isWaitingForEvent = false;
    }

private:
    struct StateShielded : StateOf<BossShamanRedStateMachine> {
        using StateOf::StateOf;
        // Counts the losses of the whole shielded phase, since the orbit speed depends on the
        // total and not on those of one frame.
        int deadDrones = 0;
        bool rotatingPositive = false;

        void OnEnter(State*) override {
            DependentOnObjectsEnemyShield& shield = *machine.dependentOnObjectsEnemyShield;
            // The drones must exist before the lines below, which send out and speed up whatever
            // the list holds. The direction also has to be drawn before `SetOrbitSpeed` reads it.
            shield.SpawnObjects(shield.maxObjectsToSpawnCount);
            shield.shieldObject->SetActive(true);
            rotatingPositive = Random(0, 2) == 1;
            DroneRing::SendOut(Drones(), kOrbit);
            SetOrbitSpeed();
        }
        void Update() override {
            // Takes lost drones out first, so that the code below can use each reference without a
            // test for null. Two drones lost in one frame count as 2.
            const int lost = int(std::erase_if(Drones(), [](const Ref<SceneObject>& drone) { return !drone; }));
            deadDrones += lost;
            // Leaving the state lifts the shield through `OnLeave`. It also happens in the first
            // update if no drone was spawned.
            if (Drones().empty()) return Shift<StateInactive>();
            // This holds in each frame after the first second, and setting the same value again
            // changes nothing.
            if (After(kDronesFireAfter))
                for (const Ref<SceneObject>& drone : Drones())
                    drone->GetComponentInChildren<Animator>()->SetBool("Shooting", true);
            // Without a loss the ring keeps its spacing and speed. After one, the drones that are
            // left close the gap.
            if (lost == 0) return;
            DroneRing::SpreadEvenly(Drones());
            if (Decides()) SetOrbitSpeed();
        }
        void OnLeave(State*) override { ShamanBoss::Expose(machine); }

        // Returns the shield's own list and not a copy, so what `Update` erases is gone for the
        // shield component as well.
        std::vector<Ref<SceneObject>>& Drones() const {
            return machine.dependentOnObjectsEnemyShield->activeObjectsGeneratingShield;
        }
        void SetOrbitSpeed() const {
            // Each lost drone adds 0.1: after three losses the ring turns at 0.7 radians a second.
            // The sign carries the direction drawn in `OnEnter`, so a loss changes the speed but
            // not the direction.
            const float speed = kOrbitSpeed + kFasterPerLoss * float(deadDrones);
            DroneRing::SetSpeed(Drones(), rotatingPositive ? speed : -speed);
        }
    };

    struct StateInactive : RememberingPause<BossShamanRedStateMachine> {
        using RememberingPause::RememberingPause;
        void OnEnter(State* previous) override {
            RememberingPause::OnEnter(previous);
            // The object that `typeid` refers to lasts until the program ends, so this pointer
            // can't dangle.
            machine.stateInactive = &typeid(StateInactive);
        }
        void Update() override {
            // With `Calm()` at 1 the pause is 1 second. The one that follows the shield may end
            // after half a second.
            if (ShamanBoss::HasPaused(machine, 0.7f + 0.3f * machine.Calm(), Follows<StateShielded>()))
                machine.Choose<StateShooting>();
        }
    };

    struct StateShooting : StateOf<BossShamanRedStateMachine> {
        using StateOf::StateOf;
        void OnEnter(State*) override {
            machine.AimAtTarget(*machine.firearm);
            MiniBoss::SetSpeed(*machine.firearm, 1 / machine.Slowness() + 8);
            machine.firearm->numberOfBullets = kBullets;
            machine.animator->SetTrigger("Attack");
            machine.isWaitingForEvent = true;
        }
        void Update() override {
            // Ends as soon as the event has fired the gun. The rest of the animation plays on into
            // the pause, which doesn't wait for it.
            if (!machine.isWaitingForEvent) Shift<StateInactive>();
        }
    };

    bool isWaitingForEvent = false;
};
COMPONENT(BossShamanRedStateMachine)
